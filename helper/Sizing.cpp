// Finds out for the client what an item takes at its destination, and what its copy will run into.
#include "copyengine/clones/CloneCache.h"
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "fsaccess/walking/OperationSizer.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

namespace {

using Totals = TOperationSizer::Totals;

constexpr OperationConflict kHasNamesake = kConflictNameTaken | kConflictRestoredNameTaken;

// Of the records before this one.
Totals TotalsBefore(const TJob& job) {
  Totals totals;
  totals.fLogicalBytes = job.Get(kLogicalBytesTotal);
  totals.fPhysicalBytes = job.Get(kPhysicalBytesTotal);
  totals.fFSItems = job.Get(kFSItemsTotal);
  totals.fUserVisibleItems = job.Get(kUserVisibleItemsTotal);
  return totals;
}

void Reply(VrelMessage& reply, const TMergeCounts& merge) {
  reply.set(kSourceNewerCount, merge.sourceNewerConflictsCount)
      .set(kOnlyInSourceCount, merge.sourceItemsNotInDestinationCount)
      .set(kDestinationNewerCount, merge.destinationNewerConflictsCount)
      .set(kDestinationNewerBytes, merge.destinationNewerConflictsBytes)
      .set(kOnlyInDestinationCount, merge.destinationItemsNotInSourceCount)
      .set(kMatchedCount, merge.matchedFilesCount)
      .set(kMatchedBytes, merge.matchedFilesBytes)
      .set(kOtherMetadataCount, merge.diffMetaDataFilesCount)
      .set(kMergeDelta, merge.physicalDelta)
      .set(kFirstSourceConflict, merge.firstSourceConflictPath.Str())
      .set(kFirstDestinationConflict, merge.firstDestinationConflictPath.Str());
}

class TSizing {
 public:
  explicit TSizing(TJob& job) : fJob(job), fBefore(TotalsBefore(job)) {}

  int32_t Run();

 private:
  int32_t FindItems();
  int32_t SizeSource();
  int32_t SizeNamesake();
  void Report(const TQkURLInfo& item, const Totals& totals, bool isFinal);

  OperationConflict KnownConflicts() const {
    return static_cast<OperationConflict>(fJob.Get(kConflicts));
  }

  TJob& fJob;
  const Totals fBefore;
  Totals fTotals = fBefore;
  int64_t fFreed = fJob.Get(kConflictPhysicalDelta);
  TQkURLInfo::Ptr fSource;
  TQkURLInfo::Ptr fFolder;    // null without a destination
  TQkURLInfo::Ptr fNamesake;  // that the item may replace, or go into
  uint32_t fLastReport = 0;
};

// The totals are in the reply whatever happens, since the client takes them for its own.
int32_t TSizing::Run() {
  int32_t status = FindItems();
  if (status == kStatusOK) status = SizeSource();
  if (status == kStatusOK && fNamesake) status = SizeNamesake();
  fJob.reply.set(kUserVisibleItemsCompleted, fTotals.fUserVisibleItems)
      .set(kItemsCompleted, fTotals.fFSItems)
      .set(kLogicalBytesTotal, fTotals.fLogicalBytes)
      .set(kPhysicalBytesTotal, fTotals.fPhysicalBytes)
      .set(kConflictPhysicalDelta, fFreed);
  return status;
}

int32_t TSizing::FindItems() {
  fSource = std::make_shared<TQkURLInfo>();
  if (const int32_t status = fSource->Initialize(fJob.Get(kSourcePath).c_str())) return status;
  if (fJob.Get(kDestinationPath).empty()) return kStatusOK;
  fFolder = std::make_shared<TQkURLInfo>();
  if (const int32_t status = fFolder->Initialize(fJob.Get(kDestinationPath).c_str())) return status;
  // Without a conflict, what has the name is the placeholder of the copy.
  const TString name = fJob.Text(kTargetName);
  if (HasAny(KnownConflicts(), kHasNamesake))
    fFolder->ItemExists(name.IsEmpty() ? fSource->Name() : name, fNamesake);
  return kStatusOK;
}

int32_t TSizing::SizeSource() {
  VolumeInfoRecord volume;
  (fFolder ? *fFolder : *fSource).GetVolumeInfoRecord(volume);
  const int64_t type = fJob.Get(kRequestedOperation);
  const bool isMove =
      type == kOperationMove || type == kOperationForcedMove || type == kOperationPutBack;
  // The counterparts are found by the names of the sources.
  const bool canMerge = fJob.Get(kCanMerge) && fNamesake && fNamesake->IsDirectory() &&
                        fNamesake->Name() == fSource->Name();
  TCloneCache clones(/*keepRecords=*/false);
  TCopyChecks checks(
      fSource, {.destination = fFolder,
                .merge = canMerge,
                .clones = volume.flags & VolumeInfoRecord::kSupportsCloning ? &clones : nullptr,
                .checkSourceWritable = isMove,
                .checkLocks = isMove,
                .exactDates = fFolder && TQkURLInfo::CanPreserveDatesExactly(fSource, fFolder)});
  TOperationSizer sizer(
      {.fSource = fSource,
       .fBlockSize = volume.blockSize,
       .fRecordHardLinks = (volume.flags & VolumeInfoRecord::kSupportsHardLinks) != 0,
       .fCancelHandler = [this] { return fJob.client.CancelRequested(); },
       .fProgressHandler = [this](const TQkURLInfo& item, const Totals& totals,
                                  bool isFinal) { Report(item, totals, isFinal); }});
  sizer.SetCopyChecks(&checks);
  sizer.ComputeSizeWithTimeout(0);
  if (sizer.Status() != kStatusOK) return sizer.Status();
  fTotals.Add(sizer.RunningTotals());
  // The first two say that there is something to merge with.
  const OperationConflict conflicts = checks.Conflicts() | (KnownConflicts() & kHasNamesake);
  fJob.reply.set(kMaxFileSize, static_cast<uint64_t>(checks.LargestFile()))
      .set(kConflicts, static_cast<int64_t>(conflicts))
      .set(kMergeAllowed, checks.IsMerging());
  if (checks.IsMerging()) Reply(fJob.reply, checks.Merge());
  return kStatusOK;
}

// What is free again once the item is replaced.
int32_t TSizing::SizeNamesake() {
  Totals totals;
  const int32_t status = TOperationSizer::SizeItem(
      fNamesake->URL(), /*destination=*/nullptr, /*skip=*/nullptr,
      [this] { return fJob.client.CancelRequested(); }, totals);
  if (status == kStatusCancelled) return status;
  AddUpToLimit(fFreed, totals.fPhysicalBytes);
  return kStatusOK;
}

void TSizing::Report(const TQkURLInfo& item, const Totals& totals, bool isFinal) {
  const uint32_t now = TTime::TickCount();
  if (!isFinal && now - fLastReport < fJob.Get(kStatusInterval)) return;
  fLastReport = now;
  Totals all = fBefore;
  all.Add(totals);
  fJob.client.Send(Named(kSizerUpdate)
                       .set(kCurrentName, item.Name().Str())
                       .set(kBytesCompleted, all.fLogicalBytes)
                       .set(kUserVisibleItemsCompleted, all.fUserVisibleItems)
                       .set(kItemsCompleted, all.fFSItems)
                       .set(kForceReport, isFinal));
}

}  // namespace

int32_t SizeItem(TJob& job) {
  return TSizing(job).Run();
}
