/*
 * Takes items from the copy queue one at a time and makes the matching folders, files and links at
 * the destination. Each step either handles one item or copies the next piece of the open file,
 * and a failure is put to the client, which lets the copy go on or ends it. Open folders form a
 * stack, and a new item is made relative to the innermost one, so the queue must deliver a folder,
 * its content and its end in that order. File data comes with the item, in spans that follow it,
 * or straight from the source's descriptor. The destructor closes whatever is still open and sends
 * the last status.
 */
#include "copyengine/CopyWriter.h"

#include <sys/stat.h>

#include <algorithm>

#include "copyengine/CopiedMetadata.h"
#include "copyengine/MovedSources.h"
#include "foundation/Log.h"
#include "foundation/StatusTranslation.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/files/FileData.h"
#include "platform/files/FileDates.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"

namespace {

// Small enough for a cancelled copy to end soon, also on a slow volume.
constexpr uint64_t kPiece = 8 * 1024 * 1024;

// Files that belong to folders more than to users: a copy does without them where they are refused.
bool IsOptional(const std::string& name) {
  return name == "Icon\r" || name == kStoreFileName;
}

// Makes the error of a creation fit for the client. For an optional file the usual refusals become
// kStatusNotDeleted, which BeginFile takes as leave to skip it silently. Other errors, such as a
// full volume, are passed on even for those files.
int32_t StatusOfCreation(ErrorNumber error, const std::string& name, const CopyRecord& record) {
  int32_t status = TranslatePOSIXError(error, name.c_str());
  constexpr uint32_t kCase = VolumeInfoRecord::kIsCaseSensitive;
  switch (status) {
    case kStatusExists:
      // With "a" and "A" in one source folder, a volume that ignores case refuses the second as
      // existing. The client then hears of the case and not of a duplicate.
      if (record.sourceVolume.flags & kCase && !(record.destinationVolume.flags & kCase))
        return kStatusNamesDifferInCase;
      break;
    case kStatusNotFound:
      status = kStatusBadFileName;
      break;
    case kStatusAccessDenied:
    case kStatusNotPermitted:
    case kStatusBadFileName:
      break;
    default:
      return status;
  }
  return IsOptional(name) ? kStatusNotDeleted : status;
}

// The last link is refused, so a symbolic link at the place gives an error and not the data of its
// target.
ErrorNumber ShareDataOf(const Files::Place& place, int copy) {
  OpenFile data;
  const ErrorNumber error =
      Files::OpenRegularFile(place, Files::Access::Read, Files::Links::RefuseLast, data);
  return error ? error : Files::ShareData(data.descriptor(), copy);
}

// The client need not hear of every failure: most items are then copied in another way.
int32_t LogFailure(const TCopyItem& item, int32_t status) {
  const char* const text = FailureTextOf(item.resolution);
  if (status != 0 && text && LogWithVantlogEnabled())
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error, text, status);
  return status;
}

// A file's holes are known from the moment when it was opened.
bool HasChanged(const SourceItem& source) {
  FileStatus now;
  // A status that cannot be read counts as a change, since the recorded holes can then no longer
  // be relied on.
  return Files::Status(source.file.descriptor(), now) != kNoError ||
         now.size != source.status.size || now.modified != source.status.modified;
}

}  // namespace

void TCopyWriter::Run(TCopyQueue& queue) {
  {
    // The writer lives in a block of its own because its destructor still leaves folders and
    // reports through the queue. Completion may be announced only after that.
    TCopyWriter writer(queue);
    while (writer.Step()) continue;
  }
  queue.SetWriteComplete();
}

TCopyWriter::~TCopyWriter() {
  fFile.reset();
  // The last status speaks of the root. This has to come before LeaveFolders, which empties the
  // stack.
  if (!fFolders.empty()) fSubject = fFolders.front().item->source;
  LeaveFolders();
  ReportStatus(/*isFinal=*/true);
}

// -- Steps

