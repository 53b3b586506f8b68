/*
 * Lends out a string's own UTF-16 units where it has them, and otherwise widens its bytes into
 * fCopy.
 */
#include "foundation/UniChars.h"

UniCharSpan::UniCharSpan(QkStringRef string)
    : fDirect(string->wideText()), fLength(string->length()) {
  if (fDirect) return;
  // Empty text still gets one unit, so that data() has an address to give.
  fCopy.resize(fLength ? fLength : 1);
  const char* const text = string->asciiText();
  for (size_t i = 0; i < fLength; ++i) fCopy[i] = static_cast<unsigned char>(text[i]);
}
