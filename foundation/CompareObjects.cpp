/*
 * Asks the platform's own equality first, and looks up file identities only for two URLs that
 * differ.
 */
#include "foundation/CompareObjects.h"

#include "foundation/Cast.h"
#include "platform/items/URL.h"

bool CompareQkObjects(const void* a, const void* b) {
  if (QkEqual(static_cast<QkTypeRef>(a), static_cast<QkTypeRef>(b))) return true;
  const QkURLRef first = qk_cast<QkURLRef>(a);
  const QkURLRef second = qk_cast<QkURLRef>(b);
  if (!first || !second) return false;
  const std::optional<QkFileIdentity> identity = QkURLGetFileIdentity(first);
  // Two empty optionals are equal, so URLs without an identity have to be ruled out first.
  return identity && identity == QkURLGetFileIdentity(second);
}
