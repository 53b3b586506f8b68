#include "platform/threads/SerialQueue.h"

#include "platform/threads/ThreadPool.h"

namespace {

thread_local const SerialQueue* gCurrentQueue = nullptr;

}  // namespace

bool SerialQueue::isCurrent() const {
  return gCurrentQueue == this;
}

void SerialQueue::async(Block block) {
  {
    std::lock_guard guard(fLock);
    fBlocks.push_back(std::move(block));
    if (std::exchange(fHasThread, true)) return;
  }
  QkRetain(this);
  ThreadPool::shared().run(fPriority, [this] {
    gCurrentQueue = this;
    drain();
    gCurrentQueue = nullptr;
    QkRelease(this);
  });
}

void SerialQueue::drain() {
  std::vector<Block> blocks;
  while (takeBlocks(blocks)) {
    for (Block& block : blocks) RunBlock(block);
    blocks.clear();
    linger();
  }
}

// Whoever has given one block often gives the next at once, and waking a thread for it would cost
// him more than this wait costs here.
void SerialQueue::linger() {
  const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(5);
  while (std::chrono::steady_clock::now() < end) __builtin_ia32_pause();
}

// All blocks at once, so that the lock is taken once for many. Without any, the thread is given up.
bool SerialQueue::takeBlocks(std::vector<Block>& blocks) {
  std::lock_guard guard(fLock);
  blocks.swap(fBlocks);
  return fHasThread = !blocks.empty();
}
