// The records of a search's hits.
#include "fsinfo/metadata/QueryHits.h"

#include "fsinfo/FSInfo.h"
#include "fsinfo/metadata/PwItemRecord.h"

using enum RecordFlag;

namespace {

// A dynamic type is only a guess, and tells nothing.
RecordFlags FlagsOfType(const ZbType* type) {
  RecordFlags flags;
  if (!type || type->isDynamic()) return flags;
  const bool isPackage = type->conformsToType(ZbTypePackage());
  flags.Set(kPackage, isPackage);
  flags.Set(kContainer | kTargetIsContainer, !isPackage && type->conformsToType(ZbTypeDirectory()));
  flags.Set(kApplication, type->conformsToType(ZbTypeApplication()));
  return flags;
}

}  // namespace

TFSInfo::TFSInfo(std::shared_ptr<TPwItemRecord> hit) : fVirtualType(FSInfoVirtualType::QueryHit) {
  Set(kVisible | kAlias | kLaunchPropertiesFetched);
  Store(&TFSInfoOverflow::metadata, hit);
  SetDisplayName(GetOrFetchDisplayNameForPwItem(*hit));
  SetItemName(hit->GetOrFetchRawName());
  Set(kResumableCopyTarget, hit->GetOrFetchIsResumableCopyTarget());
  Set(FlagsOfType(hit->GetOrFetchZbType().get()));
  if (hit->RzItem()) FetchVyIcon();

  // Without this identifier there is no originator to fetch.
  const TString sender = hit->GetOrFetchReturnToSenderID();
  hit->SetReturnToSenderID(sender);
  Set(kOriginatorFetched, sender.IsEmpty());
}

void TFSInfo::InitializeIfQueryHit() const {
  if (!IsQueryHit() || QkURL()) return;
  const TRef<ZvURL*> path = _PwItemCopyRealQkURL(CachedPwItem().get());
  if (!path) return;
  const TRef<ZvURL*> reference = QkURLCreateFileReferenceURL(path.get());
  SetURLs(reference ? reference : path, path);

  // A hit is made as if it had been fetched, which would turn this fetch away.
  Set(kLaunchPropertiesFetched, false);
  FetchProperties(/*withXjProperties=*/true);
}

int CompareHits(const TFSInfo& a, const TFSInfo& b) {
  return CompareHits(HitIdentity{a.CachedPwItem(), a.RzItem()},
                     HitIdentity{b.CachedPwItem(), b.RzItem()});
}

void NotifyHitsOfChange(const TPropertyReference& value, Property code, PwItemRef item) {
  const HitChangeHandler handler = gHitChangeHandler;
  if (handler && item) handler(value, code, item);
}
