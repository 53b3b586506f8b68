// Copying and moving items for the client: "ChildCreateLock" and "RunCopyMoveOperation".
//
// An item goes only to a free name, to the placeholder that the helper has made there, or, when the
// client merges, into a folder of that name.
#include "copyengine/CopyReader.h"
#include "copyengine/MovedSources.h"
#include "copyengine/Overlap.h"
#include "copyengine/Placeholder.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ResumableCopies.h"
#include "fsaccess/items/TrustMark.h"
#include "helper/CopyReporter.h"
#include "helper/CopyRights.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"
#include "platform/files/FileData.h"

using namespace HelperProtocol;

namespace {

// One copy or move of one item, used for a single Run. The steps build on each other: FindItems
// fills the record and finds a placeholder, CheckPlace and CheckIsAllowed refuse what cannot go
// well, TakePlace readies the name, and only then Copy writes. A move ends with RemoveSource.
class TItemCopy {
 public:
  explicit TItemCopy(TJob& job)
      : fJob(job),
        fType(static_cast<OperationType>(job.Get(kRequestedOperation))),
        fOptions(job.Get(kMoveCopyOptions)) {}

  int32_t Run();

 private:
  int32_t FindItems();
  int32_t CheckPlace();
  int32_t CheckIsAllowed();
  bool IsSourceLocked() const;
  int32_t TakePlace();
  int32_t Copy(MovedSources* moved);
  int32_t RemoveSource(MovedSources& moved) const;

  // Compares with the whole option, so that one made of several bits counts only when all of them
  // are set.
  bool Has(MoveCopyOption option) const { return (fOptions & option) == option; }
  bool IsMove() const { return fType == kOperationForcedMove || fType == kOperationPutBack; }
  CopyRules Rules(MovedSources* moved) const;

