// The ways in which the copy of an item can be made.
#pragma once

#include <cstdint>
#include <optional>

#include "tamsket/Copying.h"

enum class Resolution : int32_t {
  Regular = 0,
  CloneOfEarlier = 1,  // shares the data of a copy that was made before
  HardLink = 2,        // to a copy that was made before
  SymbolicLink = 5,
  ClientLink = 6,
  ClientMove = 7,
  ClientClone = 8,
  ClientChanges = 9,     // the client's clone, and then only what has changed
  BackupCloneLink = 10,  // as 1, in a backup on a volume whose files cannot share data
  FamilyMember = 11,     // copied at the end, with the files that it shares data with
  RestoredClone = 12,
  CloudFault = 13,  // left to the client
};

// What decides it.
struct ResolutionFacts {
  _PreProcOperationKind wish = kPreProcCopy;  // the client's
  bool hasGiven = false;
  bool hasVersion = false;
  bool isLink = false;
  bool isLaterLink = false;   // of a file that was met before
  bool isLaterClone = false;  // the same for its data
  bool isFault = false;       // which the client is to have
  bool mayClone = false;      // the destination's volume
  bool isBackup = false;
  bool isTooSmallToLink = false;       // clones of a backup
  std::optional<Resolution> ofFamily;  // of a restored file that shared its data
};

// The first that applies.
Resolution FindResolution(const ResolutionFacts& facts);

// Whether the client has supplied the copy, so that it need not be one.
bool IsSupplied(Resolution resolution);

// What the log says when it fails, with the status as "%d"; null for a copy like any other.
const char* FailureTextOf(Resolution resolution);

// What the client hears of it afterwards.
NodeNodeOperationPostProcResultFlags FlagsOf(Resolution resolution);
