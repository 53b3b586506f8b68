// Who sent a document, so that it can be sent back. The record keeps that in a small part of its
// own until it needs a cloud part.
#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/sources/Collaboration.h"
#include "platform/types/Type.h"

namespace {

using Attributes = TRef<FyDocumentAttributes*>;

// Writes to one part only: the cloud part gets the value when the first Store reports false.
void StoreOriginator(const TFSInfo& record, const Attributes& attributes) {
  if (!record.Store(&OriginatorPart::originator, attributes))
    record.Store(&CloudPart::originator, attributes);
}

// Null when the record has neither of the two parts.
Attributes* FieldIn(TFSInfoOverflow& overflow) {
  // The cloud part goes first, because the originator lives there once the record has one.
  if (CloudPart* const cloud = overflow.Find<CloudPart>()) return &cloud->originator;
  OriginatorPart* const own = overflow.Find<OriginatorPart>();
  return own ? &own->originator : nullptr;
}

}  // namespace

// The reference is copied while the lock is held, so the caller's object outlives a later change
// of the field.
Attributes TFSInfo::OriginatorInfo() const {
  const std::lock_guard guard(fLock);
  const Attributes* const field = fOverflow ? FieldIn(*fOverflow) : nullptr;
  return field ? *field : nullptr;
}

bool TFSInfo::CanHaveOriginatorInfo() const {
  if (!ReturnToSenderEnabled()) return false;
  // An originator that is already stored is enough, even for a type that is not supported.
  if (OriginatorInfo()) return true;
  if (IsVirtual() && !IsQueryHit()) return false;
  // A query hit with metadata is judged by its sender ID alone, and its type is not looked at.
  if (const TPwItemRecord::Ptr hit = MetadataOfHit())
    return !hit->GetOrFetchReturnToSenderID().IsEmpty();

  TRef<ZbType*> type;
  // Nothing is fetched for this answer. While the type is unknown, anything but a symlink passes,
  // so "a.txt" may be accepted at first and refused once its type has been read.
  GetZbType(type, kOnlyWhatIsKnown);
  return type ? FyDocumentWorkflows::isSupportedContentType(TString(type->identifier()).Held())
              : !IsSymlink();
}

// Fills an empty field only: after "Ada", a call with "Bob" changes nothing, and null cannot clear
// it. kOriginatorFetched is left alone, so a read of what is known still reports
// kStatusNotFetched.
void TFSInfo::SetTemporaryOriginatorInfo(FyDocumentAttributes* attributes) const {
  if (!attributes) return;
  const std::lock_guard guard(fLock);
  if (!fOverflow) fOverflow = std::make_unique<TFSInfoOverflow>();
  fOverflow->Use<OriginatorPart>();
  if (Attributes* const field = FieldIn(*fOverflow); field && !*field) *field = attributes;
}

int32_t TFSInfo::RemoveOriginatorInfo() const {
  if (!ReturnToSenderEnabled()) return kStatusPending;
  InitializeIfQueryHit();
  if (ReachedItem item; ReachItemOf(*this, item) != kStatusOK) return kStatusNothingChanged;
  if (const TRef<QkErrorRef> error =
          FyDocumentAttributes::removeDocumentAttributesForFileAtURL(QkURL().get())) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::General, QkLogLevel::Error,
                 "Failed to remove document attributes, error=%@", error);
    }
    return kStatusNothingChanged;
  }
  // The record is cleared only after the file's attributes are gone, so a failed removal leaves
  // the stored originator in place. The flag then makes the absence a known fact.
  StoreOriginator(*this, nullptr);
  Set(RecordFlag::kOriginatorFetched);
  return kStatusOK;
}

int32_t PropertyFunctions::GetOriginatorInfo(const PropertyRead& read) {
  if (!ReturnToSenderEnabled()) return read.Answer<ZvObject*>(nullptr);
  const TFSInfo& record = read.record;
  const Attributes stored = record.OriginatorInfo();
  record.InitializeIfQueryHit();
  const TRef<QkURLRef> url = record.QkURL();
  if (!url) return read.Answer<ZvObject*>(stored.get());

  // The file is not read here. The status tells a null that is known, kStatusOK, from one that
  // nobody has looked up yet, kStatusNotFetched.
  if (HasAny(read.options, kOnlyWhatIsKnown)) {
    read.changed = false;
    return read.Answer<ZvObject*>(
        stored.get(), record.Has(RecordFlag::kOriginatorFetched) ? kStatusOK : kStatusNotFetched);
  }
  const Attributes fresh = FyDocumentAttributes::documentAttributesForFileAtURL(url.get());
  read.changed = !stored != !fresh;
  if (read.changed) StoreOriginator(record, fresh);
  // Set even when the file has no originator, so that later reads of what is known need not doubt
  // the null.
  record.Set(RecordFlag::kOriginatorFetched);
  return read.Answer<ZvObject*>(fresh.get());
}