bool TCopyWriter::Step() {
  fQueue.WaitWhileSuspended();
  const StAutoreleaseScope scope;
  int32_t status = 0;
  bool isEnd = false;
  // While data comes from the source no item is dequeued, so the end of the copy has to be checked
  // here, between two pieces.
  if (IsCopyingData()) {
    if (fQueue.IsOver()) return false;
    status = CopyPiece();
  } else {
    std::unique_ptr<TCopyItem> item = fQueue.Dequeue();
    if (!item) return false;
    // Noted before the item is moved into Take.
    isEnd = item->type == CopyItemType::EndOfCopy;
    status = Take(std::move(item));
  }
  if (status != 0) {
    if (!GoesOnAfter(status)) return false;
    CountSkipped();
  }
  if (fProgress.IsDue()) ReportStatus(/*isFinal=*/false);
  return !isEnd;
}

int32_t TCopyWriter::Take(std::unique_ptr<TCopyItem> item) {
  // An item without a source leaves the subject as it was, so a failure is still reported for the
  // item last worked on.
  if (item->source) {
    fSubject = item->source;
    fBytesBefore = fProgress.Bytes();
  }
  fSupplied = item->IsClients() ? item->given : nullptr;
  switch (item->type) {
    case CopyItemType::Folder:
      return BeginFolder(std::move(item));
    case CopyItemType::EndOfFolder:
      return EndFolder();
    case CopyItemType::File:
      // Spans belong to the file before them, so a new file while one is open means that reader
      // and writer no longer agree.
      if (fFile) return kStatusFileChanged;  // its last span is missing
      if (!IsSkipping()) return BeginFile(std::move(item));
      CountSkipped();
      // The spans of the skipped file are still in the queue. They are swallowed up to the last
      // one, or they would be taken for data without a file.
      fIsDraining = item->road == DataRoad::Spans;
      return 0;
    case CopyItemType::Span:
      if (fIsDraining) {
        fIsDraining = !item->span->isLast;
        return 0;
      }
      return fFile ? WriteSpan(*item->span) : kStatusFileChanged;
    case CopyItemType::FailedFile:
      fIsDraining = false;
      fFile.reset();
      return 0;
    case CopyItemType::FailedFolder:
      if (fFolders.empty()) return kStatusFileChanged;
      fFolders.pop_back();  // its copy goes, and what it was to replace is back
      return 0;
    case CopyItemType::EndOfRecord:
      fQueue.NotifyRecordDone();
      return 0;
    case CopyItemType::EndOfCopy:
      break;
  }
  return 0;
}

bool TCopyWriter::GoesOnAfter(int32_t status) {
  // Whatever the client shows beside the error is then up to date.
  if (!fQueue.IsOver()) ReportStatus(/*isFinal=*/false);
  // The client's answer decides: false ends the copy, and true makes Step count the item as
  // skipped.
  if (!fQueue.GoesOnWithout(
          *fSubject,
          {.status = status, .destination = FolderAround(*fSubject), .related = fSupplied}))
    return false;
  fQueue.LeaveOut(*fSubject);
  return true;
}

// The client knows the totals, and they hold the item that the copy goes on without.
void TCopyWriter::CountSkipped() {
  const SourceItem& source = *fSubject;
  // A folder that could not be made stays on the stack as skipped, and EndFolder counts it. One
  // that fails at its end has been popped already and is counted here.
  const bool isOpen = !fFolders.empty() && fFolders.back().item->source == fSubject;
  if (isOpen) return;  // a folder counts at its end
  // Only the rest is added. If a file of 20 MiB fails after two pieces of 8 MiB, 16 MiB are done
  // and 4 MiB are still to be added. The comparison below keeps the unsigned subtraction from
  // wrapping.
  const auto done = static_cast<uint64_t>(fProgress.Bytes() - fBytesBefore);
  // Another link to the file may still be copied in full.
  const bool isOnlyLink = source.status.links == 1;
  if (!source.isFolder() && isOnlyLink && done < source.bytes())
    fProgress.AddDone(source.bytes() - done);
  fProgress.AddItem(source.isShown);
}

// -- Folders

