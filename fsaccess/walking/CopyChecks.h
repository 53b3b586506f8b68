// What a copy or a move will run into, found out while its items are sized.
//
// Give one to a TOperationSizer before the walk begins. It belongs to the walk's thread.
#pragma once

#include <cstdint>
#include <optional>

#include "foundation/OptionSets.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/walking/MergeCounts.h"
#include "tamsket/Operations.h"

class ICloneCache;

class TCopyChecks {
 public:
  struct Options {
    TQkURLInfo::Ptr destination = nullptr;  // the folder that the source goes into
    bool merge = false;                     // into the folder of the same name that is there
    ICloneCache* clones = nullptr;          // filled by the walk
    bool countSeenClones = false;           // though they take no space
    bool acceptPlaceholders = false;        // of copies that are under way
    bool checkSourceWritable = false;       // as a move needs
    bool checkLocks = false;
    bool reportDataless = false;
    bool exactDates = true;
  };

  TCopyChecks(const TQkURLInfo::Ptr& source, Options options);

  const Options& Wanted() const { return fOptions; }
  bool IsMerging() const { return fIsMerging; }
  bool IsResuming() const { return fCheckpoint.has_value(); }  // an interrupted copy

  // The sizes are what the item takes at the destination. The counterpart may be null.
  void Check(TQkURLInfo& item, bool isInPackage, int64_t size, const TQkURLInfo::Ptr& counterpart);
  void NoteFileSize(int64_t size) { fLargestFile = std::max(fLargestFile, size); }
  void NoteUnmatched(const TQkURLInfo& first, uint32_t count);  // only at the destination

  OperationConflict Conflicts() const;
  int64_t LargestFile() const { return fLargestFile; }
  const TMergeCounts& Merge() const { return fMerge; }

  // The item belongs to others, so that its copy needs the helper to keep its owners.
  static constexpr OperationConflict kNeedsOwnerRights{0x80000000};

 private:
  bool IsOwnItem(TQkURLInfo& item) const;
  void CheckRights(TQkURLInfo& item);
  void CheckMerge(TQkURLInfo& item, bool isInPackage, int64_t size,
                  const TQkURLInfo::Ptr& counterpart);
  MergeRemnant RemnantState(const TQkURLInfo& counterpart) const;

  const TQkURLInfo::Ptr fSource;
  const Options fOptions;
  const uint32_t fUser;
  const uint32_t fGroup;
  const bool fChecksWritable;
  const bool fIsMerging;
  bool fCanMerge;                             // until a pair of different kinds is met
  std::optional<QkAbsoluteTime> fCheckpoint;  // of an interrupted copy that goes on
  OperationConflict fConflicts = kConflictNone;
  int64_t fLargestFile = 0;
  TMergeCounts fMerge;
};
