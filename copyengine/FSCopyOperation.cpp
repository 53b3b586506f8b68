/*
 * Carries out one copy, move or move to the trash, as chosen by its kind in Run. A copy asks the
 * client, measures the source, settles what becomes of an item that has the name already, and then
 * lets a reader and a writer do the work through a queue. A move is a rename where the volume
 * allows it, and otherwise a copy after which the source is deleted. fName is set first and is the
 * target's name throughout; fTarget is bound at the end, by looking that name up again.
 * kStatusNotDeleted counts as an arrival, not as a failure.
 */
#include "copyengine/FSCopyOperation.h"

#include <atomic>

#include "copyengine/CopyReader.h"
#include "copyengine/CopyStores.h"
#include "copyengine/MovedSources.h"
#include "copyengine/Overlap.h"
#include "copyengine/Placeholder.h"
#include "copyengine/TrashMove.h"
#include "foundation/OperationTimer.h"
#include "foundation/OptionSets.h"
#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsaccess/walking/OperationSizer.h"
#include "platform/files/FolderChanges.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/Status.h"

namespace {

// Once a client has asked for it, the whole process copies no records of folder stores.
std::atomic<bool> gCopiesNoRecords = false;

// Whether backups claim what they read.
bool ShouldUseFileCoordinationForTessaryd() {
  // Read once in the life of the process, so a later change of the preference has no effect.
  static const bool uses = PrefsBool("VKUseFileCoordinationForTessaryd"_qk, true, false);
  return uses;
}

_NodeOperationCopyCallbacksV5 CommonCallbacks(const _NodeKXKMigrateCallbacks& given) {
  // What a migration has no callback for stays null. Its preprocess has another form and is not
  // taken over here; the constructor passes it on by itself.
  _NodeOperationCopyCallbacksV5 callbacks = {};
  callbacks.status = given.status;
  callbacks.error = given.error;
  callbacks.cancel = given.cancel;
  callbacks.postprocess = given.postprocess;
  return callbacks;
}

}  // namespace

TFSCopyOperation::TFSCopyOperation(const void* client, _FSOperationKind kind, Ptr source,
                                   Ptr destination, QkStringRef name, FileOperationMask options,
                                   const _NodeOperationCopyCallbacksV5& callbacks,
                                   uint32_t statusInterval, const NodeClientContext* context)
    : fKind(kind),
      fSource(std::move(source)),
      fDestination(std::move(destination)),
      fOptions(options),
      fClient{client,
              callbacks,
              /*migrate=*/nullptr,
              THeldClientContext(context ? *context : NodeClientContext()),
              statusInterval,
              name} {
  if (HasAny(fOptions, kFSWithoutRecords | kFSWithoutRecordsToo)) gCopiesNoRecords = true;
}

// Whatever the caller asks for, a migration keeps permissions and file flags exactly and keeps
// what it has made when it fails.
TFSCopyOperation::TFSCopyOperation(const void* client, Ptr source, Ptr destination,
                                   QkStringRef name, FileOperationMask options,
                                   const _NodeKXKMigrateCallbacks& callbacks,
                                   uint32_t statusInterval, const NodeClientContext* context)
    : fKind(kFSMigrate),
      fSource(std::move(source)),
      fDestination(std::move(destination)),
      fOptions(options | kFSSkipSizing | kFSExactPermissions | kFSAllFileFlags | kFSForBackup |
               kFSKeepPartialResults),
      fClient{client,
              CommonCallbacks(callbacks),
              callbacks.preprocess,
              THeldClientContext(context ? *context : NodeClientContext()),
              statusInterval,
              name} {}

