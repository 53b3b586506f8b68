/*
 * Manages what a value owns through its content: a reference to an object, string or box, or a
 * private copy of a blob. Retain runs on content just copied from elsewhere and GiveBack before
 * content is dropped, so each form needs matching cases in both. Writing converts a copy first and
 * then assigns a new value, whose swap hands the old content to a temporary that gives it back.
 */
#include "foundation/PropertyValue.h"

#include <new>

#include "foundation/PropertyReference.h"

namespace {

// A blob and its bytes are one allocation.
Blob* NewBlob(uint32_t capacity) {
  auto* const memory = static_cast<uint8_t*>(::operator new(sizeof(Blob) + capacity));
  return new (memory) Blob{capacity, 0, memory + sizeof(Blob)};
}

}  // namespace

// Assigns, as the reference may refer to this value, which must then be empty.
TPropertyValue::TPropertyValue(const TPropertyReference& reference) {
  *this = TPropertyValue(reference.Content());
}

RefCountedType TPropertyValue::ReferenceCountedType() const {
  return fContent.Kind() == PropertyKind::Box ? fContent.Get<TReferenceCounted*>()->Type()
                                              : RefCountedType();
}

int32_t TPropertyValue::Write(PropertyContent content) {
  if (fContent.Kind() != PropertyKind::Empty) {
    if (const int32_t status = content.WriteOver(fContent.Kind())) return status;
  }
  *this = TPropertyValue(content);
  return 0;
}

int32_t TPropertyValue::SetAs(const Blob& value) {
  if (fContent.Kind() == PropertyKind::Blob) return CopyBlob(value);
  if (fContent.Kind() != PropertyKind::Empty) return kStatusWrongType;
  *this = TPropertyValue(value);
  return 0;
}

int32_t TPropertyValue::CopyBlob(const Blob& source) {
  if (fContent.Kind() != PropertyKind::Blob || !source.HasBytes()) return kStatusNoValue;
  if (fContent.GetBlob().capacity < source.length) {
    // Allocated before the old buffer goes, so a failed allocation leaves the value as it was.
    const Blob* const grown = NewBlob(source.length);
    GiveBack();
    fContent = PropertyContent(*grown);
  }
  auto* const held = fContent.Get<Blob*>();
  return held ? ::CopyBlob(source, *held, nullptr) : 0;
}

void TPropertyValue::Retain() {
  switch (fContent.Rules().form) {
    case PropertyForm::Object:
    case PropertyForm::String:
      return QkRetain(fContent.Get<const void*>());
    case PropertyForm::Box:
      // ReferenceCountedType and GiveBack follow the pointer without a test and depend on this.
      if (auto* const box = fContent.Get<TReferenceCounted*>()) {
        box->AddPtrReference();
      } else {
        fContent = PropertyContent();  // a value of this kind always holds a box
      }
      return;
    case PropertyForm::Blob: {
      const Blob& source = fContent.GetBlob();
      // The copied content still points at the other value's blob. Without this reset CopyBlob
      // would take that one for its own, and both values would delete it.
      fContent = PropertyContent::Default(PropertyKind::Blob);
      CopyBlob(source);
      return;
    }
    default:
      return;
  }
}

void TPropertyValue::GiveBack() {
  switch (fContent.Rules().form) {
    case PropertyForm::Object:
    case PropertyForm::String:
      return QkRelease(fContent.Get<const void*>());
    case PropertyForm::Box:
      return fContent.Get<TReferenceCounted*>()->RemovePtrReference();
    case PropertyForm::Blob:
      return ::operator delete(fContent.Get<void*>());
    default:
      return;
  }
}