int32_t TCopyWriter::BeginFolder(std::unique_ptr<TCopyItem> item) {
  // This and the spot must be worked out before the new entry is pushed: both look at the
  // innermost folder, which must still be the parent.
  const bool isSkipped = IsSkipping();
  const SourceItem& source = *item->source;
  const TQkURLInfo::Ptr info = InfoOf(source);
  const NewItem::Spot spot = SpotFor(*item);
  Folder& folder = fFolders.emplace_back();
  folder.item = std::move(item);
  folder.info = info;
  // Skipped until it is made. An early return thus leaves an entry whose content is passed over
  // and which the end of the folder can still match.
  folder.isSkipped = true;
  if (isSkipped) return 0;

  const CopyRecord& record = fQueue.Record();
  if (!TakePlaceholder(source, folder.made)) {
    const bool isMarked = source.isRoot() || source.isPackage;
    const ErrorNumber error =
        folder.made.MakeFolder(spot, isMarked ? NewItem::Mark::Busy : NewItem::Mark::None);
    if (error) return StatusOfCreation(error, source.name, record);
    // For a move into a lent folder that is a mount point, the folder is opened again by path and
    // handed to the moved sources as a further destination. If that fails the copy goes on without
    // it.
    FileStatus there;
    OpenFile inner;
    if (fQueue.Rules().moved && folder.made.IsLent() &&
        Files::Status(folder.made.Descriptor(), there) == kNoError && there.isMountPoint &&
        Files::OpenFolder(Files::DescriptorPath(folder.made.Descriptor()), Files::Links::Follow,
                          inner) == kNoError)
      fQueue.Rules().moved->AlsoGoesTo(std::move(inner));
  }
  folder.isSkipped = false;
  const CopyOperationKind kind = fQueue.Rules().kind;
  const bool canGoOnLater = kind != CopyOperationKind::Backup &&
                            kind != CopyOperationKind::MobileBackupMigration &&
                            kind != CopyOperationKind::Restore;
  if (source.isRoot() && canGoOnLater) {
    // Going on needs both the client's wish to resume and a recorded checkpoint. With only one of
    // them the checkpoints begin anew.
    const bool goesOn = record.resolution == kResolutionResume && record.checkpoint;
    goesOn ? fCheckpoints.GoOn(*info) : fCheckpoints.Begin(*info, source.info);
  }
  if (source.isRoot() && kind == CopyOperationKind::Restore) fFamilies.emplace(record);
  return 0;
}

int32_t TCopyWriter::EndFolder() {
  if (fFolders.empty()) return kStatusFileChanged;
  // The root is about to end, so the folders below it have been dealt with. The files that were
  // put off are made now, while the root's descriptor is still open for them.
  if (fFolders.size() == 1 && fFamilies) {
    fSubject = fFolders.back().item->source;
    const auto goesOnWithout = [this](const SourceItem::Ptr& file, int32_t status) {
      // GoesOnAfter reports on fSubject, which must therefore be the file that failed and not the
      // root.
      fSubject = file;
      return GoesOnAfter(status);
    };
    const int32_t status = fFamilies->CopyPutOff(Root(), fQueue, goesOnWithout);
    // The client has been asked already, so 0 keeps Step from asking again. The root stays on the
    // stack, and the destructor leaves it as an unfinished folder.
    if (status != 0 && !GoesOnAfter(status)) return 0;
  }
  Folder folder = std::move(fFolders.back());
  // Popped before Finish, which takes the gifts from the innermost folder: that must now be the
  // parent.
  fFolders.pop_back();
  const SourceItem& source = *folder.item->source;
  fSubject = folder.item->source;
  if (folder.isSkipped) {
    fProgress.AddItem(source.isShown);
    return 0;
  }
  // The stamps first: the root may be read-only afterwards. A copy of an unfinished copy keeps
  // those of its source.
  if (source.isRoot() && !source.info->IsSuspendedCopyAndHasRequiredAttributes())
    fCheckpoints.Remove();
  if (!source.isRoot() && fFamilies) fFamilies->NoteFolder(fSubject);
  return Finish(*folder.item, folder.made);
}

