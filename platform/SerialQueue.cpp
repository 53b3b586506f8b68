#include "platform/SerialQueue.h"

#include "platform/ThreadPool.h"

void SerialQueue::async(Block block) {
  {
    std::lock_guard guard(fLock);
    fBlocks.push_back(std::move(block));
    if (std::exchange(fHasThread, true)) return;
  }
  QkRetain(this);
  ThreadPool::shared().run(fPriority, [this] {
    drain();
    QkRelease(this);
  });
}

void SerialQueue::drain() {
  std::vector<Block> blocks;
  while (takeBlocks(blocks)) {
    for (Block& block : blocks) RunBlock(block);
    blocks.clear();
  }
}

// All blocks at once, so that the lock is taken once for many. Without any, the thread is given up.
bool SerialQueue::takeBlocks(std::vector<Block>& blocks) {
  std::lock_guard guard(fLock);
  blocks.swap(fBlocks);
  return fHasThread = !blocks.empty();
}
