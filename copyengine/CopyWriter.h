// TCopyWriter makes what the reader of a copy hands over, one item after the other.
//
// Run does the whole work, on a thread of its own. Tests call Step instead, and can then run both
// halves on one thread.
//
// An item that fails is removed again. The client decides whether the copy goes on without it; of a
// folder nothing is copied then. When the copy ends early, what is whole stays, and so do
// unfinished folders; the caller removes the root if it is new. What was there before is as it was.
#pragma once

#include <optional>

#include "copyengine/Checkpoints.h"
#include "copyengine/Checksum.h"
#include "copyengine/CopyProgress.h"
#include "copyengine/CopyQueue.h"
#include "copyengine/EarlierCopies.h"
#include "copyengine/RestoredFamilies.h"

class TCopyWriter {
 public:
  explicit TCopyWriter(TCopyQueue& queue) : fQueue(queue), fProgress(queue.Reporter()) {}
  ~TCopyWriter();

  static void Run(TCopyQueue& queue);

  bool Step();  // false at the end
  // Whether there is something to do without another item.
  bool IsCopyingData() const { return fFile && fFile->item->road == DataRoad::FromSource; }

 private:
  struct Folder {
    std::unique_ptr<TCopyItem> item;
    NewItem made;
    TQkURLInfo::Ptr info;  // of the copy
    bool isSkipped = false;
    std::optional<FolderGifts> gifts;
  };
  // The file whose data is on its way.
  struct File {
    std::unique_ptr<TCopyItem> item;
    NewItem made;
    size_t extent = 0;  // the next one, and where in it
    uint64_t position = 0;
    uint64_t written = 0;
    ChecksumInfo checksum;
  };

  int32_t Take(std::unique_ptr<TCopyItem> item);
  bool GoesOnAfter(int32_t status);
  void CountSkipped();

  // -- Folders
  int32_t BeginFolder(std::unique_ptr<TCopyItem> item);
  int32_t EndFolder();
  void LeaveFolders();

  // -- Files
  int32_t BeginFile(std::unique_ptr<TCopyItem> item);
  int32_t MakeFile(File& file);
  bool TakePlaceholder(const SourceItem& source, NewItem& made);
  int32_t MakeAtOnce(const TCopyItem& item, NewItem& made);
  ErrorNumber ReachEarlier(const TCopyItem& item, ReachedItem& earlier) const;
  int32_t ShareData(File& file, bool& isShared);
  int32_t RestoreClone(File& file, bool& isMade);
  int32_t CopyPiece();
  int32_t WriteSpan(const CopySpan& span);
  int32_t FinishFile();
  void AddChecksum(File& file);

  // -- Finished items
  using Flags = NodeNodeOperationPostProcResultFlags;
  int32_t Finish(const TCopyItem& item, NewItem& made) {
    return Finish(item, made, FlagsOf(item.resolution));
  }
  int32_t Finish(const TCopyItem& item, NewItem& made, Flags flags);

  // -- Places
  int Root() const;  // the copy's open root, or -1 when it is a single file
  NewItem::Spot SpotFor(const TCopyItem& item) const;
  const TQkURLInfo::Ptr& FolderAround(const SourceItem& item) const;  // of the copy
  TQkURLInfo::Ptr InfoOf(const SourceItem& source) const;
  bool IsSkipping() const { return !fFolders.empty() && fFolders.back().isSkipped; }
  void ReportStatus(bool isFinal);

  TCopyQueue& fQueue;
  CopyProgress fProgress;
  Checkpoints fCheckpoints;
  std::vector<Folder> fFolders;  // the open ones, the outermost first
  std::optional<File> fFile;
  SourceItem::Ptr fSubject;   // the item that is worked on, or was last
  TQkURLInfo::Ptr fSupplied;  // what the client wants in its place
  int64_t fBytesBefore = 0;   // that were done when its turn came
  bool fIsDraining = false;   // the spans of a file that was skipped
  EarlierCopies fEarlier;
  std::optional<RestoredFamilies> fFamilies;  // of a backup that is restored
};