void TCopyWriter::LeaveFolders() {
  const CopyRules& rules = fQueue.Rules();
  // From the innermost outwards, so that a folder is dealt with before the one that holds it.
  for (; !fFolders.empty(); fFolders.pop_back()) {
    Folder& folder = fFolders.back();
    const SourceItem& source = *folder.item->source;
    // Plain folders are left in either case. A root or a package could pass for something whole,
    // so it is left only where the rules keep partial results.
    if (rules.keepsPartialResults || !(source.isRoot() || source.isPackage))
      folder.made.Leave(source, rules);
    if (source.isRoot() && rules.keepsPartialResults) fCheckpoints.TakeLast();
  }
}

// -- Files

int32_t TCopyWriter::BeginFile(std::unique_ptr<TCopyItem> item) {
  File file;
  file.item = std::move(item);
  // Kept apart because the item has moved into fFile by the time the road is needed again.
  const DataRoad road = file.item->road;
  int32_t status = 0;
  switch (file.item->resolution) {
    case Resolution::SymbolicLink:
    case Resolution::ClientLink:
    case Resolution::ClientMove:
      status = MakeAtOnce(*file.item, file.made);
      if (status == kStatusNotDeleted) CountSkipped();
      if (status != 0) return status == kStatusNotDeleted ? 0 : status;
      // No data was written, but the totals hold the source's bytes, so they count as done.
      fProgress.AddDone(file.item->source->bytes());
      status = Finish(*file.item, file.made);
      // The client's item has been renamed into the copy by now. If it cannot be finished it goes
      // back to where it came from.
      if (status != 0 && file.item->resolution == Resolution::ClientMove)
        file.made.MoveBackTo(file.item->given->Path().Str());
      return status;
    case Resolution::HardLink:
    case Resolution::BackupCloneLink:
      // A file whose first copy was skipped, or cannot have more links, is copied by itself.
      if (MakeAtOnce(*file.item, file.made) == 0) return Finish(*file.item, file.made);
      // Finish derives its flags from the resolution, and so does the choice between supplied and
      // copied items. It has to say what was really done.
      file.item->resolution = Resolution::Regular;
      break;
    case Resolution::RestoredClone: {
      bool isMade = false;
      status = RestoreClone(file, isMade);
      if (isMade) return status;
      file.item->resolution = Resolution::Regular;
      break;
    }
    case Resolution::FamilyMember:
      // What replaces something is copied at once.
      if (fFamilies && file.item->existing == NewItem::Existing::Refuse &&
          fFamilies->PutOff(*file.item->source)) {
        const SourceItem& source = *file.item->source;
        // A repeated hard link counts as an item but adds no bytes.
        if (!source.info->IsRepeatedHardlink()) fProgress.AddDone(source.bytes());
        fProgress.AddItem(source.isShown);
        return 0;
      }
      file.item->resolution = Resolution::Regular;
      break;
    case Resolution::CloudFault:
      fQueue.Reporter().OperationCloudFault(file.item->source->info,
                                            FolderAround(*file.item->source));
      fQueue.LeaveOut(*file.item->source);
      return 0;
    default:
      break;
  }
  status = MakeFile(file);
  if (status == 0 && road == DataRoad::Contents) {
    const SourceItem& source = *file.item->source;
    status = TranslatePOSIXError(Files::Write(file.made.Descriptor(), 0, source.contents), nullptr);
    if (status == 0) {
      if (fQueue.Rules().checksums) ChecksumComputeBuffer(source.contents, file.checksum);
      file.written = source.contents.size();
      fProgress.AddWritten(file.written);
    }
  }
  bool isShared = false;
  if (status == 0 && road == DataRoad::FromSource) status = ShareData(file, isShared);
  if (status != 0) {
    // The file failed before its spans came, so they have to be swallowed.
    fIsDraining = road == DataRoad::Spans;
    // Left out without a word, but a move then leaves its source.
    if (status != kStatusNotDeleted) return status;
    CountSkipped();
    return 0;
  }
  fFile = std::move(file);
  // A file read from the source and not shared is continued by CopyPiece in the next steps, and
  // one with spans by the items that follow. The others have all their data now.
  const bool isWhole = road == DataRoad::Contents || road == DataRoad::None || isShared;
  return isWhole ? FinishFile() : 0;
}

int32_t TCopyWriter::MakeFile(File& file) {
  const SourceItem& source = *file.item->source;
  if (TakePlaceholder(source, file.made)) return 0;
  return StatusOfCreation(file.made.MakeFile(SpotFor(*file.item)), source.name, fQueue.Record());
}

