/*
 * Orders strings by the numbers of their UTF-16 code units, with no regard to language or case.
 */
#include <algorithm>

#include "platform/String.h"

int QkStringCompare(QkStringRef a, QkStringRef b, unsigned options) {
  return QkStringCompare(a, a->fullRange(), b, options);
}

int QkStringCompare(QkStringRef a, QkRange range, QkStringRef b, unsigned) {
  const size_t common = std::min(range.length, b->length());
  for (size_t i = 0; i < common; ++i) {
    const char16_t x = a->characterAtIndex(range.location + i);
    const char16_t y = b->characterAtIndex(i);
    if (x != y) return x < y ? -1 : 1;
  }
  // The common part is equal, so the shorter comes first: "ab" before "abc".
  return range.length == b->length() ? 0 : range.length < b->length() ? -1 : 1;
}
