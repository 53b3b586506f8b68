/*
 * Moves values between storage that belongs to a caller and PropertyContent, choosing by the form
 * of the kind how to read and overwrite it. Conversion runs on a local copy of the content, and
 * Store follows once that copy has the kind of the storage. A reference to a whole TPropertyValue
 * goes around Store and leaves kind and ownership to that value.
 */
#include "foundation/PropertyReference.h"

PropertyContent TPropertyReference::Content() const {
  switch (RulesOf(fKind).form) {
    case PropertyForm::Plain:
    case PropertyForm::Signed:
    case PropertyForm::Object:  // a holder is its pointer
      return PropertyContent(fKind, fStorage);
    case PropertyForm::String:
      return PropertyContent(*static_cast<const TString*>(fStorage));
    case PropertyForm::Blob:
      return PropertyContent(*static_cast<const Blob*>(fStorage));
    case PropertyForm::Box:
      return WholeValue()->fContent;
    case PropertyForm::Nothing:
      break;
  }
  return PropertyContent();
}

void TPropertyReference::Store(const PropertyContent& content) {
  switch (RulesOf(fKind).form) {
    case PropertyForm::Plain:
    case PropertyForm::Signed:
      content.CopyTo(fStorage);
      break;
    case PropertyForm::Object: {
      // The new object is retained before the old one is released, so storing the object that is
      // already there cannot destroy it.
      QkRetain(content.Get<const void*>());
      const PropertyContent old = Content();
      content.CopyTo(fStorage);
      QkRelease(old.Get<const void*>());
      break;
    }
    case PropertyForm::String:
      *static_cast<TString*>(fStorage) = TString(content.Get<QkStringRef>());
      break;
    default:
      break;
  }
}

int32_t TPropertyReference::Write(PropertyContent content) {
  if (WholeValue()) return WholeValue()->Write(content);
  const int32_t status = content.WriteOver(fKind);
  if (status == 0) Store(content);
  return status;
}

int32_t TPropertyReference::SetAs(const TPropertyValue& value) {
  if (fKind == PropertyKind::Empty) return kStatusWrongType;
  if (fKind == PropertyKind::Blob) return value.AsBlob(*static_cast<Blob*>(fStorage), nullptr);
  if (WholeValue()) {
    *WholeValue() = value;
    return 0;
  }
  PropertyContent content = value.fContent;
  const int32_t status = content.ReadAs(fKind);
  // An int that holds 1 and is given an Int64 of 5 ends as 0, not 1.
  if (status != 0) content = PropertyContent::Default(fKind);
  Store(content);
  return status;
}

int32_t TPropertyReference::AsBlob(Blob& destination, const BlobGrow& grow) const {
  const PropertyContent content = Content();
  if (WholeValue()) {
    // A whole value without bytes counts as having none to give.
    Blob size;
    // The probe has no room, so bytes would show as a length above 0, and the caller's length
    // stays as it was.
    if (content.AsBlob(size, nullptr) == kStatusBufferTooSmall && size.length == 0) {
      return kStatusBufferTooSmall;
    }
  }
  return content.AsBlob(destination, grow);
}

void TPropertyReference::Clear() {
  if (RulesOf(fKind).form == PropertyForm::Object) Store(PropertyContent::Default(fKind));
}