// Whoever started the copy may have made the root already.
bool TCopyWriter::TakePlaceholder(const SourceItem& source, NewItem& made) {
  std::optional<NewItem>& placeholder = fQueue.Record().place.placeholder;
  if (!source.isRoot() || !placeholder) return false;
  made = std::move(*placeholder);
  // An optional still holds a value after a move from it. Without the reset the placeholder would
  // seem to be there still.
  placeholder.reset();
  return true;
}

int32_t TCopyWriter::MakeAtOnce(const TCopyItem& item, NewItem& made) {
  const SourceItem& source = *item.source;
  // Make decides on the place and calls this to create the item there. The lambda must use that
  // place and not work out its own.
  const auto make = [&](const Files::Place& place) {
    ReachedItem given;
    switch (item.resolution) {
      case Resolution::SymbolicLink:
        if (const ErrorNumber error = Files::MakeLink(place, source.linkTarget)) return error;
        GiveMetadataOfLink(source, place, fQueue.Rules());
        return kNoError;
      case Resolution::HardLink:
      case Resolution::BackupCloneLink: {
        const ErrorNumber error = ReachEarlier(item, given);
        return error ? error : Files::MakeHardLink(given.place(), place);
      }
      case Resolution::ClientLink:
        return item.given->Reach(given) == 0 ? Files::MakeHardLink(given.place(), place) : kENOENT;
      default:
        return item.given->Reach(given) == 0 ? Files::RenameWithoutReplacing(given.place(), place)
                                             : kENOENT;
    }
  };
  const ErrorNumber error = made.Make(SpotFor(item), source.status.kind, make);
  return LogFailure(item, IsSupplied(item.resolution)
                              ? TranslatePOSIXError(error, item.given->PathAsCStr())
                              : StatusOfCreation(error, source.name, fQueue.Record()));
}

ErrorNumber TCopyWriter::ReachEarlier(const TCopyItem& item, ReachedItem& earlier) const {
  // A place that came with the item goes first, then what this writer noted itself. With neither,
  // kENOENT makes BeginFile copy the file by itself.
  if (item.there) return item.there->Reach(Root(), earlier);
  const EarlierCopies::Copy* const copy = item.resolution == Resolution::HardLink
                                              ? fEarlier.OfLink(*item.source)
                                              : fEarlier.OfClone(*item.source);
  return copy ? copy->Reach(Root(), earlier) : kENOENT;
}

// The cheapest way: the volume keeps one set of data for both files.
int32_t TCopyWriter::ShareData(File& file, bool& isShared) {
  TCopyItem& item = *file.item;
  const SourceItem& source = *item.source;
  const int copy = file.made.Descriptor();
  if (item.resolution == Resolution::ClientClone || item.resolution == Resolution::ClientChanges) {
    ReachedItem given;
    if (const int32_t status = item.given->Reach(given)) return LogFailure(item, status);
    const bool onlyChanges = item.resolution == Resolution::ClientChanges;
    if (ShareDataOf(given.place(), copy) == kNoError) {
      // With ClientChanges the shared data is just the base. CopyPiece still has to write the
      // source's extents over it, so the file is not whole yet.
      isShared = !onlyChanges;
      if (isShared) fProgress.AddDone(source.status.size);
      return 0;
    }
    // Some files never share their data. A part may have arrived.
    OpenFile data;
    ErrorNumber error = Files::SetSize(copy, 0);
    if (!error && onlyChanges)
      error = Files::OpenRegularFile(given.place(), Files::Access::Read, Files::Links::RefuseLast,
                                     data);
    if (!error && onlyChanges) error = Files::CopyData(data.descriptor(), copy);
    if (error || onlyChanges) return TranslatePOSIXError(error, item.given->PathAsCStr());
    item.resolution = Resolution::Regular;
  }
  if (item.resolution == Resolution::CloneOfEarlier) {
    ReachedItem there;
    const EarlierCopies::Copy* const earlier = fEarlier.OfClone(source);
    // The earlier copy must be as the writer left it, or this file would take over data that
    // somebody has changed since.
    isShared = earlier && earlier->Reach(Root(), there) == kNoError &&
               earlier->IsUnchanged(there.status) && ShareDataOf(there.place(), copy) == kNoError;
    if (isShared) {
      fProgress.AddDone(source.status.size);
      return 0;
    }
    item.resolution = Resolution::Regular;
  }
  CopyRecord& record = fQueue.Record();
  if (!record.mayShareData) return 0;
  const ErrorNumber error = Files::ShareData(source.file.descriptor(), copy);
  // These two errors speak of the volumes and not of one file, so later files of this record do
  // not try again. Other errors leave sharing on.
  if (error == kENOTSUP || error == kEXDEV) record.mayShareData = false;
  isShared = error == kNoError;
  if (isShared) fProgress.AddDone(source.status.size);
  return 0;
}

