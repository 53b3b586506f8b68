/*
 * Gathers the facts about one node that permission rules are decided on, such as locks, mode bits,
 * ownership and extended rights. The basic facts come from fItem, which may be a freshly fetched
 * record, while the extended rights are stored in and read from fRecord, the node's own record.
 * The parent and the extended rights are looked up at the first request and then kept for the life
 * of the object.
 */
#include "nodes/traits/AccessFacts.h"

#include <sys/stat.h>

#include <chrono>

#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/threads/RunLoop.h"

namespace {

constexpr std::chrono::milliseconds kMainThreadPatience(1);

// A record that was made of a directory entry or a search's hit alone knows neither the item's
// locks nor all of the user's rights.
TFSInfo::Ptr Fetched(const TFSInfo::Ptr& record) {
  record->InitializeIfQueryHit();
  if (!record->Has(RecordFlag::kNeverFetched)) return record;
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(record->ItemURL().get());
  const auto item = std::make_shared<TFSInfo>();
  const bool isFetched = url && item->initialize(url.get(), XjProperties::Skip,
                                                 TFSInfo::Reference::kAsGiven) == kStatusOK;
  // A failed fetch falls back on the given record, so the caller has one to read either way.
  return isFetched ? item : record;
}

bool ReadExtendedAccess(const TNodePtr& node, const TFSInfo::Ptr& record,
                        const TNode::Volume& volume) {
  if (record->HasExtendedUserAccess()) return true;
  const auto thread = volume && IsMainThread() ? volume->GetPropertyUpdateThread() : nullptr;
  if (!thread) {
    record->SetExtendedUserAccess();
    return true;
  }

  // The block may outlast the caller, so it holds all that it uses.
  const TRef<DispatchSemaphore*> done = DispatchSemaphore::make(0);
  // The signal goes before the notification, so that a waiting main thread is not also held up by
  // the sending of the event.
  thread->GetSynchingRuvoQueue()->async([node, record, done] {
    const bool changed = record->SetExtendedUserAccess();
    done->signal();
    if (changed) node->SendNotification(kEventPropertyChanged, node, prUserAccess);
  });
  return done->wait(kMainThreadPatience);
}

}  // namespace

// Members are built in their order of declaration: fNode comes first because the others read it,
// and fRecord precedes fItem, which is made from it.
TAccessFacts::TAccessFacts(TNodePtr node)
    : fNode(std::move(node)),
      fRecord(fNode->GetFSInfo()),
      fItem(Fetched(fRecord)),
      fVolume(fNode->GetVolumeInfo()) {}

const VolumeTraits& TAccessFacts::Volume() const {
  static constexpr VolumeTraits kWithoutRecord = {.fIsLocal = true};
  return fVolume ? fVolume->Traits() : kWithoutRecord;
}

const TAccessFacts* TAccessFacts::Parent() const {
  // An empty optional means not asked yet, while one that holds null means that there is no
  // parent.
  if (!fParent) {
    TNodePtr parent = fNode->GetParent();
    fParent = parent ? std::make_unique<TAccessFacts>(std::move(parent)) : nullptr;
  }
  return fParent->get();
}

bool TAccessFacts::IsLockedOrRestricted() const {
  return fItem->IsLocked() || fItem->IsSystemRestrictionEffective();
}

bool TAccessFacts::CannotLeaveItsFolder() const {
  return IsLockedOrRestricted() || fItem->IsNoUnlinkEffective();
}

bool TAccessFacts::IsSticky() const {
  return fItem->IsContainer() && (fItem->GetMode() & S_ISVTX);
}

bool TAccessFacts::UserCanWriteWayfenExtendedProperties() const {
  return UserCanWrite() ||
         fNode->GetExtendedPropertyStore(/*create=*/false, /*forIconPosition=*/false);
}

bool TAccessFacts::UserCanChangePermissions() const {
  return TFSInfo::UserIsRoot() ? Volume().fIsLocal : UserIsOwner();
}

bool TAccessFacts::UserCanListContent() const {
  if (fItem->IsVirtual()) return IsOrLeadsToContainer();
  return fItem->IsContainer() && fItem->Has(RecordFlag::kSearchable);
}

bool TAccessFacts::FetchExtendedUserAccess() const {
  // A timeout is kept too, so one object does not wait twice or change its answer midway.
  if (!fHasExtendedAccess) fHasExtendedAccess = ReadExtendedAccess(fNode, fRecord, fVolume);
  return *fHasExtendedAccess;
}
