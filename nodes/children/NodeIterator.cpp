/*
 * Takes a snapshot of a folder's children and walks through it. NewNodeIterator first lists the
 * folder on the spot, or with a request only asks for the listing, and then makes the iterator
 * from what is known. The constructor copies the children, filters them, sorts them where the
 * folder has a stored order, and may open their stores. Later changes to the folder do not alter
 * the snapshot; First and Next merely skip children that were removed in the meantime.
 */
#include "nodes/children/NodeIterator.h"

#include <algorithm>

#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/properties/RunningQuery.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/threads/RunLoop.h"

namespace {

using Kind = FSInfoVirtualType;

// A search that was refined shows what it had found before, until its own hits arrive.
TNodePtrs ChildrenOrEarlierHits(const TNode& folder) {
  TNodePtrs children = folder.CopyChildren();
  if (!children.empty() || folder.VirtualType() != Kind::QueryHits) return children;
  const auto query = RunningQueryOf(folder);
  return query ? query->CopyFilteredResults() : children;
}

// A node without a volume does not count as unlisted.
bool IsUnlistedVolume(const TNode& node) {
  const TNode::Volume volume = node.GetVolumeInfo();
  return volume && volume->Traits().fDontBrowse;
}

// Sorts by index, then name: (1, "a"), (0, "c"), (0, "b") become "b", "c", "a". The keys are read
// once beforehand, so that a record which changes meanwhile cannot make the comparisons contradict
// each other.
void SortByStoredOrder(TNodePtrs& children) {
  struct Key {
    int32_t index;
    TString name;
    TNodePtr node;
  };
  std::vector<Key> keys;
  keys.reserve(children.size());
  for (TNodePtr& child : children) {
    // Holding the record takes index and name from the same one, even if the node gets another in
    // between.
    const TFSInfo::Ptr record = child->GetFSInfo();
    keys.push_back({record->GetIndex(), record->Name(), std::move(child)});
  }
  std::ranges::sort(keys, [](const Key& a, const Key& b) {
    if (a.index != b.index) return a.index < b.index;
    if (const int order = a.name.StringCompare(b.name)) return order < 0;
    // The last tie-break gives equal entries a definite order, as std::ranges::sort is not stable.
    return a.node < b.node;
  });
  // The children were moved into the keys, but the vector kept its length, so the nodes go back
  // into the same slots.
  std::ranges::transform(keys, children.begin(), [](Key& key) { return std::move(key.node); });
}

}  // namespace

// Without a folder the iterator stays empty and counts as not populated.
TNodeIterator::TNodeIterator(TNodePtr folder, const Options& options) : fFolder(std::move(folder)) {
  if (!fFolder) return;
  // Asked first: a listing that ends in between must not make a part of the children pass for all.
  fIsPopulated = fFolder->IsPopulated();
  fChildren = ChildrenOrEarlierHits(*fFolder);

  const TFSInfo::Ptr record = fFolder->GetFSInfo();
  const bool isSuperRoot = record->VirtualType() == Kind::Computer;
  std::erase_if(fChildren, [&](const TNodePtr& child) {
    if (options.visibleOnly && (!child->IsVisible() || (isSuperRoot && IsUnlistedVolume(*child))))
      return true;
    return !options.withCloudDriveEntry && child->GetFSInfo()->IsOstrelSidebarEntry();
  });
  if (record->IsIndexSorted()) SortByStoredOrder(fChildren);

  if (!options.opensStores || fIsPopulated || IsMainThread()) return;
  if (record->IsVirtual() && !isSuperRoot) return;
  for (const TNodePtr& child : fChildren)
    child->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
}

TNodePtr TNodeIterator::First() {
  fPosition = 0;
  return Next();
}

// The position advances before the check, so a removed child is passed once. At the end it stays
// there, and further calls go on answering empty.
TNodePtr TNodeIterator::Next() {
  while (fPosition < fChildren.size()) {
    const TNodePtr& child = fChildren[fPosition++];
    if (!child->IsRemoved()) return child;
  }
  return {};
}

// Unlike Next, this also answers removed children, so that indexes stay fixed and agree with
// Count.
TNodePtr TNodeIterator::AtIndex(size_t index) const {
  return index < fChildren.size() ? fChildren[index] : TNodePtr();
}

// Null for a node that is no container, so callers have to check. Query nodes and lock files are
// not listed here; their iterator shows what is there already.
std::unique_ptr<TNodeIterator> TNode::NewNodeIterator(OpaqueNodeRequest* request,
                                                      NodeRequestOptions options) {
  if (!IsContainer()) return nullptr;
  const Kind kind = VirtualType();
  if (kind != Kind::QueryAlias && kind != Kind::QueryHits && !LowLevelIsLockFile()) {
    if (!request) {
      PopulateIfNeeded(/*prefetch=*/HasAny(options, kSyncPopulate));
    } else if (!IsPopulated()) {
      RequestSynchronize(options | kSyncPopulate);
    }
  }
  // The cloud drive's entry can drop out of Places only, as other kinds get true whatever the
  // options say.
  const TNodeIterator::Options wanted = {
      .visibleOnly = HasAny(options, kIterateVisibleOnly),
      .withCloudDriveEntry = kind != Kind::Places || HasAny(options, kIterateCloudDriveEntry),
      .opensStores = !request,
  };
  return std::make_unique<TNodeIterator>(this, wanted);
}

// Without an observer the status is still kStatusOK, with a null error. With kStatusNoValue,
// `error` is left as it was.
int32_t TNode::CopyEnumeratorError(TRef<QkErrorRef>& error) const {
  const TChildrenList* const children = GetChildrenList();
  if (!children || IsVirtual()) return kStatusNoValue;
  const std::shared_ptr<ICollectionObserver> observer = children->GetCollectionStatusObserver();
  error = observer ? observer->ybError() : nullptr;
  return kStatusOK;
}
