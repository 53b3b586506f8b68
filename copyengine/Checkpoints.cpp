/*
 * Decides when a copied folder gets its next checkpoint, and takes it on a queue. Begin sets a due
 * time only if the source's info could be written; GoOn sets none, so TakeIfDue then does nothing.
 */
#include "copyengine/Checkpoints.h"

#include "fsaccess/items/ResumableCopies.h"

void Checkpoints::Begin(const TQkURLInfo& root, const TQkURLInfo::Ptr& source) {
  fRoot = std::make_shared<TQkURLInfo>(root);
  if (fRoot->WriteCopySourceInfo(source)) fNext = QkAbsoluteTimeGetCurrent() + CheckPointInterval();
}

void Checkpoints::GoOn(const TQkURLInfo& root) {
  fRoot = std::make_shared<TQkURLInfo>(root);
  fGoesOn = true;
}

void Checkpoints::TakeIfDue() {
  if (fNext == 0 || QkAbsoluteTimeGetCurrent() <= fNext) return;
  Take();
  fNext = QkAbsoluteTimeGetCurrent() + CheckPointInterval();
}

void Checkpoints::Take() {
  if (!fQueue) fQueue = DispatchQueue::make("Checkpoint queue");
  // With a record of its own, since this one may be in use by then.
  const auto root = std::make_shared<TQkURLInfo>(*fRoot);
  fQueue->async([root, now = QkAbsoluteTimeGetCurrent()] { root->CheckPointIfNeeded(now); });
}

void Checkpoints::TakeLast() {
  if (fRoot && !fGoesOn) Take();
  Wait();
}

// Waits first, since a checkpoint that is still running could write its attributes after they were
// removed.
void Checkpoints::Remove() {
  Wait();
  if (fRoot) fRoot->RemoveCheckPointAttributes();
  fRoot.reset();
  fNext = 0;
}

void Checkpoints::Wait() {
  if (fQueue) fQueue->sync([] {});
}
