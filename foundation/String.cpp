/*
 * Carries out the larger operations of the string value around its single holder, fString. Text
 * from outside enters through Immutable(), which shares what cannot change and copies the rest;
 * in-place changes go through MutableRef(), which first gives the value a string of its own.
 * Objects handed out for longer than the value lives come from AsZvString() and need an
 * autorelease scope. The slicing calls for ranges and tails all end in SubString(start, length),
 * which clamps its arguments and keeps surrogate pairs whole.
 */
#include "foundation/String.h"

#include <algorithm>
#include <cstring>
#include <ostream>

#include "foundation/Collator.h"
#include "foundation/UniChars.h"
#include "platform/objects/StringText.h"
#include "platform/objects/Unicode.h"
#include "tamsket/Status.h"
#include "tamsket/UniqueNames.h"

// -- Making strings

TRef<QkStringRef> TString::ImmutableCopy(QkStringRef string) {
  // Immutable() comes here only with null or with a string that may change; it shares all others
  // without a copy.
  if (!string) return Empty();
  return TRef<QkStringRef>(TAutoRef(static_cast<QkStringRef>(string->copy().detach())));
}

TString::TString(const char* text) : TString(text, text ? std::strlen(text) : 0) {}

// A null pointer gets length 0 whatever the caller says, so no view ever spans memory that is not
// there.
TString::TString(const char* text, size_t length)
    : fString(Immutable(ZvString::withUTF8({text, text ? length : 0}))) {}

// The length is the caller's and may exceed the record's 255 units: 999 is read as 255.
TString::TString(const BrindaUniStr255& record)
    : fString(ZvString::withCharacters({reinterpret_cast<const char16_t*>(record.unicode),
                                        std::min<size_t>(record.length, 255)})) {}

TString& TString::operator=(const TString& other) {
  // If the other value holds a mutable string, this takes a copy of the text, so later appends to
  // either do not show in the other.
  if (this != &other) fString = Immutable(other.fString.get());
  return *this;
}

TString& TString::operator=(TString&& other) noexcept {
  // The source is left with the empty string, not null, so it remains usable. A mutable string
  // moves along uncopied, since it still has just one holder.
  if (this != &other) fString = std::exchange(other.fString, Empty());
  return *this;
}

TString& TString::operator=(ZvString* string) {
  if (string != fString.get()) fString = Immutable(string);
  return *this;
}

const TString& TString::KEmptyString() {
  // Never deleted, so the reference stays good even while other static objects are destroyed at
  // exit.
  static const auto* const empty = new TString;
  return *empty;
}

void TString::SetFromUTF8(const void* bytes, size_t count) {
  *this = TString(static_cast<const char*>(bytes), count);
}

void TString::SetFromUniChars(const char16_t* units, size_t count) {
  fString = ZvString::withCharacters({units, units ? count : 0});
}

// -- The text

char16_t TString::GetUniChar(int64_t index) const {
  // Indices outside the text are allowed and give 0. SubString() relies on this when it looks at
  // the unit before index 0.
  return index >= 0 && index < Length() ? fString->characterAtIndex(static_cast<size_t>(index)) : 0;
}

ZvString* TString::AsZvString() const {
  if (fString->isEndless()) return Held();
  // Whoever keeps the object must not see later changes of this value, nor lose the text to them.
  return static_cast<ZvString*>(const_cast<QkString*>(QkAutorelease(Immutable(fString.get()))));
}

bool TString::GetCString(char* buffer, size_t size) const {
  if (!buffer || size == 0) return false;
  const std::string_view text = Utf8();
  // Strictly less, to leave room for the closing NUL: four bytes hold "abc" but not "abcd".
  const bool fits = text.size() < size;
  const size_t length = fits ? text.copy(buffer, text.size()) : 0;
  buffer[length] = 0;
  return fits;
}

int32_t TString::CopyToUniString(UniString& record) const {
  // Set before the check, so that a caller whose buffer is too small learns the size to allocate.
  // No terminator is written.
  record.length = Length();
  if (fString->length() > record.capacity || !record.buffer) return kStatusBufferTooSmall;
  fString->copyCharacters(fString->fullRange(), record.buffer);
  return 0;
}

void TString::CopyToBrindaUniStr255(BrindaUniStr255* record) const {
  if (!record) return;
  const size_t length = std::min<size_t>(fString->length(), 255);
  // Units behind the text are left as they were; AsBrindaUniStr255() therefore starts from a
  // zeroed record.
  record->length = static_cast<uint16_t>(length);
  fString->copyCharacters({0, length}, reinterpret_cast<char16_t*>(record->unicode));
}

BrindaUniStr255 TString::AsBrindaUniStr255() const {
  BrindaUniStr255 record = {};
  CopyToBrindaUniStr255(&record);
  return record;
}

// -- Comparison

bool operator==(const TString& a, const char* b) {
  // Only ASCII text can be compared directly with the bytes here; the other cases, null among
  // them, go through a temporary value.
  if (!b || !a.Held()->isAscii()) return a == TString(b);
  return a.Utf8() == b;
}

int TString::StringCompare(const TString& other) const {
  return QkStringCompare(fString.get(), other.fString.get(), kQkCompareLiteral);
}

bool TString::operator<(const TString& other) const {
  if (Length() != other.Length()) return Length() < other.Length();
  return StringCompare(other) < 0;
}

// -- Searching and slicing

