#include "fsinfo/changes/RecordRoute.h"

#include "foundation/StatusTranslation.h"
#include "fsinfo/FSInfo.h"
#include "platform/items/URLFacts.h"

int32_t BindToItemOf(const TFSInfo& record, TQkURLInfo& item) {
  const TRef<QkURLRef> pathURL = record.QkURL();
  // A new URL, because operations clear the values of theirs, and the record's must stay.
  const TRef<ZvURL*> url = pathURL ? QkURLCreateFilePathURL(pathURL.get()) : nullptr;
  if (!url) return kStatusNoItem;

  const TRef<QkURLRef> itemURL = record.ItemURL();
  ItemFacts facts;
  if (const ErrorNumber error = KnowFacts((itemURL ? itemURL : pathURL).get(), kStatusFacts, facts))
    return TranslatePOSIXError(error, nullptr);
  // Such a record may have read its item only now. It has known the kind from the start.
  if (record.Has(RecordFlag::kNeverFetched) &&
      record.IsContainer() != (facts.kind == ItemKind::Folder))
    return kStatusNotFound;

  ItemRoute route;
  route.noteItem(facts);
  item.Initialize(route, url.get(), /*fetch=*/false, /*full=*/false);
  return item.PathAsCStr() ? kStatusOK : kStatusNoItem;
}

int32_t ReachItemOf(const TFSInfo& record, ReachedItem& item) {
  TQkURLInfo bound;
  if (const int32_t status = BindToItemOf(record, bound)) return status;
  return bound.Reach(item);
}

bool IsOpenItem(int descriptor, const ReachedItem& item) {
  FileStatus status;
  return Files::Status(descriptor, status) == kNoError && status.IsSameItem(item.status);
}
