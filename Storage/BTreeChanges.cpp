// How records come into a B-tree and leave it.

#include "Storage/BTree.h"
#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

// The entry is kept in the step because rebalancing the child needs the record that separates it
// from its neighbour.
BTree::Step BTree::StepDown(const Step& from, Node* entry) {
  const uint32_t child = entry ? entry->entry.child : from.page.RightChild();
  return {GetPage(child, from.level + 1), &from.page, entry, from.level + 1};
}

bool BTree::Put(IAOrderedStorableRef record) {
  const uint32_t size = record->StoreSize();
  // The 4 bytes are the child id that an entry has in an internal page, where a record may end up
  // later. With pages of 4096 bytes, 2040 passes and 2041 does not. The sum is made in 64 bits so
  // that a huge size cannot wrap around. A refused record leaves the tree as it was.
  IAAssert(uint64_t{size} + 4 <= fLargestEntry, "Ordered Storable Set Entry Too Big", "QSBE"_4cc);
  ++fStamp;
  return PutInternal({*fRoot, nullptr, nullptr, 0}, record, size);
}

bool BTree::PutInternal(const Step& step, IAOrderedStorableRef& record, uint32_t size) {
  Page& page = step.page;
  Page::Finger finger;
  Node* const node = page.Find(*record, finger);
  bool replaced = false;
  if (node && node->entry.record->Equal(*record)) {
    page.Replace(*node, std::move(record), size);
    replaced = true;
  } else if (page.IsLeaf()) {
    page.Insert({0, size, std::move(record)}, finger);
    ++fRecordCount;
  } else {
    replaced = PutInternal(StepDown(step, node), record, size);
  }
  // Runs on the way back up, also after a replacement, as the new record may differ in size. A
  // split below puts one more entry into this page, so this page has to be checked after its
  // child.
  Rebalance(step);
  return replaced;
}

bool BTree::Remove(const IAOrderedStorable& key) {
  ++fStamp;
  return RemoveInternal({*fRoot, nullptr, nullptr, 0}, key);
}

bool BTree::RemoveInternal(const Step& step, const IAOrderedStorable& key) {
  Page& page = step.page;
  Page::Finger finger;
  Node* const node = page.Find(key, finger);
  if (node && node->entry.record->Equal(key)) {
    if (page.IsLeaf()) {
      page.Remove(node, finger);
    } else {
      // The record separates two children and cannot just be taken out. The greatest record below
      // its left child takes its place, so what really shrinks is a leaf.
      ReplaceWithPrevious(page, *node, StepDown(step, node));
    }
    --fRecordCount;
  } else if (page.IsLeaf() || !RemoveInternal(StepDown(step, node), key)) {
    return false;
  }
  Rebalance(step);
  return true;
}

void BTree::ReplaceWithPrevious(Page& target, Node& targetEntry, const Step& step) {
  Page& page = step.page;
  if (page.IsLeaf()) {
    Node* const last = page.Last();
    IAAssert(last != nullptr, "entry at finger is null", "QLLT"_4cc);
    Page::Finger finger;
    page.Find(*last->entry.record, finger);
    PageEntry entry = page.Remove(last, finger);
    // Must come before any Rebalance: balancing the child of the target could move the target
    // entry into another page.
    target.Replace(targetEntry, std::move(entry.record), entry.recordSize);
  } else {
    ReplaceWithPrevious(target, targetEntry, StepDown(step, nullptr));
  }
  Rebalance(step);
}
