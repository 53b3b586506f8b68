// The members of a children list and their order.
#include "nodes/children/ChildrenList.h"

#include <algorithm>
#include <unordered_set>

#include "nodes/children/RecordOrder.h"
#include "nodes/children/SearchAids.h"
#include "platform/metadata/MetadataItem.h"

namespace {

auto IsBefore(const TFSInfo& record) {
  return [&record](const TNodePtr& child) { return IsOrderedBefore(*child->GetFSInfo(), record); };
}

// In a sorted range; its end when the child is not there.
TNodePtrs::iterator Locate(const TNode& child, TNodePtrs::iterator begin, TNodePtrs::iterator end) {
  const TFSInfo::Ptr record = child.GetFSInfo();
  for (auto other = std::partition_point(begin, end, IsBefore(*record)); other != end; ++other) {
    if (*other == &child) return other;
    if (IsOrderedBefore(*record, *(*other)->GetFSInfo())) break;
  }
  return end;
}

}  // namespace

TChildrenList::TChildrenList(TNode& owner) : TFolderState(owner) {}

// The children need no detaching: a weak reference to a dying folder is empty already.
TChildrenList::~TChildrenList() = default;

TNodePtrs TChildrenList::CopyChildren() const {
  const std::lock_guard guard(fMutex);
  return fChildren;
}

TNodePtrs TChildrenList::CopySortedChildren() {
  const std::lock_guard guard(fMutex);
  SortListIfNeeded();
  return fChildren;
}

// -- Order

void TChildrenList::SortListIfNeeded(size_t expectedLookups) {
  const std::lock_guard guard(fMutex);
  if (fSortedCount == fChildren.size() || (fChildren.size() == 2 && expectedLookups >= 2)) return;

  const auto sortedEnd = fChildren.begin() + static_cast<ptrdiff_t>(fSortedCount);
  TNodePtrs tail(std::make_move_iterator(sortedEnd), std::make_move_iterator(fChildren.end()));
  std::vector<TFSInfo::Ptr> records;
  records.reserve(tail.size());
  for (const TNodePtr& child : tail) records.push_back(child->GetFSInfo());
  const std::vector<uint32_t> order = SortedPositions(records);

  // Merged from the back, so that a few new children cost a few searches and one shift.
  Position unmoved = sortedEnd;
  Position filled = fChildren.end();
  for (auto next = order.rbegin(); next != order.rend(); ++next) {
    const Position place = std::partition_point(fChildren.begin(), unmoved, [&](const auto& child) {
      return !IsOrderedBefore(*records[*next], *child->GetFSInfo());
    });
    filled = std::move_backward(place, unmoved, filled);
    *--filled = std::move(tail[*next]);
    unmoved = place;
  }
  fSortedCount = fChildren.size();
}

void TChildrenList::InvalidateSortOrder() {
  const std::lock_guard guard(fMutex);
  fSortedCount = 0;
}

void TChildrenList::ChangeChild(TNode& child, const std::function<void()>& change) {
  const std::lock_guard guard(fMutex);
  const TString name = child.Name();
  const Position sortedEnd = fChildren.begin() + static_cast<ptrdiff_t>(fSortedCount);
  const Position from = Locate(child, fChildren.begin(), sortedEnd);
  change();
  NoteForRenames(child);
  // A listing that is under way may have seen neither name.
  if (child.Name() != name) child.fJoinedAt = ++fGenerationCount;

  if (from == sortedEnd) return;
  const TFSInfo::Ptr record = child.GetFSInfo();
  const auto staysBefore = IsBefore(*record);
  TNodePtr moving = std::move(*from);
  Position to = std::partition_point(fChildren.begin(), from, staysBefore);
  if (to != from) {
    std::move_backward(to, from, from + 1);
  } else {
    to = std::move(from + 1, std::partition_point(from + 1, sortedEnd, staysBefore), from);
  }
  *to = std::move(moving);
}

TChildrenList::Position TChildrenList::LowerBounds(const TFSInfo& record) {
  SortListIfNeeded();
  return std::ranges::partition_point(fChildren, IsBefore(record));
}

TNodePtr TChildrenList::Find(const TFSInfo& record) {
  const std::lock_guard guard(fMutex);
  for (Position child = LowerBounds(record); child != fChildren.end(); ++child) {
    const TFSInfo::Ptr known = (*child)->GetFSInfo();
    if (!known->Has(RecordFlag::kRemoved) && IsSameItem(*known, record)) return *child;
    if (IsOrderedBefore(record, *known)) break;
  }
  return {};
}

// -- Adding

TChildrenList::Change TChildrenList::AddNewChildren(const TNodePtrs& candidates, bool setParent) {
  Change change;
  const std::lock_guard guard(fMutex);
  Add(candidates, setParent, change);
  return change;
}

TNodePtr TChildrenList::AddNewChild(const TNodePtr& candidate, bool& isNew) {
  const Change change = AddNewChildren({candidate}, /*setParent=*/true);
  isNew = !change.added.empty();
  if (isNew) return candidate;
  return change.existing.empty() ? TNodePtr() : change.existing.front();
}

