// What becomes of an item when the copy goes into a folder that is there already.
#pragma once

#include <cstdint>

enum class MergeDecision : uint8_t {
  Copy,     // nothing is there
  Enter,    // a folder, whose items are decided on one by one
  Replace,  // what is there
  Skip,     // and leave it alone
};

struct MergeFacts {
  bool isFolder = false;  // and no package, which counts as one item
  bool isPackage = false;
  bool isVisible = true;

  bool exists = false;
  bool isOtherFolder = false;  // the existing item
  bool isOtherFile = false;
  bool isOtherUnfinished = false;  // what a copy has left
  bool isSame = false;
  bool isSourceOlder = false;

  // When an interrupted copy goes on.
  bool resumes = false;
  bool isCopyOfSource = false;
  bool changedAfterCheckpoint = false;  // the existing item
  bool changedWithinInterval = false;   // not much after it
};

MergeDecision DecideOnMerge(const MergeFacts& facts);
