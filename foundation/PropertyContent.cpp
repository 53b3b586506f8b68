#include "foundation/PropertyContent.h"

#include "foundation/ReferenceCounted.h"
#include "foundation/UniChars.h"

PropertyContent PropertyContent::Default(PropertyKind kind) {
  if (kind == PropertyKind::String) return PropertyContent(TString::KEmptyString());
  if (kind == PropertyKind::Time) return PropertyContent(kUTCDateTimeEpoch);
  constexpr uint64_t zeros = 0;
  return PropertyContent(kind, &zeros);
}

int32_t PropertyContent::ConvertDate() {
  if (fKind == PropertyKind::Date) {
    QkAbsoluteTime time;
    const int32_t status = WzConvertUTCDateTimeToQkAbsoluteTime(Get<UTCDateTime>(), time);
    if (status == 0) *this = PropertyContent(time);
    return status;
  }
  UTCDateTime date;
  const int32_t status = WzConvertQkAbsoluteTimeToUTCDateTime(Get<QkAbsoluteTime>(), date);
  if (status == 0) *this = PropertyContent(date);
  return status;
}

void PropertyContent::EnsureImmutableString() {
  const auto string = Get<QkStringRef>();
  if (string && !string->isMutable()) return;
  const QkStringRef copy = TString(string).AsZvString();
  std::memcpy(&fBits, &copy, sizeof copy);
}

const Blob& PropertyContent::GetBlob() const {
  static constinit const Blob empty;
  const auto* blob = Get<const Blob*>();
  return blob ? *blob : empty;
}

int32_t PropertyContent::AsBlob(Blob& destination, const BlobGrow& grow) const {
  switch (Rules().form) {
    case PropertyForm::Plain:
    case PropertyForm::Signed: {
      const int32_t status = ReserveBlob(destination, Rules().size, grow);
      if (status == 0) std::memcpy(destination.buffer, &fBits, Rules().size);
      return status;
    }
    case PropertyForm::String: {
      const auto string = Get<QkStringRef>();
      const int32_t status = ReserveBlob(destination, 2 * uint64_t{string->length()}, grow);
      if (status != 0) return status;
      const UniCharSpan units(string);
      std::memcpy(destination.buffer, units.data(), destination.length);
      return 0;
    }
    case PropertyForm::Blob: {
      const Blob& source = GetBlob();
      const int32_t status = ReserveBlob(destination, source.length, grow);
      if (status != 0 || !source.HasBytes()) return kStatusBufferTooSmall;
      std::memmove(destination.buffer, source.buffer, source.length);
      return 0;
    }
    case PropertyForm::Nothing:
      return kStatusNoValue;
    case PropertyForm::Object:
    case PropertyForm::Box:
      break;
  }
  return kStatusWrongType;
}

bool operator==(const PropertyContent& a, const PropertyContent& b) {
  if (a.Rules().dataType != b.Rules().dataType) return false;

  switch (a.fKind) {
    case PropertyKind::Time:
      return a.Get<QkAbsoluteTime>() == b.Get<QkAbsoluteTime>();
    case PropertyKind::Blob:
      return a.GetBlob() == b.GetBlob();
    case PropertyKind::String:
    case PropertyKind::QkString:
    case PropertyKind::QkData: {
      const auto x = a.Get<QkTypeRef>();
      const auto y = b.Get<QkTypeRef>();
      return x && y && x->isEqual(y);
    }
    case PropertyKind::QkNumber: {
      const auto x = a.Get<QkNumberRef>();
      const auto y = b.Get<QkNumberRef>();
      return x && y && QkNumberCompare(x, y) == 0;
    }
    case PropertyKind::Box: {
      const auto x = a.Get<TReferenceCounted*>();
      const auto y = b.Get<TReferenceCounted*>();
      return x && y && x->Type() == y->Type() && x->Object() == y->Object();
    }
    default:
      // Numbers, and objects by identity. An Int32 of -1 equals options with all 32 bits set, and
      // an Int64 of -1 does not.
      return a.Rules().size == 4 && b.Rules().size == 4 ? a.Get<uint32_t>() == b.Get<uint32_t>()
                                                        : a.fBits == b.fBits;
  }
}
