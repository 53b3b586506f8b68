// TCopyReader walks what is to be copied, and hands it to the writer (CopyItem.h).
//
// It decides how each item is copied, opens it and reads its attributes; the data of large files it
// reads only when they go to another volume. One thread at a time.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "copyengine/CopyQueue.h"
#include "copyengine/MigrationSource.h"
#include "copyengine/RestoredFamilies.h"
#include "copyengine/clones/CloneCache.h"
#include "fsaccess/walking/DeepURLIterator.h"
#include "fsinfo/changes/Reservations.h"

// What becomes of files whose contents are elsewhere.
enum class FaultCopyPolicy : uint8_t {
  Fetch = 0,
  Skip = 1,
  CopyAsTheyAre = 2,
  LeaveToClient = 3,
  Refuse = 4,  // an error, for whoever cannot fetch any
};

class TCopyReader {
 public:
  struct Options {
    bool skipsUnreadable = false;      // without asking
    bool linksLargeFilesOnly = false;  // clones in a backup
    bool coordinates = false;          // claims what a backup reads
    bool keepsHardLinks = true;
    FaultCopyPolicy faults = FaultCopyPolicy::Fetch;
  };

  TCopyReader(TCopyQueue& queue, int32_t operationID, const Options& options);
  ~TCopyReader();

  void StartWriter();  // on a thread of its own
  // Copies one thing, and returns when the writer is done with it.
  void Read(std::unique_ptr<CopyRecord> record);
  void Finalize();  // after the last one

  // The same one step at a time, for a caller that also runs the writer.
  void Begin(std::unique_ptr<CopyRecord> record);
  bool Step();  // false at the end

 private:
  // The file whose data is being read for the writer.
  struct Reading {
    SourceItem::Ptr source;
    size_t extent = 0;
    uint64_t position = 0;
  };

  int32_t BeginRoot();
  int32_t NextItem();
  int32_t NextMigratedItem();
  // Fills in what the item is called, and where it belongs. From now on errors are about it.
  void Describe(const std::shared_ptr<SourceItem>& item, TQkURLInfo::Ptr package);
  // `isEntered` tells whether the walk is inside the item, which may change.
  int32_t FetchAndHandOver(const std::shared_ptr<SourceItem>& source,
                           std::unique_ptr<TCopyItem> item, bool& isEntered);
  int32_t HandOver(const Files::Place& place, const std::shared_ptr<SourceItem>& source,
                   std::unique_ptr<TCopyItem> item);
  void EnterFolder(const SourceItem& folder, bool isNew);
  void LeaveFolder(CopyItemType how = CopyItemType::EndOfFolder);
  // Whether the folder was handed over as one, so that its items follow.
  bool IsOpen(const SourceItem& folder) const { return fPath == folder.path; }
  int32_t ReadSpan();
  bool GoesOnAfter(int32_t status);
  void NoteSkipped(const SourceItem& source);
  void NoteThere(const SourceItem& source, const TQkURLInfo& copy);

  // Whether the item is copied. `item` learns how.
  int32_t Decide(const SourceItem& source, TCopyItem& item, bool& isCopied);
  void DecideOnExisting(const SourceItem& source, TCopyItem& item, bool& isCopied);
  bool IsLeftOut(TQkURLInfo& info) const;

  Resolution ResolutionOf(const SourceItem& source, const TCopyItem& item);

  int32_t Fetch(TQkURLInfo::Ptr& info);
  int32_t AskAboutMissing(const SourceItem& source, TCopyItem& item, bool& isCopied);
  int32_t CheckIsHere(const SourceItem& source) const;
  int32_t OpenData(SourceItem& source, TCopyItem& item);
  void LeaveOutUnchanged(SourceItem& source, const TQkURLInfo& version) const;
  bool CanShareData();

  CopyRecord& Record() const { return fQueue.Record(); }

  TCopyQueue& fQueue;
  const Options fOptions;
  TFileCoordinationRecord fClaims;
  TReservationStack fReservations;
  TDeepQkURLIterator::HardLinkSet fHardLinks;
  std::unordered_map<uint64_t, EarlierCopies::Copy> fLinksThere;  // that a merge has found
  TCloneCache fClones{/*keepRecords=*/false};
  std::optional<RestoredFamilies> fFamilies;  // of a backup that is restored
  // Null for a single file, and before the root. A migration has the second.
  std::unique_ptr<TDeepQkURLIterator> fWalk;
  std::unique_ptr<IMigrationSource> fMigration;
  std::string fPath;  // of the innermost open folder, below the root
  // How long the path is of the outermost open folder that the copy makes or replaces. The writer
  // may not have come to it yet, so nobody looks for what is in it.
  std::optional<size_t> fNewFrom;
  size_t fPackageLength = 0;  // the same of the last package
  std::optional<Reading> fReading;
  SourceItem::Ptr fSubject;  // what an error is about
  bool fHasBegun = false;
  bool fIsSkipping = false;  // a folder of a migration, up to its end
  std::optional<bool> fCanShareData;
  std::unique_ptr<TFileCoordinationRecord> fClaim;  // on the current item
};
