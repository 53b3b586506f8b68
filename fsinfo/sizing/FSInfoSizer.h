// TFSInfoSizer finds the deep sizes of one folder and records them on its node. A sizer serves one
// run.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "fsinfo/sizing/FSInfoSizerCompanion.h"

class TFSInfoSizer : public std::enable_shared_from_this<TFSInfoSizer> {
 public:
  // Walks on the caller's thread, and when the limit has passed, on in the background. The limit is
  // in microseconds, and 0 is none. Nothing is recorded for what is no real folder, or has its
  // contents elsewhere.
  static void SizeFolder(std::shared_ptr<ISizingRun> run, uint64_t timeLimit);

  TFSInfoSizer(std::shared_ptr<ISizingRun> run, TQkURLInfo::Ptr folder, uint64_t blockSize);

 private:
  void Start(uint64_t timeLimit);
  void Complete(ISizedFolder::Overtaken overtaken, uint64_t duration);

  const std::shared_ptr<ISizingRun> fRun;
  const ISizedFolder::Ptr fNode;
  TOperationSizer fSizer;
  std::optional<TFSInfoSizerCompanion> fCompanion;
};