int32_t TFSCopyOperation::Run() {
  const StAutoreleaseScope scope;
  // Before anything else, as the search for overlaps, the placeholder and BindTarget all go by
  // this name.
  fName = fClient.TargetName(*fSource).Str();
  fClient.ReportStatus(fSource.get(), 0, 0, 0, -1, kStagePreparing);
  switch (fKind) {
    case kFSCopy:
    case kFSBackUp:
    case kFSRestore:
    case kFSCopyBackup:
    case kFSMigrate:
      return DoCopy(/*moved=*/nullptr);
    case kFSMove:
      return DoMove();
    case kFSMoveToTrash: {
      TOperationTimer("FS Move to trash ", fSource.get()).LogPreflightEnded();
      // Sets fTarget itself, so nothing is bound here.
      return MoveToTrash(fSource, fTarget);
    }
  }
  return kStatusNoOperation;
}

// -- Copying

int32_t TFSCopyOperation::DoCopy(MovedSources* moved) {
  if (fKind == kFSCopyBackup) {
    if (const int32_t status = CheckBackup()) return status;
  }
  // A move that began as a rename has already asked, and set fHasAsked. Without that the client
  // would hear the same question twice when the move turns into a copy.
  if (fClient.callbacks.preprocess && !fHasAsked && fKind != kFSBackUp && fKind != kFSMigrate) {
    const auto decision = TBasicOperationReporter(fClient, 0).RootPre(fSource, fDestination);
    // The root cannot be exchanged for another item.
    if (decision.url) return kStatusNotSupported;
    if (decision.kind == kPreProcSkip) {
      // Skipping counts as success, after which a move goes on to delete its source. This tells it
      // to leave everything.
      if (moved) moved->LeaveOutAll();
      return kStatusOK;
    }
  }
  if (fKind == kFSMigrate && fSource->IsDirectory() && !gNewMigrationSource)
    return kStatusNotSupported;
  TOperationTimer timer("FS Copy ", fSource.get());
  // Another copy is still writing it.
  if (!fSource->IsDirectory() && fSource->GetType() == TQkURLInfo::kLockFileType) {
    if (moved) moved->LeaveOutAll();
    return HasAny(fOptions, kFSSkipUnreadable) ? kStatusOK : kStatusBusy;
  }

  auto record = std::make_unique<CopyRecord>();
  record->source = fSource;
  record->destination = fDestination;
  record->resolution = HasAny(fOptions, kFSMerge) ? kResolutionMerge : kResolutionNone;
  bool isDone = false;
  // A migration goes without the check of permissions and free space.
  int32_t status = fKind == kFSMigrate ? kStatusOK : CopyPreflight();
  if (status == kStatusOK) status = CopyCreateTarget(*record, isDone);
  fClient.ReportStatus(fDestination.get(), fTotalBytes, 0, fTotalItems, -1, kStagePreparing);
  timer.LogPreflightEnded();
  if (status == kStatusOK && !isDone) status = record->Prepare();
  if (status != kStatusOK) return status;
  if (isDone) {
    // The folder was copied onto itself, so source and target are one. Deleting the source would
    // delete the result.
    if (moved) moved->LeaveOutAll();
    BindTarget();
    return kStatusOK;
  }
  // Worked out now, because the record is given away in the next step. A folder that is merged
  // into has no placeholder and keeps its own properties.
  const bool isNew = record->place.placeholder || fSource->IsSymbolicLink();
  bool hasRoot = false;
  status = CopyToTarget(std::move(record), moved, hasRoot);
  // Without a root the name is that of an old item, which was to be replaced.
  const bool isDoneWithRoot = hasRoot && (status == kStatusOK || status == kStatusNotDeleted);
  // With kFSKeepPartialResults the client gets the target after an error too, if one can be found.
  if (isDoneWithRoot || HasAny(fOptions, kFSKeepPartialResults)) BindTarget();
  if (status == kStatusOK && fTarget && isNew && !gCopiesNoRecords)
    CopyStores::CopyExtendedProperties(fSource, fTarget);
  return status;
}

