/*
 * Gives the records of a B-tree in order, by a stack of frames that leads from the root to the
 * current record. Next moves the stack on while the tree's stamp stays the same. After a change,
 * it drops the stack and searches again from the record given last, so the tree may be changed
 * during a walk.
 */
#include "Storage/BTreeIterator.h"

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

BTreeIterator::~BTreeIterator() {
  // Under another stamp the frames may point to pages that are gone, so they are left alone. The
  // loop starts at 1 because the root is in no cache.
  if (fStamp != fTree.fStamp) return;
  for (size_t level = 1; level < fFrames.size(); ++level) {
    fTree.fCaches[level - 1]->Unlock(fFrames[level].page->Id());
  }
}

// The next record is looked for only when it is asked for, so that everything before a damaged page
// is still given.
IAOrderedStorableRef BTreeIterator::Next() {
  if (fState == State::Running && fStamp == fTree.fStamp) {
    Advance();
  } else if (fState != State::Finished) {
    Restart();
  }
  if (fFrames.empty()) {
    fState = State::Finished;
    return nullptr;
  }
  fState = State::Running;
  return fLast = fFrames.back().entry->entry.record;
}

void BTreeIterator::Restart() {
  fStamp = fTree.fStamp;
  fFrames.clear();
  // A new walk comes through the same pages again, which must not count as a circle.
  fClaimed = {};
  if (!fLast) {
    PushFirst(fTree.fRoot->Id());
    PopFinished();
    return;
  }
  for (uint32_t id = fTree.fRoot->Id();;) {
    Page& page = Visit(id);
    Page::Finger finger;
    const Page::Node* const entry = page.Find(*fLast, finger);
    fFrames.push_back({&page, entry});
    if (page.IsLeaf() || (entry && entry->entry.record->Equal(*fLast))) break;
    id = entry ? entry->entry.child : page.RightChild();
  }
  PopFinished();
  // A record that was already given is skipped. In a new iterator fLast is only the starting
  // point, so an equal record is given.
  const bool wasGiven = fState == State::Running && !fFrames.empty() &&
                        fFrames.back().entry->entry.record->Equal(*fLast);
  if (wasGiven) Advance();
}

void BTreeIterator::Advance() {
  Frame& top = fFrames.back();
  // The entry moves on before its child is entered: the child's records come first, and the entry
  // is given once PopFinished uncovers it.
  top.entry = top.entry->Next();
  if (!top.page->IsLeaf()) PushFirst(top.entry ? top.entry->entry.child : top.page->RightChild());
  PopFinished();
}

void BTreeIterator::PushFirst(uint32_t id) {
  for (;;) {
    Page& page = Visit(id);
    fFrames.push_back({&page, page.First()});
    if (page.IsLeaf()) return;
    IAAssert(page.Count() > 0, "empty internal page", "QLLT"_4cc);
    id = page.First()->entry.child;
  }
}

Page& BTreeIterator::Visit(uint32_t id) {
  fClaimed.Claim(*fTree.fStorage, id);
  const uint32_t level = static_cast<uint32_t>(fFrames.size());
  return level == 0 ? *fTree.fRoot : fTree.GetPage(id, level, PageLock::Held);
}

void BTreeIterator::PopFinished() {
  while (!fFrames.empty() && !fFrames.back().entry) {
    const uint32_t level = static_cast<uint32_t>(fFrames.size()) - 1;
    if (level > 0) fTree.fCaches[level - 1]->Unlock(fFrames.back().page->Id());
    fFrames.pop_back();
  }
}
