// TPropertyValue, the value of any property: what nodes cache, property lists and stored records
// hold, and events and tasks carry.
//
// A value is empty or of one kind, which it keeps until something else is assigned: writing
// converts to the held kind or fails. Which kinds exist and what converts stands in PropertyKind.h.
//
//   TPropertyValue value(TString("a name"));
//   value.SetAs(int64_t{5});                        // -8050: a string takes no number
//   const auto [size, status] = value.As<int>(0);   // 0 and -8050
//
// Statuses: 0; -8050 for a kind that does not fit; -8072 for an empty value; or what converting a
// date or copying a blob gave.
//
// It takes 16 bytes. A copy shares objects and strings, and allocates only for the bytes of a blob.
// One thread at a time may use a value; copies are independent.
#pragma once

#include <utility>

#include "foundation/PropertyContent.h"
#include "foundation/ReferenceCounted.h"

class TPropertyReference;

// The classes that travel in boxes.
template <class T>
concept BoxedClass = std::same_as<T, TOperation*> || std::same_as<T, TOperationErrorRecord*> ||
    std::same_as<T, TCreateChildAtIndex*> || std::same_as<T, TVKNotifier*> ||
    std::same_as<T, TCountedChildCreator*>;

class TPropertyValue {
 public:
  TPropertyValue() = default;
  template <PropertyType T>
  explicit TPropertyValue(const T& value) : TPropertyValue(PropertyContent(value)) {}
  explicit TPropertyValue(const TPropertyReference& reference);  // a copy of what it refers to

  TPropertyValue(const TPropertyValue& other) : fContent(other.fContent) {
    if (OwnsSomething()) Retain();
  }
  TPropertyValue(TPropertyValue&& other) noexcept
      : fContent(std::exchange(other.fContent, PropertyContent())) {}
  ~TPropertyValue() {
    if (OwnsSomething()) GiveBack();
  }

  TPropertyValue& operator=(const TPropertyValue& other) { return *this = TPropertyValue(other); }
  TPropertyValue& operator=(TPropertyValue&& other) noexcept {
    TPropertyValue taken(std::move(other));
    std::swap(fContent, taken.fContent);
    return *this;
  }

  // Makes the value empty.
  void Release() { *this = TPropertyValue(); }

  PropertyDataType DataType() const { return fContent.Rules().dataType; }
  // What the held box carries; 0 without one.
  RefCountedType ReferenceCountedType() const;

  // The value as a T, or the fallback with the reason. Core objects (QkURLRef) and icons are lent
  // for as long as the value holds them; TRef<QkURLRef> is the same with a reference of its own.
  template <ConvertiblePropertyType T>
  wstd::optional_err<PropertyResult<T>, int> As(const PropertyResult<T>& fallback) const {
    return fContent.As<T>(fallback);
  }
  template <ObjectPropertyType T>
  wstd::optional_err<PropertyResult<T>, int> As() const {
    return fContent.As<T>(PropertyResult<T>());
  }
  // The object of a box: As<TOperation*>(). Ask ReferenceCountedType first, the box is not tested.
  template <BoxedClass T>
  wstd::optional_err<TRef<T>, int> As() const {
    if (fContent.Kind() != PropertyKind::Box) return {nullptr, kStatusWrongType};
    return TRef<T>(static_cast<T>(fContent.Get<TReferenceCounted*>()->Object()));
  }

  // Writes into the held kind, or makes an empty value one of the type's own kind.
  template <ConvertiblePropertyType T>
  int32_t SetAs(const T& value) {
    return Write(PropertyContent(value));
  }
  int32_t SetAs(const Blob& value);
  // Replaces the bytes of a blob value. Keeps the buffer when they fit.
  int32_t CopyBlob(const Blob& source);

  // The bytes of a number, date, point, string or blob, without the kind. Other kinds have none.
  int32_t AsBlob(Blob& destination, const BlobGrow& grow) const {
    return fContent.AsBlob(destination, grow);
  }

  friend bool operator==(const TPropertyValue& a, const TPropertyValue& b) {
    return a.fContent == b.fContent;
  }

 private:
  friend class TPropertyReference;

  // Takes references of its own.
  explicit TPropertyValue(const PropertyContent& content) : fContent(content) {
    if (OwnsSomething()) Retain();
  }
  int32_t Write(PropertyContent content);

  bool OwnsSomething() const { return kPointerKinds.contains(fContent.Kind()); }
  void Retain();
  void GiveBack();

  PropertyContent fContent;
};
static_assert(sizeof(TPropertyValue) == 16);