int32_t TFSCopyOperation::CheckBackup() const {
  // A backup of backups has to go to another volume.
  if (TQkURLInfo::AreOnSameVolume(fSource, fDestination)) return kStatusNotSupported;
  // The destination is judged with this in mind, since names that differ only in case need a
  // volume that tells them apart.
  const bool isCaseSensitive = TQkURLInfo::VolumeIsAll(fSource->URL(), kVolumeIsCaseSensitive);
  return TFSVolumeInfo::VolumeSuitableAsBackupTarget(fDestination->URL(),
                                                     fDestination->GetVRefNum(), isCaseSensitive);
}

int32_t TFSCopyOperation::CopyPreflight() {
  if (!fSource->IsReadable()) return kStatusNotPermitted;
  VolumeInfoRecord volume;
  fDestination->GetVolumeInfoRecord(volume);
  // Before the early return below, as the reader needs the answer even when nothing is measured.
  fKeepsHardLinks = volume.flags & VolumeInfoRecord::kSupportsHardLinks;
  if (HasAny(fOptions, kFSSkipSizing) || fKind == kFSBackUp) return kStatusOK;

  uint32_t lastReport = 0;
  const auto report = [&](const TQkURLInfo& item, const TOperationSizer::Totals& totals,
                          bool isFinal) {
    const uint32_t now = TTime::TickCount();
    // Unsigned, so the difference is right even when the counter starts over: from 4,294,967,290
    // to 5 it is 11. The final report is made whatever the interval.
    if (!isFinal && now - lastReport < fClient.statusInterval) return;
    lastReport = now;
    fClient.ReportStatus(&item, totals.fLogicalBytes, totals.fUserVisibleItems, totals.fFSItems, -1,
                         kStagePreparing);
  };
  TOperationSizer sizer({.fSource = fSource,
                         .fBlockSize = volume.blockSize,
                         .fRecordHardLinks = fKeepsHardLinks,
                         .fProgressHandler = report});
  sizer.ComputeSizeWithTimeout(0);
  const TOperationSizer::Totals& totals = sizer.RunningTotals();
  fTotalBytes = totals.fLogicalBytes;
  fTotalItems = totals.fFSItems;
  // The free space of such a volume means nothing, so only errors of the sizing itself count.
  if (volume.flags & VolumeInfoRecord::kHasNoVolumeSizes) return sizer.Status();
  // Compares the space that the items take up, not their length. A file of 10,000,000,000 bytes
  // that is one hole needs next to nothing.
  return volume.freeBytes < static_cast<uint64_t>(totals.fPhysicalBytes) ? kStatusDiskFull
                                                                         : kStatusOK;
}

