// TChildrenList, the children of one container: a part that is in the order of their records, then
// those that came since. It is sorted when a search needs that.
//
// Any thread may call, and every member locks the list by itself. The lock is recursive: hold a
// TNode::StPopulating to make several calls one step. Under it only compare, add and remove: no
// disk, no event, no look-up of a node, no other list. Whoever takes children out gets them, so
// that they can be released after the lock.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "nodes/Node.h"
#include "nodes/children/FolderState.h"

class TChildrenList : public TFolderState {
 public:
  explicit TChildrenList(TNode& owner);
  ~TChildrenList();

  // A move takes the locks of two lists with std::scoped_lock.
  std::recursive_mutex& Mutex() const { return fMutex; }

  // -- Reading

  size_t ChildrenCount() const { return fChildrenCount; }  // of now; takes no lock
  // The same as it was last announced: MergeChildren and Clear leave it alone.
  size_t PublishedCount() const { return fPublishedCount; }
  // Counts the changes of membership, but for those two. Takes no lock.
  uint32_t GenerationCount() const { return fGenerationCount; }

  TNodePtrs CopyChildren() const;  // as they stand
  TNodePtrs CopySortedChildren();

  // -- Order

  // Two children are not sorted for several look-ups.
  void SortListIfNeeded(size_t expectedLookups = 0);
  void InvalidateSortOrder();
  // Runs `change`, which gives the child another name, and moves the child to its new place, in one
  // step. TNode::SetFSInfo does this by itself. To rename thousands, invalidate the order first.
  void ChangeChild(TNode& child, const std::function<void()>& change);

  // -- Searching (ChildrenLookups.cpp). None finds a child that was removed from the graph.

  TNodePtr Find(const TFSInfo& record);  // of the very same item
  TNodePtr Find(const TString& name);
  TNodePtr FindDisplayName(const TString& name) const;

  // These may ask the disk, so the list must not be locked.
  TNodePtr FindShare(const TString& collaborationIdentifier) const;
  TNodePtr FindByFileIdentifier(uint64_t identifier) const;
  TNodePtr FindNodeMatchingYBItem(const YBItem& item);
  // The child that stands for the record's item, perhaps under a name that is gone from the disk;
  // or its placeholder, or the item that the record is the placeholder of.
  TNodePtr FindRenamedChild(const TFSInfo& record);

  // -- Hits of a search (QueryHits.cpp)

  TNodePtr Find(PwItemRef item);
  TNodePtr Find(RzSearchableItem* item);
  TNodePtrs QueryHitsForItems(std::span<const TRef<PwItemRef>> items);
  // Those of the metadata items, and the bundle's entries with one of the identifiers.
  TNodePtrs RemoveQueryHits(std::span<const TRef<PwItemRef>> items, const TString& bundleIdentifier,
                            const std::vector<TString>& uniqueIdentifiers);
  // The hits become the children, but a child of the same metadata item stays in a hit's place.
  // Gives those that left.
  TNodePtrs MergeChildren(const TNodePtrs& hits);

  // -- Adding and removing. A child that leaves loses its parent, if that is this list's owner.

  struct Change {
    TNodePtrs added;
    // Candidates that were not taken: a child stands for the same item, or they or the folder were
    // removed from the graph. They have no parent any more; TNode::DiscardCandidates ends them.
    TNodePtrs refused;
    TNodePtrs existing;  // the children that stand for the same items as candidates
    TNodePtrs removed;   // in the order that they had
  };

  // Candidates are not compared with each other, and hits of a search with nothing. The children of
  // the super root keep the parent that they have.
  Change AddNewChildren(const TNodePtrs& candidates, bool setParent);
  // Gives the child that stands for the candidate's item. In a removed folder that is none.
  TNodePtr AddNewChild(const TNodePtr& candidate, bool& isNew);

  TNodePtrs RemoveChildren(const TNodePtrs& children);  // gives those that were here
  bool RemoveChild(const TNodePtr& child);

  // What a listing found, in one step and one pass. `listedAt` is the generation before the listing
  // began: a child that has joined since is not removed. Real children that are removed are marked
  // so, and TNode::FinishRemoval does the rest. The candidates have the owner as parent already.
  Change Apply(const TNodePtrs& vanished, const TNodePtrs& candidates, uint32_t listedAt);

  // Both give the former children. The caller sets the parent of the new ones.
  TNodePtrs ReplaceChildrenWith(TNodePtrs children, bool sorted);
  TNodePtrs Clear();

  // -- The children's records

  // Their sizes are then fetched again, unless somebody observes them deeply.
  void ClearSizesFetchedForUnobservedNodes() const;

 private:
  struct SearchAids;
  using Position = TNodePtrs::iterator;

  TNodePtrs ChildrenNotedUnder(uint64_t key);  // in SearchAids::names

  // The lock is held for all of these.
  Position LowerBounds(const TFSInfo& record);
  void Add(const TNodePtrs& candidates, bool setParent, Change& change);
  TNodePtrs TakeOutIf(const std::function<bool(const TNodePtr&)>& leaves);
  void Detach(const TNodePtr& child);
  void NoteChange();
  SearchAids& Aids();
  void NoteForRenames(const TNode& child);

  mutable std::recursive_mutex fMutex;

  // Guarded by fMutex. The counts change under it, and may be read without.
  TNodePtrs fChildren;
  size_t fSortedCount = 0;            // the children at the front that are in order
  std::unique_ptr<SearchAids> fAids;  // made by the first search that needs them
  std::atomic<uint32_t> fChildrenCount = 0;
  std::atomic<uint32_t> fPublishedCount = 0;
  std::atomic<uint32_t> fGenerationCount = 0;
};

// Holds the lock of a node's children list. Does nothing for no node, or one without a list.
class TNode::StPopulating {
 public:
  explicit StPopulating(TNodePtr node);

  TChildrenList* List() const { return fList; }  // null when nothing is locked

 private:
  const TNodePtr fNode;
  TChildrenList* const fList;
  std::unique_lock<std::recursive_mutex> fGuard;
};

// Holds the lock of the list of a node's parent. The node keeps that parent meanwhile.
class StParentLocked {
 public:
  explicit StParentLocked(const TNode& child);

  const TNodePtr& Parent() const { return fParent; }
  TChildrenList* List() const { return fList; }  // null when nothing is locked

 private:
  TNodePtr fParent;
  TChildrenList* fList = nullptr;
  std::unique_lock<std::recursive_mutex> fGuard;
};