int32_t TCopyWriter::RestoreClone(File& file, bool& isMade) {
  const SourceItem& source = *file.item->source;
  const EarlierCopies::Copy* const first = fEarlier.OfLink(source);
  if (!first || !fFamilies) return 0;
  Flags flags = kPostProcRestoredClone;
  // Restore chooses the action and calls this to carry it out. A result without an info tells it
  // that the action failed.
  const auto act = [&](ECloneRestoreAction action,
                       const TQkURLInfo::Ptr& restored) -> TCloneRestorationTable::Result {
    ReachedItem given;
    if (action == ECloneRestoreAction::RegularCopy) return {nullptr, kStatusNotFound};
    if (const int32_t status = restored->Reach(given)) return {nullptr, status};
    ErrorNumber error;
    if (action == ECloneRestoreAction::HardLink) {
      flags = kPostProcRestoredLink;
      error = file.made.Make(SpotFor(*file.item), ItemKind::File, [&](const Files::Place& place) {
        return Files::MakeHardLink(given.place(), place);
      });
    } else {
      if (!first->IsUnchanged(given.status)) return {nullptr, kStatusFileChanged};
      error = file.made.MakeFile(SpotFor(*file.item));
      if (!error) error = ShareDataOf(given.place(), file.made.Descriptor());
      // What was begun is dropped, so that the place is free for another way of making the file.
      if (error) file.made.Drop();
    }
    if (error) return {nullptr, TranslatePOSIXError(error, nullptr)};
    return InfoOf(source);
  };
  TQkURLInfo::Ptr firstInfo;
  const CopyRecord& record = fQueue.Record();
  record.destination->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(
      ZvString::withFileName(first->path), ZvString::withFileName(record.place.name), firstInfo);
  // If no way succeeds, isMade stays false and BeginFile copies the file as a regular one.
  isMade = firstInfo && fFamilies->Restore(*source.info, firstInfo, first->path, act) == 0;
  if (!isMade) return 0;
  return Finish(*file.item, file.made, flags);
}

int32_t TCopyWriter::CopyPiece() {
  File& file = *fFile;
  const SourceItem& source = *file.item->source;
  const int copy = file.made.Descriptor();
  int32_t status = 0;
  // An extent of 20 MiB takes three calls, of 8, 8 and 4 MiB. Then position equals its length, and
  // the next extent begins at 0. An empty file has no extents and is finished by the first call.
  if (file.extent < source.extents.size()) {
    const FileExtent& extent = source.extents[file.extent];
    const uint64_t offset = extent.fileOffset + file.position;
    uint64_t length = extent.length - file.position;
    if (extent.isHole()) {
      // In a new file a hole needs no work, since nothing is written there. Over the client's
      // older data it must be punched, or old bytes would show through.
      const bool holdsOldData = file.item->resolution == Resolution::ClientChanges;
      const ErrorNumber error = holdsOldData ? Files::PunchHole(copy, offset, length) : kNoError;
      status = TranslatePOSIXError(error, nullptr);
      fProgress.AddDone(length);
    } else {
      length = std::min(length, kPiece);
      uint64_t copied = 0;
      const ErrorNumber error =
          Files::CopyRange(source.file.descriptor(), copy, offset, length, copied);
      status = TranslatePOSIXError(error, nullptr);
      // The source ended before its extent did, so it has become shorter since it was examined.
      if (status == 0 && copied < length) status = kStatusFileChanged;
      // What arrived counts even on failure, so that CountSkipped adds only the rest.
      fProgress.AddWritten(copied);
    }
    file.position += length;
    if (file.position == extent.length) {
      ++file.extent;
      file.position = 0;
    }
  }
  if (status == 0 && file.extent == source.extents.size()) return FinishFile();
  if (status != 0) fFile.reset();
  return status;
}