// Settles what happens at the name and notes it in the record's place: merge, replace, or a
// placeholder that holds the name. If neither is set and the status is fine, the writer deals with
// the name itself. isDone says that there is nothing to copy.
int32_t TFSCopyOperation::CopyCreateTarget(CopyRecord& record, bool& isDone) {
  RootPlace& place = record.place;
  using Existing = NewItem::Existing;
  const bool isFolder = fSource->IsDirectory();
  place.name = fName;
  ReachedItem source;
  // Later steps use the open folder, and so stay with it even if its path changes meanwhile.
  if (const int32_t status = fDestination->ReachAsFolder(place.folder)) return status;
  if (const int32_t status = fSource->Reach(source)) return status;

  Overlap overlap;
  std::optional<FileStatus> existing;
  if (const ErrorNumber error =
          FindOverlap(source, place.folder.descriptor(), fName, overlap, existing))
    return TranslatePOSIXError(error, fDestination->PathAsCStr());
  // A folder onto itself, with an option that allows for an existing one: all that should be there
  // is there.
  isDone = overlap == Overlap::IsSource && isFolder &&
           HasAny(fOptions, kFSMerge | kFSIntoExisting | kFSReplace);
  if (isDone) return kStatusOK;
  // A folder copied into itself would go on meeting its own copy, as with "from" into
  // "from/folder".
  if (overlap == Overlap::LiesInsideSource) return kStatusInsideItself;
  // What is left are a source that is itself in the way and an item that contains it. Replacing
  // either would destroy the source.
  if (overlap != Overlap::None) return kStatusExists;

  std::unique_ptr<Replacement> replacement;
  if (existing) {
    const bool isOtherFolder = existing->kind == ItemKind::Folder;
    // kFSMerge is enough by itself, whatever has the name. kFSIntoExisting alone needs a folder
    // there.
    if (isFolder &&
        (HasAny(fOptions, kFSMerge) || (HasAny(fOptions, kFSIntoExisting) && isOtherFolder))) {
      place.existing = Existing::Merge;
      return kStatusOK;
    }
    if (!isFolder && HasAny(fOptions, kFSIntoExisting)) {
      // Otherwise the writer finds the name taken.
      if (HasAny(fOptions, kFSMerge) && !isOtherFolder) place.existing = Existing::Replace;
      return kStatusOK;
    }
    if (!HasAny(fOptions, kFSReplace)) return kStatusExists;
    // A link gets no placeholder, so the writer has to replace the old item in one go when it
    // makes the link.
    if (fSource->IsSymbolicLink()) {
      place.existing = Existing::Replace;
      return kStatusOK;
    }
    // The old item keeps its name while the new one grows under another. Only at the end does the
    // new one take its place.
    if (const ErrorNumber error = Replacement::Begin(place.folder.descriptor(), place.name,
                                                     source.status.kind, replacement))
      return TranslatePOSIXError(error, fDestination->PathAsCStr());
  }
  return fSource->IsSymbolicLink() ? kStatusOK : MakePlaceholder(record, std::move(replacement));
}

int32_t TFSCopyOperation::MakePlaceholder(CopyRecord& record,
                                          std::unique_ptr<Replacement> replacement) {
  RootPlace& place = record.place;
  // Under the temporary name when something is to be replaced, otherwise under the final one.
  const TString name = ZvString::withFileName(replacement ? replacement->NameOfNew() : place.name);
  // A restore is never continued later, whatever the setting says.
  const bool canGoOnLater = TQkURLInfo::EnableResumableCopies() && fKind != kFSRestore;
  Ptr made;
  FileStatus placeholder;
  if (const int32_t status =
          CreatePlaceholder(*fDestination, fSource, name, canGoOnLater, made, placeholder))
    return status;
  place.placeholder.emplace();
  // Gets the final name even if the placeholder does not have it yet. The replacement goes along,
  // since it is needed when the item is finished.
  const ErrorNumber error = place.placeholder->Adopt(
      {place.folder.descriptor(), place.name, place.existing, &record.made}, placeholder,
      std::move(replacement));
  return TranslatePOSIXError(error, fDestination->PathAsCStr());
}

CopyOperationKind TFSCopyOperation::CopyKind() const {
  switch (fKind) {
    case kFSBackUp:
      return CopyOperationKind::Backup;
    case kFSRestore:
      return CopyOperationKind::Restore;
    case kFSCopyBackup:
      return CopyOperationKind::BackupSet;
    case kFSMigrate:
      return CopyOperationKind::MobileBackupMigration;
    default:
      // Moves come here as well. Either of the two options is enough.
      return HasAny(fOptions, kFSExactPermissions | kFSExactPermissionsToo)
                 ? CopyOperationKind::ExactPermissions
                 : CopyOperationKind::Plain;
  }
}

