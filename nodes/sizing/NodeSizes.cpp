// The sizes that a node has: a folder's totals, their copy in the folder store, and the space of a
// volume.
#include <mutex>

#include "foundation/StoreNames.h"
#include "foundation/Time.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/sizing/PackageSize.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/StorePlaces.h"
#include "platform/threads/RunLoop.h"

namespace {

// A size in the store holds while the date beside it is the item's modification date.
struct CachedSize {
  Property size;
  Property date;
  Property obsolete;  // how the size was stored before it had a date
};
constexpr CachedSize kCachedPhysical = {prCachedPhysicalSize, prCachedPhysicalTimeStamp,
                                        prObsoleteCachedPhysicalSize};
constexpr CachedSize kCachedLogical = {prCachedLogicalSize, prCachedLogicalTimeStamp,
                                       prObsoleteCachedLogicalSize};

// A store keeps dates to 1/65536 of a second, the disk to a nanosecond.
bool AreSameInStore(QkAbsoluteTime a, QkAbsoluteTime b) {
  UTCDateTime storedA;
  UTCDateTime storedB;
  return WzConvertQkAbsoluteTimeToUTCDateTime(a, storedA) == kStatusOK &&
         WzConvertQkAbsoluteTimeToUTCDateTime(b, storedB) == kStatusOK && storedA == storedB;
}

// `get` reads a property of the folder's record, and gives a status.
int64_t ReadCachedSize(const CachedSize& codes, QkAbsoluteTime modified, const auto& get) {
  QkAbsoluteTime date = 0;
  int64_t size = 0;
  TPropertyReference dateReference(&date);
  TPropertyReference sizeReference(&size);
  const bool holds = get(codes.date, dateReference) == kStatusOK &&
                     AreSameInStore(date, modified) && get(codes.size, sizeReference) == kStatusOK;
  return holds ? size : kSizeUnavailable;
}

bool HasFile(const TBrindaPlusPropertyStore& store) {
  const TQkURLInfo::Ptr folder = store.ParentRef();
  TQkURLInfo::Ptr file;
  return !store.IsEmpty() && folder && folder->ItemExists(kStoreFileName, file);
}

void WriteCachedSizes(const TNode& node, const TFolderSizeRecord& sizes,
                      const PropertySet& changed) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  if (!changed.contains(prPhysicalSize) && !changed.contains(prLogicalSize)) return;
  if (record->IsVirtual() || !node.IsSynchingAppropriate()) return;
  TString key;
  const bool mayOpen = sizes.fVisibleItemCount != 0 && !IsMainThread();
  const TNode::Store store =
      node.GetExtendedPropertyStoreAndKeyForProperty(mayOpen, prLogicalSize, key);
  if (!store) return;

  // The size of a plain folder makes no store file. Else asking for a size would leave such files
  // all over the tree, and so change the answer.
  const bool dontMarkDirty = !record->IsPackage() && !HasFile(*store);
  const auto write = [&](const CachedSize& codes, int64_t size) {
    store->RemoveProperty(key, codes.obsolete);
    if (size == kSizeUnavailable) {
      store->RemoveProperty(key, codes.date);
      store->RemoveProperty(key, codes.size);
      return;
    }
    QkAbsoluteTime date = record->GetModificationDate();
    store->SetProperty(key, codes.date, TPropertyReference(&date), dontMarkDirty);
    store->SetProperty(key, codes.size, TPropertyReference(&size), dontMarkDirty);
  };
  if (changed.contains(prPhysicalSize)) write(kCachedPhysical, sizes.fPhysicalSize);
  if (changed.contains(prLogicalSize)) write(kCachedLogical, sizes.fLogicalSize);
  if (!dontMarkDirty) RequestFlush(node);
}

PropertySet Differences(const std::optional<TFolderSizeRecord>& old, const TFolderSizeRecord& now) {
  PropertySet changed;
  if (!old || old->fLogicalSize != now.fLogicalSize) changed.insert(prLogicalSize);
  if (!old || old->fPhysicalSize != now.fPhysicalSize) changed.insert(prPhysicalSize);
  if (!old || old->fItemCount != now.fItemCount) changed.insert(prDeepItemCount);
  if (!old || old->fVisibleItemCount != now.fVisibleItemCount)
    changed.insert(prDeepVisibleItemCount);
  return changed;
}