int32_t TCopyWriter::WriteSpan(const CopySpan& span) {
  File& file = *fFile;
  fSubject = file.item->source;
  if (fQueue.Rules().checksums) {
    // The gap before a span is a hole and is summed as zeros. If 100 bytes are written and 50
    // bytes come at offset 300, 200 zeros and then the 50 bytes go in, and written becomes 350.
    // Spans must come in rising order without overlap, as the subtraction is unsigned.
    ChecksumComputeZeros(span.offset - file.written, file.checksum);
    ChecksumComputeBuffer(span.bytes, file.checksum);
  }
  const ErrorNumber error = Files::Write(file.made.Descriptor(), span.offset, span.bytes);
  if (error) {
    fIsDraining = !span.isLast;
    fFile.reset();
    return TranslatePOSIXError(error, nullptr);
  }
  fProgress.AddDone(span.offset - file.written);
  fProgress.AddWritten(span.bytes.size());
  file.written = span.offset + span.bytes.size();
  return span.isLast ? FinishFile() : 0;
}

int32_t TCopyWriter::FinishFile() {
  // Taken out of fFile first, so that no return below leaves the file open for the next item.
  File file = std::move(*fFile);
  fFile.reset();
  const TCopyItem& item = *file.item;
  const SourceItem& source = *item.source;
  const bool hasHoles =
      std::ranges::any_of(source.extents, [](const auto& extent) { return extent.isHole(); });
  const bool isClients = item.resolution == Resolution::ClientClone;
  const bool onlyChanges = item.resolution == Resolution::ClientChanges;
  // A hole at the end is never written. With data up to 4096 and a size of 10000, the copy would
  // end at 4096 without SetSize. Older data from the client may also be longer than the source and
  // is cut here.
  if (!isClients && (hasHoles || onlyChanges)) {
    if (HasChanged(source)) return kStatusFileChanged;
    if (const ErrorNumber error = Files::SetSize(file.made.Descriptor(), source.status.size))
      return TranslatePOSIXError(error, nullptr);
  }
  // The spans stop at the last data, so a hole behind it is counted now.
  if (item.road == DataRoad::Spans) fProgress.AddDone(source.status.size - file.written);
  // What the client supplies was never read.
  if (fQueue.Rules().checksums && !isClients && !onlyChanges) AddChecksum(file);
  fProgress.AddDone(source.forkSize());
  const int32_t status = Finish(item, file.made);
  if (status == 0) fCheckpoints.TakeIfDue();
  return status;
}

void TCopyWriter::AddChecksum(File& file) {
  const SourceItem& source = *file.item->source;
  uint32_t checksum = 0;
  const bool hasData =
      std::ranges::any_of(source.extents, [](const auto& extent) { return !extent.isHole(); });
  // Data copied between descriptors never passed through the running checksum, so the source is
  // read for it. Contents and spans were summed as they came, and a file that is all hole needs
  // only zeros.
  if (file.item->road == DataRoad::FromSource && hasData) {
    // Without a checksum the attribute is left off, and the file still counts as copied.
    if (!ChecksumComputeForFileDescriptor(source.file.descriptor(), checksum)) return;
  } else {
    if (source.status.size > file.written)
      ChecksumComputeZeros(source.status.size - file.written, file.checksum);
    for (const auto& [name, value] : source.carried.attributes) {
      if (name == Files::kResourceForkName) ChecksumComputeBuffer(value, file.checksum);
    }
    checksum = file.checksum.checksum;
  }
  Files::WriteAttribute(file.made.Descriptor(), ChecksumXattrName(),
                        {reinterpret_cast<const uint8_t*>(&checksum), sizeof checksum});
}