int64_t TString::IndexOf(char16_t unit, int64_t start) const {
  if (start < 0 || start >= Length()) return -1;
  return WithText(*fString, [&](auto text) -> int64_t {
    using Unit = typename decltype(text)::value_type;
    // In text of 8-bit units the cast would turn U+0163 into 0x63, a 'c', and find a false match.
    // Widening it again reveals the loss.
    if (UnitOf(static_cast<Unit>(unit)) != unit) return -1;  // no ASCII text has it
    const size_t found = text.find(static_cast<Unit>(unit), static_cast<size_t>(start));
    return found == text.npos ? -1 : static_cast<int64_t>(found);
  });
}

int64_t TString::IndexOf(const TString& text, int64_t start) const {
  if (start < 0 || start >= Length() || text.IsEmpty()) return -1;
  const size_t from = static_cast<size_t>(start);
  // The search covers only the tail, but the index counts from the start of the whole string: "bc"
  // in "abcabc" from 2 is found at 4.
  const auto found = fString->find(*text.fString, {from, fString->length() - from});
  return found ? static_cast<int64_t>(*found) : -1;
}

bool TString::BeginsWith(const TString& prefix) const {
  return fString->hasPrefix(*prefix.fString);
}

bool TString::EndsWith(const TString& suffix) const {
  return fString->hasSuffix(*suffix.fString);
}

bool TString::EndsWith(const TString& suffix, const ICollator& collator) const {
  const size_t length = suffix.fString->length();
  // The length test must come first, as the unsigned subtraction below it would wrap for a suffix
  // longer than the text.
  return length <= fString->length() &&
         collator(*this, suffix, {fString->length() - length, length}) == 0;
}

bool TString::EndsWithExtension(const TString& extension) const {
  return Length() > extension.Length() && EndsWith(extension, GCaseInsensitiveRawCompare());
}

TString TString::StripExtension(const TString& extension) const {
  if (extension.IsEmpty() || !EndsWithExtension(extension)) return *this;
  return fString->substring({0, fString->length() - extension.fString->length()});
}

TString TString::SubString(int64_t start, int64_t length) const {
  int64_t first = std::max<int64_t>(start, 0);
  if (first >= Length() || length <= 0) return {};
  // Adding the length only after limiting it to what is left keeps INT64_MAX from overflowing the
  // sum.
  int64_t end = first + std::min(length, Length() - first);

  // A low surrogate that ends no pair is a byte of a file name. Without it the name would be
  // another file's.
  const char16_t front = GetUniChar(first);
  // Take x, high, low, y. A slice of two units from 2 starts inside the pair, so first moves to 3
  // and "y" remains; a slice of one unit from 2 ends up empty.
  const bool splitsPair = IsLowSurrogate(front) && IsHighSurrogate(GetUniChar(first - 1));
  if (splitsPair || (IsLowSurrogate(front) && !IsKeptByte(front))) ++first;
  // A slice from 0 of two units would end on the high surrogate, so only "x" is kept.
  if (end > first && IsHighSurrogate(GetUniChar(end - 1))) --end;

  if (first == 0 && end == Length()) return *this;
  if (first >= end) return {};
  return fString->substring({static_cast<size_t>(first), static_cast<size_t>(end - first)});
}

TString TString::SubString(QkRange range) const {
  // "Up to the end" is often written as the greatest length.
  const auto clamped = [](size_t n) {
    // Unclamped, SIZE_MAX would become -1 and the slice would come out empty.
    return static_cast<int64_t>(std::min<size_t>(n, INT64_MAX));
  };
  return SubString(clamped(range.location), clamped(range.length));
}

TString TString::SubStringFrom(int64_t start) const {
  return SubString(start, INT64_MAX);
}

// -- Building

void TString::SetLength(int64_t length) {
  if (length <= 0) {
    fString = Empty();
    return;
  }
  std::u16string units = fString->characters({0, static_cast<size_t>(length)});
  units.resize(static_cast<size_t>(length));
  // The result may thus be one unit shorter than asked: "a" and a pair, cut to 2, leave "a". The
  // text has at least one unit here, so back() is valid.
  if (IsHighSurrogate(units.back())) units.pop_back();
  fString = ZvString::withCharacters(units);
}

QkMutableStringRef TString::MutableRef() {
  // Only the first change copies. Later calls return the same object until the value is assigned
  // anew or SetLength() replaces it.
  if (!fString->isMutable()) fString = ZvMutableString::with(fString.get());
  return static_cast<QkMutableStringRef>(Held());
}

TString& TString::Append(const TString& text) {
  if (IsEmpty() && !fString->isMutable()) return *this = text;
  // MutableRef() is evaluated before the argument, so a value appended to itself passes its new
  // private string, not the one just released.
  MutableRef()->append(*text.fString);
  return *this;
}

TString& TString::Append(const char* text) {
  return Append(TString(text));
}

TString& TString::Append(char16_t unit) {
  MutableRef()->append(unit);
  return *this;
}

TString TString::operator+(const TString& other) const {
  if (IsEmpty()) return other;
  if (other.IsEmpty()) return *this;
  const QkStringRef parts[] = {fString.get(), other.fString.get()};
  return ZvString::joining(parts);
}

TString TString::ConcatWithSeparator(const std::vector<TString>& items, const TString& separator) {
  if (items.size() == 1) return items.front();
  std::vector<QkStringRef> parts;
  parts.reserve(items.size() * 2);
  for (const TString& item : items) {
    // Asks whether a part was added, not whether it had text, so an empty first item still gets
    // its separator: "", "é", "b" give ", é, b".
    if (!parts.empty()) parts.push_back(separator.Held());
    parts.push_back(item.Held());
  }
  return ZvString::joining(parts);
}

// -- The rest

void PrintTo(const TString& string, std::ostream* out) {
  *out << '"' << string.Utf8() << '"';
}

void InitializeStrings() {
  static int calls = 0;
  ++calls;
}
