/*
 * Finds where user-visible characters begin and end in UTF-16 text, by asking ICU for grapheme
 * boundaries. Both methods open an iterator for one call and close it on return. ASCII text, or
 * text for which ICU gives no iterator, is treated as one unit per character.
 */
#include <unicode/ubrk.h>

#include <memory>

#include "platform/objects/String.h"
#include "platform/objects/Unicode.h"

namespace {

using Breaks = std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>;

// The places between the characters of the text; null when ICU lacks its data.
Breaks FindBreaks(const QkString& string) {
  UErrorCode status = U_ZERO_ERROR;
  UBreakIterator* const breaks = ubrk_open(UBRK_CHARACTER, "", string.wideText(),
                                           static_cast<int32_t>(string.length()), &status);
  return {U_SUCCESS(status) ? breaks : nullptr, ubrk_close};
}

}  // namespace

QkRange QkString::rangeOfComposedCharacterAt(size_t index) const {
  if (index >= length()) return {length(), 0};
  const Breaks breaks = isAscii() ? Breaks(nullptr, ubrk_close) : FindBreaks(*this);
  if (!breaks) return {index, 1};
  const auto at = static_cast<int32_t>(index);
  // The boundary behind the index comes first, and stepping back from it gives the start. For "e"
  // and U+0301 with index 1 these are 2 and 0, so the range is {0, 2}.
  const int32_t end = ubrk_following(breaks.get(), at);
  const int32_t start = ubrk_previous(breaks.get());
  return {static_cast<size_t>(start), static_cast<size_t>(end - start)};
}

size_t QkString::composedCharacterCount(QkRange range) const {
  const Breaks breaks = isAscii() ? Breaks(nullptr, ubrk_close) : FindBreaks(*this);
  if (!breaks) return range.length;
  const size_t end = range.location + range.length;
  size_t count = 0;
  // A character that the range cuts still counts as one: each step jumps to the next boundary,
  // even past the end.
  for (size_t at = range.location; at < end; ++count) {
    at = static_cast<size_t>(ubrk_following(breaks.get(), static_cast<int32_t>(at)));
  }
  return count;
}
