// One thing that is copied, with all that is in it, and what both halves of the copy must know of
// it. The reader fills it in before it hands over the first item.
#pragma once

#include <atomic>
#include <optional>

#include "copyengine/MadeItems.h"
#include "copyengine/NewItem.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "tamsket/Operations.h"

class MovedSources;

// How the whole copy works.
struct CopyRules {
  CopyOperationKind kind = CopyOperationKind::Plain;
  bool keepsOwners = false;   // and exact permissions
  bool allFileFlags = false;  // also the machine's own locks
  bool intoBackup = false;    // takes along the attributes that only backups hold
  bool checksums = false;
  bool keepsPartialResults = false;
  // The sources are deleted next, so an attribute that finds no room is an error.
  MovedSources* moved = nullptr;
};

// Where the root goes. Whoever starts the copy has looked at what is there.
struct RootPlace {
  OpenFile folder;
  std::string name;
  NewItem::Existing existing = NewItem::Existing::Refuse;
  std::optional<NewItem> placeholder;  // of a file or folder, and made already
};

struct CopyRecord {
  TQkURLInfo::Ptr source;
  TQkURLInfo::Ptr destination;  // the folder that it goes into
  OperationResolution resolution = kResolutionNone;
  MadeItems made;
  RootPlace place;

  VolumeInfoRecord sourceVolume;
  VolumeInfoRecord destinationVolume;
  FileStatus destinationStatus;
  bool keepsAttributes = true;  // the destination's volume
  bool isSyncedAsWhole = true;  // the same
  int64_t largestFile = 0;      // that fits there, or 0
  // When an interrupted copy of the source goes on: up to when it is on the disk.
  std::optional<QkAbsoluteTime> checkpoint;

  // Until the volumes refuse it, files share their data.
  std::atomic<bool> mayShareData = true;

  // For a source, a destination and a place that are set. Fills in the rest.
  int32_t Prepare();
};