  TJob& fJob;
  const OperationType fType;
  const int64_t fOptions;
  TQkURLInfo::Ptr fSource;
  ReachedItem fReached;
  TQkURLInfo::Ptr fPlaceholder;         // null when none has the name
  std::optional<FileStatus> fExisting;  // whatever has it
  // Copy gives it away to the reader, so it is null afterwards.
  std::unique_ptr<CopyRecord> fRecord = std::make_unique<CopyRecord>();
  bool fHasRoot = false;  // the copy stands
};

// Each step runs only if those before it succeeded, and the first failure is the result.
int32_t TItemCopy::Run() {
  if (!IsMove() && fType != kOperationCopy) return kStatusNoOperation;
  int32_t status = FindItems();
  if (status == kStatusOK) status = CheckPlace();
  if (status == kStatusOK) status = CheckIsAllowed();
  if (status == kStatusAccessDenied && fPlaceholder)
    fJob.state.placeholders.Remove(fPlaceholder);  // in the way of whoever does it instead
  if (status == kStatusOK) status = TakePlace();
  if (status == kStatusOK) status = fRecord->Prepare();
  if (status != kStatusOK) return status;

  // From here on data is written, so a later denial must not make somebody with more rights start
  // all over.
  fJob.MustNotBeRepeated();
  if (!IsMove()) return Copy(/*moved=*/nullptr);
  // Open from before the first write, so that no error of the disk is missed at the end.
  OpenFile folder;
  if (const ErrorNumber error = Files::OpenFolder(
          Files::DescriptorPath(fRecord->place.folder.descriptor()), Files::Links::Follow, folder))
    return TranslatePOSIXError(error, fRecord->destination->PathAsCStr());
  // Has to outlive Copy: the rules of the queue point to it, and RemoveSource needs what it has
  // gathered.
  MovedSources moved(folder.descriptor());
  status = Copy(&moved);
  // The source goes only after a copy without error whose root is whole; otherwise it stays
  // untouched.
  return status == kStatusOK && fHasRoot ? RemoveSource(moved) : status;
}

int32_t TItemCopy::FindItems() {
  CopyRecord& record = *fRecord;
  record.destination = std::make_shared<TQkURLInfo>();
  int32_t status = record.destination->Initialize(fJob.Get(kDestinationPath).c_str());
  if (status == kStatusOK) status = record.destination->ReachAsFolder(record.place.folder);
  if (status != kStatusOK) return status;
  const std::string path = fJob.Get(kSourcePath);
  std::string& name = record.place.name;
  name = fJob.Get(kTargetName);
  // The client may leave the name out: "/a/b" then gives "b", and a path without a slash gives
  // itself, since npos + 1 is 0.
  if (name.empty()) name = path.substr(path.rfind('/') + 1);
  FileStatus there;
  // fPlaceholder stays null for a free name and for an item that Find does not know as the
  // helper's own.
  if (Files::Status({record.place.folder.descriptor(), name}, there) == kNoError)
    fPlaceholder = fJob.state.placeholders.Find(name, there);

  // The record and this object share one TQkURLInfo, so the source is still at hand once the
  // reader has taken the record.
  fSource = record.source = std::make_shared<TQkURLInfo>();
  status = fSource->Initialize(path.c_str());
  return status == kStatusOK ? fSource->Reach(fReached) : status;
}

// Decides by what already has the name. FindOverlap also fills fExisting, on which everything
// below it rests. The order of the checks matters: a merge that lacks one of its two folders gets
// kStatusNoValue before the name can count as taken.
int32_t TItemCopy::CheckPlace() {
  const RootPlace& place = fRecord->place;
  Overlap overlap;
  if (const ErrorNumber error =
          FindOverlap(fReached, place.folder.descriptor(), place.name, overlap, fExisting))
    return TranslatePOSIXError(error, fRecord->destination->PathAsCStr());
  if (overlap == Overlap::LiesInsideSource) return kStatusInsideItself;
  const bool areFolders =
      fReached.status.kind == ItemKind::Folder && fExisting && fExisting->kind == ItemKind::Folder;
  // Merging a folder into a file, or into a name that is still free, ends here.
  if (Has(kCopyMerges) && !areFolders) return kStatusNoValue;
  if (overlap != Overlap::None) return kStatusExists;
  if (Has(kCopyMerges) || !fExisting) return kStatusOK;
  // Somebody may have saved a file there.
  const bool isUnused = fExisting->kind != ItemKind::File || fExisting->size == 0;
  if (fPlaceholder && isUnused) return kStatusOK;
  // A placeholder made with more rights is no obstacle to whoever made it, so the answer is a
  // denial and not a taken name.
  return fJob.state.IsElevatedPlaceholder(*fExisting) ? kStatusAccessDenied : kStatusExists;
}

int32_t TItemCopy::CheckIsAllowed() {
  // Comes before the shortcut for root, because a lock holds root back as well.
  if (IsMove() && IsSourceLocked()) return kStatusItemLocked;
  if (TQkURLInfo::GetUserID() == 0) return kStatusOK;
  const RootPlace& place = fRecord->place;
  const int folder = place.folder.descriptor();
  OpenFile merged;
  // New items land in the merged folder, so its rights count and not those of the folder around
  // it. If it cannot be held, merged stays empty and the outer folder is checked.
  if (Has(kCopyMerges)) Files::HoldFolder({folder, place.name}, Files::Links::RefuseLast, merged);
  const After after = IsMove() ? After::RemoveSource : After::KeepSource;
  // Only root can give items to others.
  int32_t status = Has(kCopyKeepsOwners)
                       ? kStatusAccessDenied
                       : CheckRights(fReached, merged ? merged.descriptor() : folder, after);
  // The walk through a folder pays off only if somebody may authenticate. Otherwise an item closed
  // to the user comes up during the copy, and ReportError asks the client about it.
  const bool mayAskForMore = fJob.Get(kNeedsAuthentication) || fJob.state.mayAuthenticate;
  if (status == kStatusOK && mayAskForMore && fReached.status.kind == ItemKind::Folder)
    status = CheckRightsInside(fSource, after, fJob.client);
  if (status != kStatusAccessDenied) return status;
  FileStatus destination;
  // Root would be refused on such a volume too, so the denial stands but nobody is to repeat the
  // job.
  if (IsClosedToRoot(fReached.status) ||
      (Files::Status(folder, destination) == kNoError && IsClosedToRoot(destination)))
    fJob.MustNotBeRepeated();
  return status;
}

// Or the folder that it would have to leave.
bool TItemCopy::IsSourceLocked() const {
  const std::string path = fJob.Get(kSourcePath);
  const std::string folder = FolderAround(path);
  // With kCopyDeletesLocked the lock of the item itself is passed over, and only its folder is
  // looked at, twice.
  const std::string& first = Has(kCopyDeletesLocked) ? folder : path;
  // The denial is just what RefusalOrLock starts from; all that counts is whether it finds a lock.
  return RefusalOrLock(kStatusAccessDenied, {first, folder}) == kStatusItemLocked;
}

int32_t TItemCopy::TakePlace() {
  CopyRecord& record = *fRecord;
  RootPlace& place = record.place;
  if (Has(kCopyMerges)) {
    place.existing = NewItem::Existing::Merge;
    const auto answer = static_cast<OperationResolution>(fJob.Get(kMergeResolution));
    // Without an answer from the client a merge is a plain one; kResolutionResume, for one, is
    // passed on as it is.
    record.resolution = answer == kResolutionNone ? kResolutionMerge : answer;
    return kStatusOK;
  }
  if (!fPlaceholder) return kStatusOK;
  // A file cannot turn into a link, so the placeholder makes way and the copy finds a free name.
  // If it cannot be removed, the name is taken.
  if (fExisting->kind != fReached.status.kind)  // such as that of a symlink
    return fJob.state.placeholders.Remove(fPlaceholder) == kStatusOK ? kStatusOK : kStatusExists;
  place.placeholder.emplace();
  const ErrorNumber error = place.placeholder->Adopt(
      {place.folder.descriptor(), place.name, place.existing, &record.made}, *fExisting,
      /*replacement=*/nullptr);
  return TranslatePOSIXError(error, record.destination->PathAsCStr());
}

CopyRules TItemCopy::Rules(MovedSources* moved) const {
  CopyRules rules;
  if (Has(kCopyKeepsPermissions)) rules.kind = CopyOperationKind::ExactPermissions;
  // Comes second, so that it wins when both options are set.
  if (Has(kCopyMigrates)) rules.kind = CopyOperationKind::BackupSet;
  rules.keepsOwners = Has(kCopyKeepsOwners);
  // Half a package is of no use, nor is half of what the source still holds.
  rules.keepsPartialResults = !moved && !fSource->IsPackage();
  rules.moved = moved;
  return rules;
}

int32_t TItemCopy::Copy(MovedSources* moved) {
  // What is needed of the record is fetched now, for Read takes it over.
  const int folder = fRecord->place.folder.descriptor();
  const TQkURLInfo::Ptr destination = fRecord->destination;
  const TString name = ZvString::withFileName(fRecord->place.name);
  const bool keepsHardLinks =
      fRecord->destinationVolume.flags & VolumeInfoRecord::kSupportsHardLinks;
  // Data can be shared only within one device, and only where the folder's volume can do it.
  const bool isCloning =
      fRecord->destinationStatus.device == fReached.status.device && Files::CanShareData(folder);
  TCopyReporter reporter(fJob, isCloning);
  TCopyQueue queue(reporter, Rules(moved));
  TCopyReader reader(queue, /*operationID=*/0,
                     {.keepsHardLinks = keepsHardLinks, .faults = FaultCopyPolicy::Refuse});
  // The writer has to run before the reader feeds it, and the result is final only after Finalize.
  reader.StartWriter();
  reader.Read(std::move(fRecord));
  reader.Finalize();

  fHasRoot = reporter.HasRoot();
  const int32_t status = queue.Result();
  TQkURLInfo root;
  // Looks for the item on the disk, since even a failed copy may have left a part of it there.
  const bool isThere =
      root.Initialize(destination.get(), name, /*fetch=*/true) == kStatusOK && root.URL();
  if (!fHasRoot) {
    if (isThere) ReportRoot(fJob, root, status == kStatusCancelled);
    return status;
  }
  // Set even when status is an error: the root stands, and the client has to know that.
  fJob.reply.set(kCompletedOperation, fType);
  // It is a real item now and must not be cleaned up as an unused placeholder.
  if (fPlaceholder) fJob.state.placeholders.Forget(fPlaceholder);
  if (isThere) ChangeTrustMark(root.Path(), fJob.Get(kApplyDoNotTranslocate), /*takes=*/false);
  return status;
}

int32_t TItemCopy::RemoveSource(MovedSources& moved) const {
  // The last chance to cancel: up to here nothing of the source has been removed, so it stays
  // whole.
  if (fJob.client.IsCancelled()) return kStatusCancelled;
  using Locked = MovedSources::Locked;
  const int32_t status =
      moved.Remove(*fSource, Has(kCopyDeletesLocked) ? Locked::Remove : Locked::Keep);
  // Also what was left out on purpose is still there, and its user has to know.
  ReachedItem left;
  // Remove can succeed and still leave items behind, so the disk is asked whether the source can
  // be reached.
  const bool isLeft = status == kStatusOK && fSource->Reach(left) == kStatusOK;
  return isLeft ? kStatusNotDeleted : status;
}

}  // namespace

int32_t CopyItem(TJob& job) {
  // Every early return reports that nothing was done; only Copy replaces this, once the root
  // stands.
  job.reply.set(kCompletedOperation, kOperationNone);
  return TItemCopy(job).Run();
}

int32_t CreatePlaceholder(TJob& job) {
  const auto source = std::make_shared<TQkURLInfo>();
  TQkURLInfo folder;
  int32_t status = source->Initialize(job.Get(kSourcePath).c_str());
  if (status == kStatusOK) status = folder.Initialize(job.Get(kParentPath).c_str());
  if (status != kStatusOK) return status;
  TQkURLInfo::Ptr made;
  FileStatus item;
  status = CreatePlaceholder(folder, source, job.Text(kNewName),
                             /*canGoOnLater=*/AreResumableCopiesActive(), made, item);
  // No further rights help against a locked folder, so the denial is replaced by a status that
  // says so.
  if (status == kStatusAccessDenied && folder.IsUserImmutable()) return kStatusFolderLocked;
  if (status != kStatusOK) return status;
  // Makes it known to FindItems, which lets a later copy go to this name.
  job.state.placeholders.Add(made);
  job.reply.set(kResultPath, made->Path().Str()).set(kResultIsClone, false);
  return kStatusOK;
}