struct Space {
  explicit Space(const TFSVolumeInfo& volume)
      : reclaimable(volume.GetReclaimableSpace()),
        available(volume.GetFreeSpace() + reclaimable),
        capacity(volume.GetCapacity()),
        used(volume.VolumeSize()) {}

  int64_t reclaimable;
  int64_t available;
  int64_t capacity;
  int64_t used;
};

}  // namespace

int64_t TNode::SizingGeneration() const {
  const TFolderState* const state = GetChildrenList();
  return state ? state->fSizingGeneration.load() : 0;
}

bool TNode::SetSizeProperties(const TFolderSizeRecord& found, int64_t generation,
                              bool containsDatalessFolders) {
  TFolderState* const state = GetChildrenList();
  if (!state) return false;
  TFolderSizeRecord sizes = found;
  // Only the provider knows how much the folders hold whose contents are elsewhere.
  if (containsDatalessFolders && GetYBProvider()) sizes.fLogicalSize = kSizeUnavailable;

  std::optional<TFolderSizeRecord> old;
  {
    // Under the info lock, so that a record that takes this one's place inherits the sizes.
    const std::lock_guard guard(InfoLock());
    if (generation >= 0 && generation < state->fSizingGeneration) return false;
    ++state->fSizingGeneration;
    old = fFSInfo->Stored(&TFSInfoOverflow::folderSize);
    fFSInfo->SetFolderSizeRecord(sizes);
    fFSInfo->Set(RecordFlag::kSizesKnown | RecordFlag::kSizesWanted);
  }
  const PropertySet changed = Differences(old, sizes);
  WriteCachedSizes(*this, sizes, changed);
  SendNotifications(changed);
  return true;
}

void TNode::SetSizesAreValid(bool valid) {
  if (TFolderState* const state = GetChildrenList(); state && !valid) ++state->fSizeChanges;
  const std::lock_guard guard(InfoLock());
  fFSInfo->Set(RecordFlag::kSizesKnown, valid);
}

std::pair<int64_t, int64_t> TNode::GetCachedPackageSize() const {
  const auto read = [&](const CachedSize& codes) {
    return ReadCachedSize(codes, GetFSInfo()->GetModificationDate(),
                          [&](Property code, TPropertyReference& value) {
                            return GetExtendedProperty(code, value, /*load=*/true);
                          });
  };
  return {read(kCachedLogical), read(kCachedPhysical)};
}

int64_t StoredPackageSize(QkURLRef url) {
  const auto package = std::make_shared<TQkURLInfo>();
  const TRef<QkURLRef> fresh = TQkURLInfo::CopyPathURLIfPossible(url);
  if (package->Initialize(fresh.get(), /*fetch=*/true, /*full=*/false) != kStatusOK ||
      !package->IsPackage())
    return kSizeUnavailable;

  // As StorePlaces.h has it, for the folders that can be packages.
  const bool keepsOwnRecords = package->IsVolume() || IsBurnFolderName(package->Name());
  TQkURLInfo::Ptr folder = package;
  if (!keepsOwnRecords && package->GetParent(folder) != kStatusOK) return kSizeUnavailable;
  const TString key = keepsOwnRecords ? TNode::GetParentKeyName() : package->Name();
  const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(folder);
  return ReadCachedSize(kCachedPhysical, package->GetModificationDate(),
                        [&](Property code, TPropertyReference& value) {
                          return store->GetProperty(key, code, value, /*load=*/true);
                        });
}

void TNode::RecalculateFreeSpaceAndCapacity(bool force) {
  const Volume volume = GetVolumeInfo();
  if (!volume) return;
  const Space before(*volume);
  volume->RecalculateFreeSpaceAndCapacity(force);
  const Space now(*volume);

  const TNodePtr root = GetVolume(/*byNumber=*/false);
  if (!root) return;
  std::vector<Property> changed;
  if (now.available != before.available) changed.push_back(prFreeSpace);
  if (now.reclaimable != before.reclaimable) changed.push_back(prReclaimableSpace);
  if (now.capacity != before.capacity) changed.push_back(prCapacity);
  if (now.used != before.used) changed.push_back(prLogicalSize);
  root->SendNotifications(changed);
  if (TFolderState* const state = root->GetChildrenList())
    state->SetLastResizeTime(TTime::MicrosecondsSinceStartup());
}