int32_t TFSCopyOperation::CopyToTarget(std::unique_ptr<CopyRecord> record, MovedSources* moved,
                                       bool& hasRoot) {
  const StAutoreleaseScope scope;
  const int32_t operationID = TFileCoordinationRecord::NextOperationID();
  // Declared before the queue and the reader, which use it, so it is also destroyed after them.
  TBasicOperationReporter reporter(fClient, operationID);
  const bool isBackup = fKind == kFSBackUp;
  const bool isAroundBackups = isBackup || fKind == kFSRestore || fKind == kFSCopyBackup;
  TCopyQueue queue(
      reporter,
      {.kind = CopyKind(),
       .keepsOwners = isBackup || HasAny(fOptions, kFSExactPermissions | kFSExactPermissionsToo),
       .allFileFlags = HasAny(fOptions, kFSAllFileFlags),
       .intoBackup = isAroundBackups || HasAny(fOptions, kFSForBackup),
       .checksums = HasAny(fOptions, kFSChecksums),
       .keepsPartialResults = isBackup || HasAny(fOptions, kFSKeepPartialResults),
       .moved = moved});
  FaultCopyPolicy faults = FaultCopyPolicy::Fetch;
  // A migration has no callback for them, and always fetches.
  const bool mayLeaveThem = fKind != kFSMigrate;
  // When a client sets both options, the next test comes later and wins: the items are copied
  // without their data.
  if (mayLeaveThem && HasAny(fOptions, kFSAskAboutDataless))
    faults = FaultCopyPolicy::LeaveToClient;
  if (mayLeaveThem && HasAny(fOptions, kFSCopyDataless)) faults = FaultCopyPolicy::CopyAsTheyAre;
  TCopyReader reader(queue, operationID,
                     {.skipsUnreadable = HasAny(fOptions, kFSSkipUnreadable),
                      .linksLargeFilesOnly = HasAny(fOptions, kFSLinkLargeFilesOnly),
                      .coordinates = isBackup && ShouldUseFileCoordinationForTessaryd() &&
                                     !HasAny(fOptions, kFSAskAboutDataless),
                      .keepsHardLinks = fKeepsHardLinks,
                      .faults = faults});
  // The writer runs from here on and takes up what the reader finds, instead of waiting for the
  // whole tree.
  reader.StartWriter();
  reader.Read(std::move(record));
  // The writer may still be busy when reading ends. Asking for the root or the result before this
  // could give an answer that changes.
  reader.Finalize();
  hasRoot = reporter.HasRoot();
  return queue.Result();
}

void TFSCopyOperation::BindTarget() {
  const Ptr target = std::make_shared<TQkURLInfo>();
  ReachedItem reached;
  // Looks the item up anew and then reaches for it, so fTarget is set only if something really has
  // the name. Otherwise it stays as it was.
  if (target->Initialize(fDestination.get(), ZvString::withFileName(fName), /*fetch=*/true) ==
          kStatusOK &&
      target->Reach(reached) == kStatusOK)
    fTarget = target;
}

// -- Moving

int32_t TFSCopyOperation::DoMove() {
  if (TQkURLInfo::AreOnSameVolume(fSource, fDestination)) return MoveWithinVolume();
  // Staying on the volume is the client's wish, so leaving the item where it is counts as success.
  return HasAny(fOptions, kFSStayOnVolume) ? kStatusOK : MoveToOtherVolume();
}

int32_t TFSCopyOperation::MoveToOtherVolume() {
  // Open from before the first write, so that no error of the disk is missed at the end.
  OpenFile folder;
  if (const ErrorNumber error =
          Files::OpenFolder(fDestination->Path().Str(), Files::Links::Follow, folder))
    return TranslatePOSIXError(error, fDestination->PathAsCStr());
  // Read first, since the source may be gone once the copy is done.
  CopyStores::SourceProperties properties = CopyStores::GetSourceProperties(fSource);
  MovedSources moved(folder.descriptor());
  int32_t status = DoCopy(&moved);
  // Only after a copy without any error. Even kStatusNotDeleted leaves the source as it is, and
  // what was left out on the way stays too.
  if (status == kStatusOK) status = moved.Remove(*fSource);
  // An existing folder keeps its own, and so does a source that holds what was left out.
  ReachedItem left;
  // That the source can no longer be reached shows that it was moved completely.
  if (status == kStatusOK && fTarget && !HasAny(fOptions, kFSMerge | kFSIntoExisting) &&
      fSource->Reach(left) != kStatusOK)
    CopyStores::MoveProperties(std::move(properties), fTarget, CopyStores::WriteTarget::Now);
  return status;
}

