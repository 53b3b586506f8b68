// Walks a B-tree from the left to the right.
#pragma once

#include <vector>

#include "Storage/BTree.h"
#include "Storage/ClaimedSpace.h"

class BTreeIterator final : public IAOrderedStorableIterator {
 public:
  BTreeIterator(BTree& tree, IAOrderedStorableRef from) : fTree(tree), fLast(std::move(from)) {}
  ~BTreeIterator() override;

  IAOrderedStorableRef Next() override;

 private:
  // The way from the root to the current record. Each page is locked in its cache. The entry is
  // null while the records behind the page's last entry are walked.
  struct Frame {
    Page* page;
    const Page::Node* entry;
  };

  void Restart();
  void Advance();
  void PushFirst(uint32_t id);
  Page& Visit(uint32_t id);
  void PopFinished();

  BTree& fTree;
  IAOrderedStorableRef fLast;  // given last; before the first call, where to begin
  std::vector<Frame> fFrames;
  uint32_t fStamp = 0;
  enum class State { New, Running, Finished } fState = State::New;
  ClaimedSpace fClaimed;
};
