// What a property holds, whoever owns it: a kind and 64 bits.
//
// The bits are a number, date or point as memory has it, or the pointer to anything larger.
// Integers are widened when they come in, so that the low bits are the same integer in any narrower
// type: reading one as another needs no conversion.
//
// TPropertyValue owns a content. TPropertyReference makes one of its caller's storage for the time
// of a call. What both can do stands here, and follows the table in PropertyKind.h.
#pragma once

#include <bit>
#include <cstring>

#include "foundation/Cast.h"
#include "foundation/OptionalErr.h"
#include "foundation/PropertyType.h"
#include "tamsket/Status.h"

static_assert(std::endian::native == std::endian::little && sizeof(void*) == sizeof(uint64_t));

class PropertyContent {
 public:
  PropertyContent() = default;
  // Objects, strings and blobs must outlive the content.
  template <PropertyType T>
  explicit PropertyContent(const T& value);
  // From the memory of a value, or of the pointer to it.
  PropertyContent(PropertyKind kind, const void* memory) : fKind(kind) {
    std::memcpy(&fBits, memory, Rules().size);
    Widen();
  }
  // What a kind has when nothing else is known: zero, null, the empty string, or 1904-01-01.
  static PropertyContent Default(PropertyKind kind);

  PropertyKind Kind() const { return fKind; }
  const PropertyKindRules& Rules() const { return RulesOf(fKind); }

  // The low bits as they are.
  template <class T>
  T Get() const {
    static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof fBits);
    T value;
    std::memcpy(static_cast<void*>(&value), &fBits, sizeof value);
    return value;
  }

  void CopyTo(void* memory) const { std::memcpy(memory, &fBits, Rules().size); }
  const Blob& GetBlob() const;  // the null pointer stands for the empty blob

  // Become the other kind, if this one can be read as that one's type, or may be written over a
  // value of that kind. Otherwise, and when a date does not convert, nothing changes.
  int32_t ReadAs(PropertyKind wanted) {
    if (fKind == PropertyKind::Empty) return kStatusNoValue;
    if (fKind == wanted) return 0;
    return RulesOf(wanted).readFrom.contains(fKind) ? Become(wanted) : kStatusWrongType;
  }
  int32_t WriteOver(PropertyKind held) {
    if (fKind == held) return 0;
    return Rules().writtenTo.contains(held) ? Become(held) : kStatusWrongType;
  }

  template <ConvertiblePropertyType T>
  wstd::optional_err<PropertyResult<T>, int> As(const PropertyResult<T>& fallback) const;

  int32_t AsBlob(Blob& destination, const BlobGrow& grow) const;
  friend bool operator==(const PropertyContent& a, const PropertyContent& b);

 private:
  void Widen() {
    const int unused = 64 - 8 * Rules().size;
    fBits <<= unused;
    fBits = Rules().form == PropertyForm::Signed
                ? static_cast<uint64_t>(static_cast<int64_t>(fBits) >> unused)
                : fBits >> unused;
  }

  int32_t Become(PropertyKind other) {
    if (other == PropertyKind::Time || other == PropertyKind::Date) return ConvertDate();
    fKind = other;
    if (other == PropertyKind::String) {
      EnsureImmutableString();
    } else {
      Widen();
    }
    return 0;
  }
  int32_t ConvertDate();

  // The string of a TString is never null and never changes. Puts a copy in the place of one that
  // might, for the current autorelease scope.
  void EnsureImmutableString();

  uint64_t fBits = 0;
  PropertyKind fKind = PropertyKind::Empty;
};

// -- Implementation

template <PropertyType T>
PropertyContent::PropertyContent(const T& value) {
  constexpr PropertyKind kind = kPropertyKindOf<T>;
  if constexpr (std::same_as<T, TString>) {
    const QkStringRef string = value.Held();
    *this = PropertyContent(kind, &string);
    EnsureImmutableString();
  } else if constexpr (std::same_as<T, Blob>) {
    const Blob* const blob = &value;
    *this = PropertyContent(kind, &blob);
  } else if constexpr (requires { value.get(); }) {
    const auto object = value.get();
    *this = PropertyContent(kind, &object);
  } else {
    *this = PropertyContent(kind, &value);
  }
}

template <ConvertiblePropertyType T>
wstd::optional_err<PropertyResult<T>, int> PropertyContent::As(
    const PropertyResult<T>& fallback) const {
  using Held = typename HeldType<T>::type;
  constexpr PropertyKind wanted = kPropertyKindOf<T>;

  PropertyContent read = *this;
  if (const int32_t status = read.ReadAs(wanted)) return {fallback, status};

  if constexpr (wanted == PropertyKind::String) {
    return TString(read.Get<QkStringRef>());
  } else if constexpr (wanted == PropertyKind::Object && !std::same_as<Held, ZvObject*>) {
    const Held object = obix_cast<std::remove_pointer_t<Held>>(read.Get<ZvObject*>());
    if (!object) return {fallback, kStatusWrongType};
    return PropertyResult<T>(object);
  } else if constexpr (wanted == PropertyKind::QkString && std::same_as<T, Held>) {
    // A string is lent by the value that holds it; what holds a TString lends it for the scope.
    if (fKind == PropertyKind::String) return T(TString(read.Get<QkStringRef>()).AsZvString());
    return read.Get<T>();
  } else {
    return PropertyResult<T>(read.Get<Held>());
  }
}
