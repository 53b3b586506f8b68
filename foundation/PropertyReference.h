// TPropertyReference, how a property travels into and out of every getter and setter: a typed
// pointer to storage of the caller's.
//
//   int64_t size = 0;
//   TPropertyReference reference(&size);
//   const int32_t status = node.GetProperty("phys"_4cc, reference, options);
//
// A getter writes the value in the type that it has, a setter reads the type that it wants. The
// reference converts as a TPropertyValue does, or answers -8050 and leaves the storage alone. A
// reference to a whole TPropertyValue takes and gives every kind.
//
// It belongs to one chain of calls: the storage must outlive it and is touched by no other thread.
#pragma once

#include "foundation/PropertyValue.h"

class TPropertyReference {
 public:
  TPropertyReference() = default;  // refers to nothing
  template <PropertyType T>
  requires(PropertyTypes::kHas<T> && !std::is_pointer_v<T>) TPropertyReference(T* storage)
      : fStorage(storage), fKind(kPropertyKindOf<T>) {}
  template <PropertyType T>
  requires(PropertyTypes::kHas<T>&& kPropertyKindOf<T> != PropertyKind::Box)
      TPropertyReference(TRef<T>* storage)
      : fStorage(storage), fKind(kPropertyKindOf<T>) {}
  TPropertyReference(TPropertyValue* value) : fStorage(value), fKind(PropertyKind::Box) {}

  bool IsValid() const { return fKind != PropertyKind::Empty; }
  PropertyDataType DataType() const {
    return WholeValue() ? WholeValue()->DataType() : RulesOf(fKind).dataType;
  }

  // As the functions of the same name of TPropertyValue.
  template <ConvertiblePropertyType T>
  wstd::optional_err<PropertyResult<T>, int> As(const PropertyResult<T>& fallback) const {
    return Content().As<T>(fallback);
  }
  template <ObjectPropertyType T>
  wstd::optional_err<PropertyResult<T>, int> As() const {
    return Content().As<T>(PropertyResult<T>());
  }
  int32_t AsBlob(Blob& destination, const BlobGrow& grow) const;

  template <ConvertiblePropertyType T>
  int32_t SetAs(const T& value) {
    return Write(PropertyContent(value));
  }
  // Reads the value as the type of the storage, which gets that type's default when this fails. A
  // blob must have a buffer that is large enough.
  int32_t SetAs(const TPropertyValue& value);

  // Gives up the object that the storage holds, if it is a holder, and leaves null.
  void Clear();

 private:
  friend class TPropertyValue;

  TPropertyValue* WholeValue() const {
    return fKind == PropertyKind::Box ? static_cast<TPropertyValue*>(fStorage) : nullptr;
  }
  PropertyContent Content() const;
  int32_t Write(PropertyContent content);
  void Store(const PropertyContent& content);  // of the same kind

  void* fStorage = nullptr;
  PropertyKind fKind = PropertyKind::Empty;
};
