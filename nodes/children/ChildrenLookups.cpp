// Finding a child by its name, by its file, or as the one that was renamed.
#include <algorithm>

#include "foundation/PathName.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/RecordOrder.h"
#include "nodes/children/SearchAids.h"
#include "platform/files/FileStatus.h"
#include "platform/sources/ProviderItem.h"

namespace {

// Gives the first match in the order of the list, or null. It takes no lock: the caller holds
// fMutex or passes a copy.
template <class Test>
TNodePtr FirstOf(const TNodePtrs& children, const Test& test) {
  const auto found = std::ranges::find_if(
      children, [&](const TNodePtr& child) { return test(*child) && !child->IsRemoved(); });
  return found == children.end() ? TNodePtr() : *found;
}

// A second hard link is the same file too, but leaves the first name where it was.
bool WasRenamed(const TNode& folder, const TString& from, const TString& to) {
  // Where letter case is ignored, the old spelling still finds the item after "a" became "A". The
  // check on the disk would then deny the rename, so a change of case alone is accepted before it.
  const TNode::Volume volume = folder.GetVolumeInfo();
  if (volume && !volume->CaseSensitive() &&
      QkStringCompare(from.Held(), to.Held(), kQkCompareCaseInsensitive) == 0)
    return true;
  // Only a name that is surely gone counts. Another error, such as a denied access, means not
  // renamed.
  const auto [path, status] = folder.GetPath();
  FileStatus item;
  return status == kStatusOK && Files::Status(AppendPath(path, from).Str(), item) == kENOENT;
}

}  // namespace

// ChildrenNotedUnder calls this with fMutex already held, so the mutex must let the same thread in
// again.
TNodePtr TChildrenList::Find(const TString& name) {
  const std::lock_guard guard(fMutex);
  // Virtual children are not in the order of their names.
  if (fOwner.IsVirtual())
    return FirstOf(fChildren, [&](const TNode& child) { return child.Equal(name); });

  // The binary search below is valid only on a list in the order of StringCompare.
  SortListIfNeeded();
  auto child = std::ranges::partition_point(
      fChildren, [&](const TNodePtr& other) { return other->Name().StringCompare(name) < 0; });
  // Namesakes stand side by side, and a removed one may come first. With a removed "a" before a
  // live "a", the second is the answer.
  for (; child != fChildren.end() && (*child)->Name() == name; ++child) {
    if (!(*child)->IsRemoved()) return *child;
  }
  return {};
}

// Goes through the whole list, since it is sorted by name and not by display name.
TNodePtr TChildrenList::FindDisplayName(const TString& name) const {
  const std::lock_guard guard(fMutex);
  return FirstOf(fChildren, [&](const TNode& child) { return child.EqualDisplayName(name); });
}

// Works on a copy, so this method does not hold fMutex while metadata may be fetched.
TNodePtr TChildrenList::FindShare(const TString& collaborationIdentifier) const {
  return FirstOf(CopyChildren(), [&](const TNode& child) {
    const TPwItemRecord::Ptr metadata = child.GetFSInfo()->MetadataRecord();
    return metadata && metadata->GetOrFetchKwHighlightID() == collaborationIdentifier;
  });
}

// If several hard links to one file are in the list, the first in list order is returned.
TNodePtr TChildrenList::FindByFileIdentifier(uint64_t identifier) const {
  return FirstOf(CopyChildren(), [&](const TNode& child) {
    return child.GetFSInfo()->GetObjectIdentifier() == identifier;
  });
}

TNodePtr TChildrenList::FindNodeMatchingYBItem(const YBItem& item) {
  const std::optional<uint64_t> identifier = item.fileID();
  if (!identifier) return {};
  // The name is tried first: it is quick, and it picks the right one of several hard links. The
  // identifier must agree, or the whole list is searched for it.
  const TNodePtr named = Find(SlashesToColons(item.filename()));
  if (named && named->GetFSInfo()->GetObjectIdentifier() == *identifier) return named;
  return FindByFileIdentifier(*identifier);
}

// -- Renamed children

TNodePtr TChildrenList::FindRenamedChild(const TFSInfo& record) {
  if (record.IsVirtual() || !record.ItemURL()) return {};
  const TString name = record.Name();
  const uint64_t identifier = record.GetObjectIdentifier();
  const bool isPlaceholder = record.IsSablewickFault();

  // The notes may be out of date, so each candidate is checked again by its present record.
  // Identifiers are unique only within a volume, hence the volume too.
  for (const TNodePtr& child : ChildrenNotedUnder(identifier)) {
    const TFSInfo::Ptr known = child->GetFSInfo();
    if (KnownObjectIdentifier(*known) == identifier && known->GetVRefNum() == record.GetVRefNum() &&
        (known->Name() == name || WasRenamed(fOwner, known->Name(), name)))
      return child;
  }
  // A placeholder looks for the child with the promised name. An ordinary item looks the other
  // way: "away" finds the child ".away.wyrf", noted under the hash of "away".
  if (isPlaceholder) return Find(record.SablewickPromisedName());
  return FirstOf(ChildrenNotedUnder(std::hash<TString>()(name)), [&](const TNode& child) {
    const TFSInfo::Ptr known = child.GetFSInfo();
    return known->IsSablewickFault() && known->SablewickPromisedName() == name;
  });
}

// The notes hold names, not nodes, and Find turns them into children. An old note may lead to
// another child or to none, and one child may come twice, so callers must check what they get.
TNodePtrs TChildrenList::ChildrenNotedUnder(uint64_t key) {
  const std::lock_guard guard(fMutex);
  auto& names = Aids().names;
  if (!names) {
    names.emplace(fChildren.size());
    // At most two entries are made for a child, so the limit in NoteForRenames cannot drop the map
    // during this loop.
    for (const TNodePtr& child : fChildren) NoteForRenames(*child);
  }
  TNodePtrs children;
  for (auto [entry, end] = names->equal_range(key); entry != end; ++entry) {
    if (TNodePtr child = Find(entry->second)) children.push_back(std::move(child));
  }
  return children;
}

void TChildrenList::NoteForRenames(const TNode& child) {
  // Nothing is noted before the first search has built the map.
  if (!fAids || !fAids->names) return;
  // A child has two entries at most. With more than that, many are out of date.
  if (fAids->names->size() > 2 * fChildren.size()) return fAids->names.reset();

  const TFSInfo::Ptr record = child.GetFSInfo();
  // An unknown identifier is 0 and is not noted, so nothing is fetched for the sake of a note.
  if (const uint64_t identifier = KnownObjectIdentifier(*record))
    fAids->names->emplace(identifier, record->Name());
  if (record->IsSablewickFault())
    fAids->names->emplace(std::hash<TString>()(record->SablewickPromisedName()), record->Name());
}
