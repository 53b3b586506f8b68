// TString, the system's string value: every name, path, message and key travels as one.
//
// It holds one platform string and is never null. Immutable strings are shared, so that copies and
// conversions cost no text and no allocation; a string that may change is never shared, and a value
// that is changed first makes a private copy. Lengths and indices count UTF-16 units; bytes are
// UTF-8.
//
// Many threads may read one value while nobody changes it. Different values are independent,
// whatever they share.
#pragma once

#include <concepts>
#include <functional>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#include "platform/objects/String.h"

class ICollator;
struct BrindaUniStr255;
struct UniString;

class TString {
 public:
  TString() : fString(Empty()) {}
  TString(const char* text);  // as all of these: null and invalid UTF-8 give the empty string
  TString(const char* text, size_t length);
  TString(const std::string& text) : TString(text.data(), text.size()) {}
  TString(QkStringRef string) : fString(Immutable(string)) {}
  TString(ZvString* string) : fString(Immutable(string)) {}
  template <std::convertible_to<QkStringRef> T>
  TString(const TRef<T>& string) : fString(Immutable(string.get())) {}
  template <std::convertible_to<QkStringRef> T>
  TString(TRef<T>&& string) : fString(Immutable(TRef<QkStringRef>(std::move(string)))) {}
  TString(const BrindaUniStr255& record);

  TString(const TString& other) : fString(Immutable(other.fString.get())) {}
  TString(TString&& other) noexcept : fString(std::exchange(other.fString, Empty())) {}
  TString& operator=(const TString& other);
  TString& operator=(TString&& other) noexcept;
  TString& operator=(const char* text) { return *this = TString(text); }
  TString& operator=(ZvString* string);

  static const TString& KEmptyString();

  void SetStringRefAsImmutable(QkStringRef string) { fString = Immutable(string); }
  void SetFromUTF8(const void* bytes, size_t count);
  void SetFromUniChars(const char16_t* units, size_t count);

  // -- The text

  int64_t Length() const { return static_cast<int64_t>(fString->length()); }
  bool IsEmpty() const { return fString->length() == 0; }
  char16_t GetUniChar(int64_t index) const;  // 0 where there is none

  // The held object and its UTF-8 form, for as long as this value lives unchanged. They cost
  // nothing: inside the library, prefer them to the conversions below. A TRef of the object keeps
  // it longer, but then it may show changes of this value.
  ZvString* Held() const { return static_cast<ZvString*>(const_cast<QkString*>(fString.get())); }
  std::string_view Utf8() const { return fString->utf8(); }

  // The same for the current autorelease scope, even when this value changes or dies first.
  ZvString* AsZvString() const;
  operator QkStringRef() const { return AsZvString(); }
  operator ZvString*() const { return AsZvString(); }
  const char* c_str() const { return AsZvString()->utf8().data(); }

  std::string Str() const { return std::string(Utf8()); }
  // False when the buffer is too small; it then holds the empty string.
  bool GetCString(char* buffer, size_t size) const;
  // 0, or -8063 when the buffer is too small; the record's length is then the one needed.
  int32_t CopyToUniString(UniString& record) const;
  void CopyToBrindaUniStr255(BrindaUniStr255* record) const;  // cuts longer text
  BrindaUniStr255 AsBrindaUniStr255() const;                  // the same, with 0 behind the text

  // -- Comparison

  // The literal order: -1, 0 or 1.
  int StringCompare(const TString& other) const;
  // Shorter first, then literal: the order of every sorted container.
  bool operator<(const TString& other) const;
  bool operator>(const TString& other) const { return other < *this; }

  // -- Searching and slicing

  int64_t IndexOf(char16_t unit, int64_t start = 0) const;  // -1 when absent
  int64_t IndexOf(const TString& text, int64_t start = 0) const;
  bool BeginsWith(const TString& prefix) const;
  bool EndsWith(const TString& suffix) const;
  bool EndsWith(const TString& suffix, const ICollator& collator) const;
  // Whatever the case, and never the whole string. The extension comes with its dot.
  bool EndsWithExtension(const TString& extension) const;
  TString StripExtension(const TString& extension) const;

  // Never splits a surrogate pair: the slice may be one unit shorter at either end.
  TString SubString(int64_t start, int64_t length) const;
  TString SubString(QkRange range) const;
  TString SubStringFrom(int64_t start) const;

  // -- Building

  // Cuts, or fills up with U+0000.
  void SetLength(int64_t length);
  TString& Append(const TString& text);
  TString& Append(const char* text);
  TString& Append(char16_t unit);
  TString operator+(const TString& other) const;
  static TString ConcatWithSeparator(const std::vector<TString>& items, const TString& separator);

  // The private string of this value, to be changed in place.
  QkMutableStringRef MutableRef();

  // Whether a string may change; null is immutable.
  static bool IsMutable(QkStringRef string) { return string && string->isMutable(); }

 private:
  // Endless objects are not counted, so that the holder may simply adopt this one.
  static TRef<QkStringRef> Empty() { return TAutoRef<QkStringRef>(ZvString::empty()); }
  static TRef<QkStringRef> Immutable(QkStringRef string) {
    return string && !string->isMutable() ? TRef(string) : ImmutableCopy(string);
  }
  static TRef<QkStringRef> Immutable(TRef<QkStringRef>&& string) {
    return string && !string->isMutable() ? std::move(string) : ImmutableCopy(string.get());
  }
  static TRef<QkStringRef> ImmutableCopy(QkStringRef string);

  TRef<QkStringRef> fString;
};

// Equality of the units. A null object or pointer equals the empty string.
inline bool operator==(const TString& a, const TString& b) {
  return a.Held()->isEqualToString(*b.Held());
}
inline bool operator==(const TString& a, QkStringRef b) {
  return b ? a.Held()->isEqualToString(*b) : a.IsEmpty();
}
bool operator==(const TString& a, const char* b);
inline bool operator==(const TString& a, ZvString* b) {
  return a == static_cast<QkStringRef>(b);
}
template <std::convertible_to<QkStringRef> T>
bool operator==(const TString& a, const TRef<T>& b) {
  return a == static_cast<QkStringRef>(b.get());
}

inline ZvString* as_zv(const TString& string) {
  return string.AsZvString();
}

void PrintTo(const TString& string, std::ostream* out);  // how failing tests show one

// The hash of every hashed container of strings: 64-bit FNV-1a over the UTF-8 form, up to its first
// NUL.
struct FowlerNollVoHash {
  static size_t hash(const TString& string) { return string.Held()->QkString::hash(); }
  size_t operator()(const TString& string) const { return hash(string); }
};
template <>
struct std::hash<TString> : FowlerNollVoHash {};

// Called once by the first open of a context. Everything here also works without it.
void InitializeStrings();
