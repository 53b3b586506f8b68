// Lets a copy of a folder go on where it was interrupted: its root tells what it is a copy of, and
// up to when all that it holds is on the disk (fsaccess/items/ResumableCopies.h).
//
// A checkpoint waits for the disk, so it is taken on a queue of its own. One thread at a time.
#pragma once

#include "fsaccess/items/URLInfo.h"
#include "platform/threads/Dispatch.h"

class Checkpoints {
 public:
  Checkpoints() = default;
  ~Checkpoints() { Wait(); }
  Checkpoints(const Checkpoints&) = delete;

  void Begin(const TQkURLInfo& root, const TQkURLInfo::Ptr& source);
  // The last checkpoint stays until the copy is whole. What was written after it may have been lost
  // with the power, and a later one would vouch for that.
  void GoOn(const TQkURLInfo& root);
  bool HaveBegun() const { return bool(fRoot); }
  void TakeIfDue();  // after a file was closed
  // For a copy that ends early, and for one that is whole: then nothing tells of them any more.
  void TakeLast();
  void Remove();

 private:
  void Take();
  void Wait();

  TQkURLInfo::Ptr fRoot;
  bool fGoesOn = false;
  QkAbsoluteTime fNext = 0;  // 0 for never
  TRef<DispatchQueue*> fQueue;
};
