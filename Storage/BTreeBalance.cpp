// How the pages of a B-tree are kept between half full and full.

#include "Storage/BTree.h"
#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

namespace {

// Which of the entries should stand between two pages, given where each entry begins when all
// stand in a row; 0 when no choice leaves two pages that are not too large.
uint32_t BestTwoPagination(const std::vector<uint32_t>& offsets, uint32_t pageSize,
                           uint32_t largestEntry) {
  const uint32_t count = static_cast<uint32_t>(offsets.size()) - 1;
  uint32_t balanced = 0;
  uint32_t smallestDifference = pageSize;
  uint32_t good = 0;
  uint32_t shortestSeparator = largestEntry;
  for (uint32_t i = 1; i + 1 < count; ++i) {
    const uint32_t left = offsets[i] + 8;
    const uint32_t right = offsets[count] - offsets[i + 1] + 8;
    if (left > pageSize || right > pageSize) continue;
    const uint32_t difference = left > right ? left - right : right - left;
    if (difference <= smallestDifference) {
      smallestDifference = difference;
      balanced = i;
    }
    const uint32_t separator = offsets[i + 1] - offsets[i];
    if (left >= pageSize / 2 && right >= pageSize / 2 && separator <= shortestSeparator) {
      shortestSeparator = separator;
      good = i;
    }
  }
  return good ? good : balanced;
}

// The separator as an entry of the pages that it stood between.
PageEntry MovedDown(const Page& left, const Page::Node& separator) {
  return {left.RightChild(), separator.entry.recordSize, separator.entry.record};
}

// Makes this entry, which left its page, the one between the two pages.
void MoveUp(Page& left, Page::Node& separator, Page& parent, PageEntry entry) {
  left.SetRightChild(entry.child);
  parent.Replace(separator, std::move(entry.record), entry.recordSize);
}

// Moves the last entries of the left page into the right one, the first of them through the parent.
void ShiftContentsRight(Page& left, Page::Node& separator, Page& right, Page& parent,
                        Page::Node* first) {
  Page::Finger leftFinger;
  left.Find(*first->entry.record, leftFinger);
  Page::Finger rightFinger;
  right.FingerStart(rightFinger);

  Page::Node* next = first->Next();
  PageEntry newSeparator = left.Remove(first, leftFinger);
  while (Page::Node* const node = next) {
    next = node->Next();
    right.Insert(left.Remove(node, leftFinger), rightFinger);
  }
  right.Insert(MovedDown(left, separator), rightFinger);
  MoveUp(left, separator, parent, std::move(newSeparator));
}

// Moves the first entries of the right page into the left one, the last of them through the parent.
void ShiftContentsLeft(Page& left, Page::Node& separator, Page& right, Page& parent,
                       uint32_t count) {
  Page::Finger leftEnd;
  left.FingerEnd(leftEnd);
  Page::Finger rightStart;
  right.FingerStart(rightStart);

  left.Insert(MovedDown(left, separator), leftEnd);
  while (--count > 0) left.Insert(right.Remove(right.First(), rightStart), leftEnd);
  MoveUp(left, separator, parent, right.Remove(right.First(), rightStart));
}

}  // namespace

void BTree::Rebalance(const Step& step) {
  const uint32_t size = step.page.StoredSize();
  if (size >= fPageSize / 2 && size <= fPageSize) return;
  if (step.parent) {
    RebalanceNonRoot(step);
  } else if (size > fPageSize) {
    GrowTree();
  } else if (step.page.Count() == 0 && !step.page.IsLeaf()) {
    ShrinkTree();
  }
}

void BTree::RebalanceNonRoot(const Step& step) {
  Page& page = step.page;
  Page& parent = *step.parent;
  Node* const entry = step.parentEntry;
  PageCache& cache = *fCaches[step.level - 1];

  IAAssert(entry || parent.RightChild() == page.Id(), "page not the right child", "QLLT"_4cc);
  if (Node* const before = entry ? parent.Previous(*entry) : parent.Last()) {
    Page& left = GetPage(before->entry.child, step.level);
    if (RebalanceTwo(left, *before, page, parent, cache)) return;
  }
  if (entry) {
    const Node* const after = entry->Next();
    Page& right = GetPage(after ? after->entry.child : parent.RightChild(), step.level);
    if (RebalanceTwo(page, *entry, right, parent, cache)) return;
  }
  SplitOne(page, parent, cache);
}

bool BTree::RebalanceTwo(Page& left, Node& separator, Page& right, Page& parent, PageCache& cache) {
  // Siblings are of one kind, and the separator takes as much in either.
  fOffsets.assign(1, 0);
  const auto add = [&](const Node& node) {
    fOffsets.push_back(fOffsets.back() + left.StoredSize(node.entry));
  };
  for (const Node* node = left.First(); node; node = node->Next()) add(*node);
  add(separator);
  for (const Node* node = right.First(); node; node = node->Next()) add(*node);

  if (fOffsets.back() + 8 <= fPageSize) {
    MergeTwo(left, separator, right, parent, cache);
    return true;
  }
  const uint32_t split = BestTwoPagination(fOffsets, fPageSize, fLargestEntry);
  if (split == 0) return false;
  if (split > left.Count()) {
    ShiftContentsLeft(left, separator, right, parent, split - left.Count());
  } else if (split < left.Count()) {
    Node* first = left.First();
    for (uint32_t i = 0; i < split; ++i) first = first->Next();
    ShiftContentsRight(left, separator, right, parent, first);
  }
  return true;
}

// Everything goes into the right page. The left one may be empty: it may just have lost its only
// entry.
void BTree::MergeTwo(Page& left, Node& separator, Page& right, Page& parent, PageCache& cache) {
  Page::Finger start;
  left.FingerStart(start);
  Page::Finger end;
  right.FingerStart(end);
  while (Node* const node = left.First()) right.Insert(left.Remove(node, start), end);

  Page::Finger finger;
  parent.Find(*separator.entry.record, finger);
  PageEntry entry = parent.Remove(&separator, finger);
  entry.child = left.RightChild();
  right.Insert(std::move(entry), end);

  --fPageCount;
  fStorage->Deallocate(left.Id());
  cache.Remove(left.Id());
}

void BTree::SplitOne(Page& page, Page& parent, PageCache& cache) {
  Page& left = cache.Put(NewPage(page.GetKind()), fStamp, PageLock::None);
  Page::Finger finger;
  page.FingerStart(finger);
  PageEntry entry = page.Remove(page.First(), finger);
  left.SetRightChild(entry.child);
  entry.child = left.Id();
  parent.Find(*entry.record, finger);
  Node& separator = *parent.Insert(std::move(entry), finger);
  RebalanceTwo(left, separator, page, parent, cache);
}

void BTree::GrowTree() {
  IAAssert(fCaches.size() < kGreatestDepth, "btree too deep", "QLLT"_4cc);
  fCaches.insert(fCaches.begin(), NewCache());
  std::unique_ptr<Page> root = NewPage(Page::Kind::Internal);
  root->SetRightChild(fRoot->Id());
  Page& oldRoot = fCaches[0]->Put(std::move(fRoot), fStamp, PageLock::None);
  fRoot = std::move(root);
  SplitOne(oldRoot, *fRoot, *fCaches[0]);
}

void BTree::ShrinkTree() {
  --fPageCount;
  fStorage->Deallocate(fRoot->Id());
  fRoot = fCaches[0]->Remove(fRoot->RightChild());
  fCaches.erase(fCaches.begin());
}
