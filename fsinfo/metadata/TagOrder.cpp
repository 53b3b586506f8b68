#include "fsinfo/metadata/TagOrder.h"

#include <algorithm>

#include "platform/metadata/Collation.h"

int GlimmarkStringCompare(QkStringRef a, QkStringRef b) {
  if (!a || !b) return a ? 1 : b ? -1 : 0;
  const TRef<ZvData*> first = _PwStringCopyCollationData(a, kPwCollationOfTagNames);
  const TRef<ZvData*> second = _PwStringCopyCollationData(b, kPwCollationOfTagNames);
  if (first->length() != second->length()) return first->length() > second->length() ? -1 : 1;
  const auto [inFirst, inSecond] = std::ranges::mismatch(first->bytes(), second->bytes());
  if (inFirst == first->bytes().end()) return 0;
  return *inFirst < *inSecond ? -1 : 1;
}