void TChildrenList::Add(const TNodePtrs& candidates, bool setParent, Change& change) {
  const FSInfoVirtualType kind = fOwner.VirtualType();
  const bool holdsHits = kind == FSInfoVirtualType::QueryHits;
  const bool isRemoved = fOwner.IsRemoved();

  change.added.reserve(candidates.size());
  for (const TNodePtr& candidate : candidates) {
    const TFSInfo::Ptr record = candidate->GetFSInfo();
    const TNodePtr existing = holdsHits || fChildren.empty() ? TNodePtr() : Find(*record);
    if (existing) change.existing.push_back(existing);
    if (existing == candidate) continue;
    if (existing || isRemoved || record->Has(RecordFlag::kRemoved)) {
      if (kind != FSInfoVirtualType::Computer) Detach(candidate);
      // Marking a record that the two share would remove the child as well.
      if (!existing || existing->GetFSInfo() != record) change.refused.push_back(candidate);
    } else {
      change.added.push_back(candidate);
    }
  }
  if (change.added.empty()) return;

  fChildren.insert(fChildren.end(), change.added.begin(), change.added.end());
  NoteChange();
  // A volume is also in the list of the folder that it is mounted in, and that one is its parent.
  if (kind == FSInfoVirtualType::Computer) return;
  const TNodePtr owner = &fOwner;
  for (const TNodePtr& child : change.added) {
    child->fJoinedAt = fGenerationCount;
    if (setParent || holdsHits) child->SetParent(owner);
    NoteForRenames(*child);
    if (fAids && fAids->lastItem && fAids->lastItem == child->GetFSInfo()->CachedPwItem())
      fAids->lastHit = child;
  }
}

// -- Removing

bool TChildrenList::RemoveChild(const TNodePtr& child) {
  const std::lock_guard guard(fMutex);
  // From the back, where a folder is emptied from.
  const auto found = std::find(fChildren.rbegin(), fChildren.rend(), child);
  if (found == fChildren.rend()) return false;
  const Position position = std::prev(found.base());
  if (static_cast<size_t>(position - fChildren.begin()) < fSortedCount) --fSortedCount;
  Detach(child);
  fChildren.erase(position);
  NoteChange();
  return true;
}

TNodePtrs TChildrenList::RemoveChildren(const TNodePtrs& children) {
  const std::unordered_set<TNodePtr> leaving(children.begin(), children.end());
  const std::lock_guard guard(fMutex);
  return TakeOutIf([&](const TNodePtr& child) { return leaving.contains(child); });
}

TNodePtrs TChildrenList::TakeOutIf(const std::function<bool(const TNodePtr&)>& leaves) {
  TNodePtrs removed;
  size_t kept = 0;
  const size_t sortedCount = fSortedCount;
  for (size_t i = 0; i < fChildren.size(); ++i) {
    if (!leaves(fChildren[i])) {
      fChildren[kept++] = std::move(fChildren[i]);
      continue;
    }
    if (i < sortedCount) --fSortedCount;
    Detach(fChildren[i]);
    removed.push_back(std::move(fChildren[i]));
  }
  if (removed.empty()) return removed;
  fChildren.resize(kept);
  if (kept < fChildren.capacity() / 4) fChildren.shrink_to_fit();
  NoteChange();
  return removed;
}

void TChildrenList::Detach(const TNodePtr& child) {
  if (child->GetParent() == &fOwner) child->SetParent({});
  if (fAids && fAids->lastHit == child) {
    fAids->lastItem = nullptr;
    fAids->lastHit = {};
  }
}

// -- Both at once

TChildrenList::Change TChildrenList::Apply(const TNodePtrs& vanished, const TNodePtrs& candidates,
                                           uint32_t listedAt) {
  const std::unordered_set<TNodePtr> leaving(vanished.begin(), vanished.end());
  Change change;
  const std::lock_guard guard(fMutex);
  fAids = nullptr;
  if (!leaving.empty()) {
    const uint32_t changesSince = fGenerationCount - listedAt;  // right also when the count wraps
    change.removed = TakeOutIf([&](const TNodePtr& child) {
      return leaving.contains(child) && fGenerationCount - child->fJoinedAt >= changesSince;
    });
  }
  for (const TNodePtr& child : change.removed) {
    if (!child->IsVirtual()) child->MarkRemoved();
  }
  Add(candidates, /*setParent=*/false, change);
  return change;
}

TNodePtrs TChildrenList::ReplaceChildrenWith(TNodePtrs children, bool sorted) {
  const std::lock_guard guard(fMutex);
  if (fOwner.IsRemoved()) return children;
  TNodePtrs former = Clear();
  fChildren = std::move(children);
  fSortedCount = sorted ? fChildren.size() : 0;
  NoteChange();
  for (const TNodePtr& child : fChildren) child->fJoinedAt = fGenerationCount;
  return former;
}

TNodePtrs TChildrenList::Clear() {
  const std::lock_guard guard(fMutex);
  fAids = nullptr;
  for (const TNodePtr& child : fChildren) Detach(child);
  fSortedCount = 0;
  fChildrenCount = 0;
  return std::exchange(fChildren, {});
}

void TChildrenList::NoteChange() {
  fChildrenCount = fPublishedCount = static_cast<uint32_t>(fChildren.size());
  ++fGenerationCount;
}

TChildrenList::SearchAids& TChildrenList::Aids() {
  if (!fAids) fAids = std::make_unique<SearchAids>();
  return *fAids;
}

void TChildrenList::ClearSizesFetchedForUnobservedNodes() const {
  for (const TNodePtr& child : CopyChildren()) {
    if (child->DeepChildRegistrationCount() == 0)
      child->GetFSInfo()->Set(RecordFlag::kSizesWanted, false);
  }
}

// -- Holding the lock

TNode::StPopulating::StPopulating(TNodePtr node)
    : fNode(std::move(node)), fList(fNode ? fNode->GetChildrenList() : nullptr) {
  if (fList) fGuard = std::unique_lock(fList->Mutex());
}

StParentLocked::StParentLocked(const TNode& child) {
  // The child may move while this waits for the lock.
  while ((fParent = child.GetParent())) {
    TChildrenList* const list = fParent->GetChildrenList();
    if (!list) return;
    std::unique_lock guard(list->Mutex());
    if (child.GetParent() != fParent) continue;
    fList = list;
    fGuard = std::move(guard);
    return;
  }
}
