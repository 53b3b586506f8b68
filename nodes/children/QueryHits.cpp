// The children of a search: hits, which are known by their metadata item or their index entry.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "fsinfo/metadata/PwItemRecord.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/SearchAids.h"

namespace {

// The child's record keeps the item alive, and only its address is used.
PwItemRef ItemOf(const TNodePtr& child) {
  return child->GetFSInfo()->CachedPwItem().get();
}

int CompareWith(const TNodePtr& child, const HitIdentity& hit) {
  const TFSInfo::Ptr record = child->GetFSInfo();
  return CompareHits(HitIdentity{record->CachedPwItem(), record->RzItem()}, hit);
}

}  // namespace

TNodePtr TChildrenList::Find(PwItemRef item) {
  if (!item) return {};
  const std::lock_guard guard(fMutex);
  const bool holdsHits = fOwner.VirtualType() == FSInfoVirtualType::QueryHits;
  // The last answer is kept, a miss included, so asking for the same item again costs no search.
  // Only a list of query hits uses this memory.
  if (holdsHits && Aids().lastItem == item) return fAids->lastHit;

  // Halving works only on a list that is sorted throughout; otherwise the children are compared
  // one by one. lower_bound stops at the first address not below the one sought, so equality still
  // has to be tested afterwards.
  const Position found = holdsHits && fSortedCount == fChildren.size()
                             ? std::ranges::lower_bound(fChildren, item, std::less(), ItemOf)
                             : std::ranges::find(fChildren, item, ItemOf);
  const TNodePtr hit = found != fChildren.end() && ItemOf(*found) == item ? *found : TNodePtr();
  if (holdsHits) {
    fAids->lastItem = item;
    fAids->lastHit = hit;
  }
  return hit;
}

TNodePtr TChildrenList::Find(RzSearchableItem* item) {
  const HitIdentity hit = {nullptr, item};
  const std::lock_guard guard(fMutex);
  SortListIfNeeded();
  const Position found = std::ranges::partition_point(
      fChildren, [&](const TNodePtr& child) { return CompareWith(child, hit) < 0; });
  return found != fChildren.end() && CompareWith(*found, hit) == 0 ? *found : TNodePtr();
}

TNodePtrs TChildrenList::QueryHitsForItems(std::span<const TRef<PwItemRef>> items) {
  TNodePtrs hits;
  const std::lock_guard guard(fMutex);
  // Sorting once up front lets each Find below halve a list of query hits. Find locks again, which
  // the recursive mutex allows.
  SortListIfNeeded(items.size());
  for (const TRef<PwItemRef>& item : items) {
    if (TNodePtr hit = Find(item.get())) hits.push_back(std::move(hit));
  }
  return hits;
}

TNodePtrs TChildrenList::RemoveQueryHits(std::span<const TRef<PwItemRef>> items,
                                         const TString& bundleIdentifier,
                                         const std::vector<TString>& uniqueIdentifiers) {
  std::unordered_set<PwItemRef> leavingItems;
  for (const TRef<PwItemRef>& item : items) leavingItems.insert(item.get());
  std::unordered_set<TString> leavingEntries(uniqueIdentifiers.begin(), uniqueIdentifiers.end());
  // An entry without an identifier must not match by its emptiness.
  leavingEntries.erase(TString());

  const std::lock_guard guard(fMutex);
  return TakeOutIf([&](const TNodePtr& child) {
    const TRef<RzSearchableItem*> entry = child->GetFSInfo()->RzItem();
    // An index entry is judged by bundle and identifier together, and any other child by its item
    // alone.
    if (!entry) return leavingItems.contains(ItemOf(child));
    return bundleIdentifier == entry->bundleID() &&
           leavingEntries.contains(entry->uniqueIdentifier());
  });
}

TNodePtrs TChildrenList::MergeChildren(const TNodePtrs& hits) {
  const std::lock_guard guard(fMutex);
  TNodePtrs former = Clear();
  std::unordered_map<PwItemRef, TNodePtr*> known(former.size());
  // The map points into former, which must keep its size until the loop is over.
  for (TNodePtr& child : former) known.emplace(ItemOf(child), &child);
  known.erase(nullptr);  // an index entry has no item, and must not stand in for another entry

  const TNodePtr owner = &fOwner;
  fChildren.reserve(hits.size());
  for (const TNodePtr& hit : hits) {
    // extract lets a former child be used once: if hits name its item twice, the second keeps its
    // own node. The moved-from slot is left empty, which sorts out the reused ones below.
    const auto same = known.extract(ItemOf(hit));
    fChildren.push_back(same ? std::move(*same.mapped()) : hit);
    fChildren.back()->SetParent(owner);
    fChildren.back()->fJoinedAt = fGenerationCount;
  }
  fChildrenCount = static_cast<uint32_t>(fChildren.size());
  // A former child with a parent was itself among the hits and has joined again. Only those that
  // have left are returned.
  std::erase_if(former, [&](const TNodePtr& child) { return !child || child->GetParent(); });
  return former;
}
