// The queue that runs one block at a time.
#pragma once

#include <vector>

#include "platform/objects/UnfairLock.h"
#include "platform/threads/Dispatch.h"

class SerialQueue final : public DispatchQueue {
 public:
  SerialQueue(std::string label, Priority priority)
      : fLabel(std::move(label)), fPriority(priority) {}

  const std::string& label() const override { return fLabel; }
  void async(Block block) override;
  bool isCurrent() const override;

 private:
  void drain();
  static void linger();
  bool takeBlocks(std::vector<Block>& blocks);

  const std::string fLabel;
  const Priority fPriority;

  UnfairLock fLock;
  std::vector<Block> fBlocks;  // not taken yet; guarded by fLock
  bool fHasThread = false;     // a thread runs the blocks, or soon will; guarded by fLock
};