// -- Finished items

int32_t TCopyWriter::Finish(const TCopyItem& item, NewItem& made, Flags flags) {
  const CopyRules& rules = fQueue.Rules();
  const SourceItem& source = *item.source;
  const bool isKept = item.keepsMetadata && made.IsLent();
  if (!isKept) {
    // A root has no folder around it that could pass anything on, so it gets an empty value.
    std::optional<FolderGifts> ofRoot;
    const int32_t status = made.Finish(source, rules, fQueue.Record(),
                                       fFolders.empty() ? ofRoot : fFolders.back().gifts);
    // Here the item itself is finished and only something beside it remains. That is noted, and
    // the item counts as a success.
    if (status == kStatusNotDeleted) {
      fQueue.NoteLeftover();
    } else if (status != 0) {
      return status;
    }
  } else {
    // The date that it has in common with its source, before something came into it.
    Files::SetTimes(made.Descriptor(), source.status.accessed, source.status.modified);
  }
  // Later links and clones look up their first copy here. What the client supplied is left out, as
  // it need not hold the source's data.
  if (item.type == CopyItemType::File && !IsSupplied(item.resolution))
    fEarlier.Add(source, made.Made());
  if (IsSupplied(item.resolution)) {
    fQueue.LeaveOut(source);
  } else if (rules.moved) {
    // Reached only after a successful finish, so a source whose copy failed is not listed as
    // moved.
    rules.moved->Add(source.path, source.status);
  }
  fProgress.AddItem(source.isShown);

  TOperationReporter& reporter = fQueue.Reporter();
  const bool wantsPost = reporter.WantsPost() && !isKept;
  // The root goes on even when nobody wants the callback, because its lock is flushed below.
  if (!wantsPost && !source.isRoot()) return 0;
  const TQkURLInfo::Ptr info = InfoOf(source);
  info->SetIsInPackage(source.isInPackage());
  if (source.isInPackage()) flags |= kPostProcInPackage;
  if (wantsPost) reporter.OperationPost(source.info, info, flags);
  if (source.isRoot()) reporter.FlushRootLock(info);
  return 0;
}

// -- Places

int TCopyWriter::Root() const {
  return fFolders.empty() ? -1 : fFolders.front().made.Descriptor();
}

NewItem::Spot TCopyWriter::SpotFor(const TCopyItem& item) const {
  CopyRecord& record = fQueue.Record();
  const RootPlace& root = record.place;
  // What the client has moved here was not made by the copy.
  MadeItems* const made = item.resolution == Resolution::ClientMove ? nullptr : &record.made;
  // The root goes where the record says and under the name given there. Other items keep the
  // source's name and need an open folder around them.
  if (item.source->isRoot()) return {root.folder.descriptor(), root.name, root.existing, made};
  return {fFolders.back().made.Descriptor(), item.source->name, item.existing, made};
}

// The item is in the innermost open folder, or is that itself: also one that could not be made.
const TQkURLInfo::Ptr& TCopyWriter::FolderAround(const SourceItem& item) const {
  // With the root and a folder A open, a file in A gets A's info, but A itself gets the root's, as
  // its own entry is not counted. For the root no level is left, and the record's destination is
  // used.
  const bool isOpen = !fFolders.empty() && fFolders.back().item->source.get() == &item;
  const size_t levels = fFolders.size() - (isOpen ? 1 : 0);
  return levels > 0 ? fFolders[levels - 1].info : fQueue.Record().destination;
}

TQkURLInfo::Ptr TCopyWriter::InfoOf(const SourceItem& source) const {
  const auto info = std::make_shared<TQkURLInfo>();
  // Built from the folder and the name without fetching, since BeginFolder asks for it before the
  // folder exists.
  info->Initialize(FolderAround(source).get(), ZvString::withFileName(source.name),
                   /*fetch=*/false);
  return info;
}

void TCopyWriter::ReportStatus(bool isFinal) {
  // There is no subject until the first item with a source has come, and the destructor may get
  // here before that.
  if (!fSubject || !fQueue.Reporter().WantsStatus()) return;
  fProgress.Report(fSubject->info, InfoOf(*fSubject), isFinal);
}
