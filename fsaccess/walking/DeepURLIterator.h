// TDeepQkURLIterator walks a tree for a copy or a sizing: depth first, a folder before its
// contents, without entering other volumes. A folder that has been swapped since it was listed is
// not entered (platform/items/ItemRoute.h).
//
// It knows whether it is inside a package, a trash or an invisible folder, recognises hard links
// and clones that it has met before, and for a merge pairs each item with the destination's item of
// the same name. One thread at a time, but for Cancel.
#pragma once

#include <atomic>
#include <unordered_set>
#include <vector>

#include "fsaccess/items/URLInfoList.h"
#include "fsaccess/walking/URLIterator.h"
#include "fsaccess/walking/WalkServices.h"

class TDeepQkURLIterator {
 public:
  using Ptr = TQkURLInfo::Ptr;
  using HardLinkSet = std::unordered_set<uint64_t>;

  // What the pointers lead to is the caller's and outlives the walk. Each may be null.
  struct Options {
    bool mapToDestination = false;
    bool merge = false;  // needs the mapping
    TRef<QkArrayRef> keys = nullptr;
    bool skipTrash = false;
    HardLinkSet* hardLinks = nullptr;
    ICloneCache* clones = nullptr;
    IReservationStack* reservations = nullptr;
    bool readAsRoot = false;
    bool childrenFullPrefetch = false;
    bool coordinatePackages = false;
    bool claimOnlyDataless = false;
    Ptr destination = nullptr;  // the folder that the root is copied into
    CopyOperationKind kind = CopyOperationKind::Plain;
  };

  // What happened on the way to an item, or to the end.
  struct Step {
    int pushed = 0;  // folders entered: the item itself, if any
    int popped = 0;  // folders left before it
    bool isRepeatedHardlink = false;
    bool isKnownClone = false;
    bool levelEnded = false;
    bool isUnread = false;     // the last folder left, which could not be listed
    Ptr destinationMatch;      // of a merge, outside packages
    Ptr unmatchedDestination;  // the first that was left over in the folders that ended
    uint32_t unmatchedCount = 0;
  };

  TDeepQkURLIterator(const TQkURLInfo& root, Options options);
  ~TDeepQkURLIterator();
  TDeepQkURLIterator(const TDeepQkURLIterator&) = delete;
  TDeepQkURLIterator& operator=(const TDeepQkURLIterator&) = delete;

  // Binds the caller's record to the next item. -1417 at the end. After an error the walk can go
  // on: behind the item that it was met at, or behind a folder that cannot be read.
  int32_t Next(const Ptr& item, Step& step);
  void Reset();

  // Enters a folder, or leaves the current one before its end.
  int32_t PushIterator(const Ptr& folder);
  void PopIterator();
  // Goes on inside an item that has become a folder.
  void ResetCurrentItem(const Ptr& item, int& pushed);

  // The walk goes on; this is for those who finish its folders.
  void Cancel() { fIsCancelled = true; }
  bool IsCancelled() const { return fIsCancelled; }

  // Of the last step.
  const Ptr& CurrentContainerInfo() const { return fContainer; }
  bool IsInPackage() const { return fPosition.inPackage; }
  bool IsInsideInvisible() const { return fPosition.inInvisible; }
  Ptr PackageRoot() const;                             // the outermost that is open, or null
  Files::Place PlaceOfItem() const { return fPlace; }  // as TQkURLIterator has it
  // Whether a folder was met that the acting user may not read.
  bool HasSwitchedToRoot() const { return fHasSwitchedToRoot; }

  Ptr MapSourceToDestination(const TQkURLInfo& source) const;  // null when there is none
  TQkURLInfoList CreateDestinationListForSource(const TQkURLInfo& folder) const;

  // These mark the item when it, or its data, was met before.
  static void RecordHardlink(HardLinkSet* set, const Ptr& item, CopyOperationKind kind);
  static void RecordClone(ICloneCache* cache, const Ptr& item, bool onlyNonEmpty,
                          bool skipRecording);

 private:
  struct Position {
    bool inPackage = false;
    bool inTrash = false;
    bool inInvisible = false;
  };
  struct Level {
    TQkURLIterator items;
    Position inside;
    bool isReserved = false;
    TQkURLInfoList destinations;
  };

  int32_t NextInternal(const Ptr& item, Step& step);
  int32_t NextChild(const Ptr& item, Step& step);
  bool IsLeftOut(TQkURLInfo& item) const;
  void OpenLevel(TQkURLInfo& folder, Position inside, bool isReserved);
  int32_t Reserve(Ptr& folder);
  bool IsMerging() const { return fOptions.merge && fOptions.destination; }
  bool IsMapping() const { return fOptions.mapToDestination && fOptions.destination; }

  TQkURLInfo fRoot;
  const Options fOptions;
  std::vector<Level> fLevels;  // the open folders, the outermost first
  Ptr fContainer;
  Files::Place fPlace = "";
  Position fPosition;
  bool fHasSwitchedToRoot = false;
  std::atomic<bool> fIsCancelled = false;
};
