#include <algorithm>
#include <bit>
#include <cstring>

#include "platform/objects/LetterCases.h"
#include "platform/objects/StringText.h"

// Names are compared by the million and nearly all of them are ASCII, so that two ASCII texts have
// loops of their own.

namespace {

constexpr uint64_t Repeat(uint64_t byte) {
  return byte * 0x0101010101010101;
}

// Eight ASCII characters in lower case.
uint64_t Lower(uint64_t text) {
  const uint64_t fromA = text + Repeat(0x80 - 'A');
  const uint64_t pastZ = text + Repeat(0x7F - 'Z');
  return text | ((fromA & ~pastZ & Repeat(0x80)) >> 2);
}

uint64_t Load(const char* text) {
  uint64_t word;
  std::memcpy(&word, text, sizeof word);
  return word;
}

int Order(auto x, auto y) {
  return x == y ? 0 : x < y ? -1 : 1;
}

// The order of two words as text.
int OrderOfText(uint64_t x, uint64_t y) {
  if constexpr (std::endian::native == std::endian::little) {
    return Order(__builtin_bswap64(x), __builtin_bswap64(y));
  }
  return Order(x, y);
}

// The first differences of texts that are as long as the shorter one.

int Differ(std::string_view a, std::string_view b, size_t length) {
  return Order(std::memcmp(a.data(), b.data(), length), 0);
}

template <class A, class B>
int Differ(A a, B b, size_t length) {
  for (size_t i = 0; i < length; ++i) {
    if (UnitOf(a[i]) != UnitOf(b[i])) return Order(UnitOf(a[i]), UnitOf(b[i]));
  }
  return 0;
}

int DifferWithoutCase(std::string_view a, std::string_view b, size_t length) {
  size_t i = 0;
  for (; i + 8 <= length; i += 8) {
    const uint64_t x = Load(&a[i]);
    const uint64_t y = Load(&b[i]);
    if (x == y) continue;
    if (const int order = OrderOfText(Lower(x), Lower(y))) return order;
  }
  for (; i < length; ++i) {
    if (a[i] == b[i]) continue;
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c; };
    if (const int order = Order(lower(a[i]), lower(b[i]))) return order;
  }
  return 0;
}

template <class A, class B>
int DifferWithoutCase(A a, B b, size_t length) {
  const auto folded = [](auto text, size_t i) {
    return FoldLetterCase(UnitOf(text[i]), i ? UnitOf(text[i - 1]) : u'\0');
  };
  for (size_t i = 0; i < length; ++i) {
    if (UnitOf(a[i]) == UnitOf(b[i])) continue;
    if (const int order = Order(folded(a, i), folded(b, i))) return order;
  }
  return 0;
}

template <class A, class B>
int Compare(A a, B b, unsigned options) {
  const size_t common = std::min(a.size(), b.size());
  if (options & kQkCompareCaseInsensitive) {
    if (const int order = DifferWithoutCase(a, b, common)) return order;
    if (a.size() != b.size() || !(options & kQkCompareForcedOrdering)) {
      return Order(a.size(), b.size());
    }
  }
  const int order = Differ(a, b, common);
  return order ? order : Order(a.size(), b.size());
}

}  // namespace

int QkStringCompare(QkStringRef a, QkStringRef b, unsigned options) {
  if (a->isAscii() && b->isAscii()) {
    return Compare(std::string_view(a->asciiText(), a->length()),
                   std::string_view(b->asciiText(), b->length()), options);
  }
  return QkStringCompare(a, a->fullRange(), b, options);
}

int QkStringCompare(QkStringRef a, QkRange range, QkStringRef b, unsigned options) {
  return WithText(*a, [=](auto text) {
    const auto part = text.substr(range.location, range.length);
    return WithText(*b, [=](auto other) { return Compare(part, other, options); });
  });
}

// The records of every stored file are sorted by these. Whoever changes how text is compared above,
// or the table of letter cases, gives them a copy of what there was before.
int _QkStringCompareForBrinda(QkStringRef a, QkStringRef b, unsigned options) {
  return QkStringCompare(a, b, options);
}
int _QkStringCompareForBrinda(std::u16string_view a, std::u16string_view b, unsigned options) {
  return Compare(a, b, options);
}

bool QkString::isEqualToString(const QkString& other) const {
  if (length() != other.length()) return false;
  if (this == &other) return true;
  if (isAscii() && other.isAscii()) {
    return std::memcmp(asciiText(), other.asciiText(), length()) == 0;
  }
  return QkStringCompare(this, &other, kQkCompareLiteral) == 0;
}

bool QkString::hasPrefix(const QkString& prefix) const {
  return prefix.length() <= length() &&
         QkStringCompare(this, {0, prefix.length()}, &prefix, kQkCompareLiteral) == 0;
}

bool QkString::hasSuffix(const QkString& suffix) const {
  return suffix.length() <= length() &&
         QkStringCompare(this, {length() - suffix.length(), suffix.length()}, &suffix,
                         kQkCompareLiteral) == 0;
}
