#include "fsinfo/metadata/LastUsedDate.h"

#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/sources/CloudAccounts.h"

namespace {

// A fetch also remembers that an item was never used. What is virtual has nothing to fetch.
bool IsFetched(const TFSInfo& record) {
  if (record.IsVirtual()) return true;
  const TPwItemRecord::Ptr metadata = record.MetadataRecord();
  return metadata && metadata->CopyAttributeValue(kPwItemLastUsedDate).error != kStatusPending;
}

}  // namespace

QkAbsoluteTime TFSInfo::GetLastUsedDate(bool fetch, bool& isReal) const {
  const TPwItemRecord::Ptr metadata = MetadataRecord();
  // The query of a hit keeps its date current.
  const QkAbsoluteTime date =
      metadata ? metadata->GetOrFetchTimeAttribute(kPwItemLastUsedDate, fetch && !IsQueryHit())
               : kMissingDate;
  isReal = date != kMissingDate;
  if (isReal || gDontUseModDateAsDefaultOpenDate) return date;
  if (!metadata && fVirtualType == FSInfoVirtualType::CloudLibrary) return kMissingDate;
  return GetModificationDate();
}

QkAbsoluteTime TFSInfo::GetCachedLastUsedDate() const {
  bool isReal = false;
  return GetLastUsedDate(/*fetch=*/false, isReal);
}

void TFSInfo::SetLastUsedDate(QkAbsoluteTime time) const {
  if (const TPwItemRecord::Ptr metadata = MetadataRecord()) metadata->SetLastUsedDate(time);
}

void TFSInfo::InvalidateLastUsedAndAddedDates() const {
  if (const TPwItemRecord::Ptr metadata = MetadataRecord())
    metadata->InvalidateLastUsedAndAddedDates();
}

void TFSInfo::MarkAsUsed() const {
  // A file that may be opened but not changed simply keeps its date.
  if (const TRef<PwItemRef> item = PwItemCreateWithURL(CreateQkURLRef().get())) {
    PwItemSetAttribute(item.get(), kPwItemLastUsedDate,
                       ZvDate::with(QkAbsoluteTimeGetCurrent()).get());
  }
}

int32_t PropertyFunctions::GetLastUsedDate(const PropertyRead& read) {
  const TFSInfo& record = read.record;
  if (record.VirtualType() == FSInfoVirtualType::CloudLibrary) {
    const TRef<QXContainer*> container = record.Stored(&CloudPart::container);
    const TRef<ZvDate*> update = container ? container->lastServerUpdate() : nullptr;
    return read.Answer(update ? update->absoluteTime() : kMissingDate);
  }

  bool isReal = false;
  const QkAbsoluteTime known = record.GetLastUsedDate(/*fetch=*/false, isReal);
  if (read.IsCachedOnly()) {
    read.changed = false;
    return read.Answer(known, isReal || IsFetched(record) ? kStatusOK : kStatusPending);
  }

  record.GetPwItemRef();
  const QkAbsoluteTime date = record.GetLastUsedDate(/*fetch=*/true, isReal);
  read.changed = date != known;
  return read.Answer(date);
}