int32_t TFSCopyOperation::MoveWithinVolume() {
  TOperationTimer("FS Move ", fSource.get()).LogPreflightEnded();
  if (fClient.callbacks.preprocess &&
      TBasicOperationReporter(fClient, 0).RootPre(fSource, fDestination).kind == kPreProcSkip)
    return kStatusOK;
  // In case the rename fails between volumes and DoCopy takes over.
  fHasAsked = true;

  OpenFile folder;
  ReachedItem source;
  if (const int32_t status = fDestination->ReachAsFolder(folder)) return status;
  if (const int32_t status = fSource->Reach(source)) return status;
  Overlap overlap;
  std::optional<FileStatus> existing;
  ErrorNumber error = FindOverlap(source, folder.descriptor(), fName, overlap, existing);
  if (error) return TranslatePOSIXError(error, fDestination->PathAsCStr());
  if (overlap == Overlap::LiesInsideSource) return kStatusInsideItself;
  // The item with this name is a folder around the source, as when "x/x" is moved to where the
  // outer "x" lies. Replacing it would delete what is to be moved.
  if (overlap == Overlap::HoldsSource) return kStatusExists;
  // Also by another path. Another hard link of a file is an item of its own.
  FileStatus from, to;
  // The same name in the same folder leaves nothing to do. With another name the rename goes
  // ahead, so that a change from "a" to "A" is carried out.
  if (overlap == Overlap::IsSource && fName == source.name &&
      Files::Status(source.folder.descriptor(), from) == kNoError &&
      Files::Status(folder.descriptor(), to) == kNoError && from.IsSameItem(to)) {
    BindTarget();
    return kStatusOK;
  }

  CopyStores::SourceProperties properties = CopyStores::GetSourceProperties(fSource);
  // Fails when the name is taken, even by an item that appeared after the search above, so nothing
  // is overwritten by chance.
  error = Files::RenameWithoutReplacing(source.place(), {folder.descriptor(), fName});
  int32_t status = TranslatePOSIXError(error, fSource->PathAsCStr());
  // Not for another hard link of the source: a rename between two names of one file does nothing
  // and leaves both. The client gets the error instead.
  if (error == kEEXIST && existing && HasAny(fOptions, kFSReplace) && overlap == Overlap::None)
    status = RenameOver(source, folder.descriptor(), *existing);
  // Subvolumes of one volume. The name is looked up before they are compared.
  if (status == TranslatePOSIXError(kEXDEV, nullptr)) return MoveToOtherVolume();
  // With kStatusNotDeleted the item has arrived, so its properties still have to follow.
  if (status != kStatusOK && status != kStatusNotDeleted) return status;
  BindTarget();
  if (fTarget)
    CopyStores::MoveProperties(std::move(properties), fTarget, CopyStores::WriteTarget::Now);
  return status;
}

int32_t TFSCopyOperation::RenameOver(const ReachedItem& source, int folder,
                                     const FileStatus& existing) {
  const Files::Place to(folder, fName);
  // Between two items that are not folders the rename replaces in one step, and at no time is the
  // name without an item.
  if (source.status.kind != ItemKind::Folder && existing.kind != ItemKind::Folder)
    return TranslatePOSIXError(Files::Rename(source.place(), to), fSource->PathAsCStr());
  // A rename cannot put a folder over a file, a file over a folder, or anything over a folder with
  // contents. The old item has to make way first.
  std::unique_ptr<Replacement> replacement;
  ErrorNumber error = Replacement::Begin(folder, fName, ItemKind::Folder, replacement);
  if (!error) error = Files::RenameWithoutReplacing(source.place(), to);
  // Committed only once the new item has the name, so that a failed rename does not cost the old
  // one.
  return error ? TranslatePOSIXError(error, fSource->PathAsCStr()) : replacement->Commit();
}
