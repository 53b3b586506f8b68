/*
 * Finds the sizes of one folder for a run and records them on the folder's node. SizeFolder builds
 * a fresh URL info from the node's record, and Start walks it in one or two slices: the first on
 * the calling thread, the rest in the block given to ContinueLater. Both ways end in Complete,
 * which records the totals before it tells the run, so whoever hears of the end finds them on the
 * node.
 */
#include "fsinfo/sizing/FSInfoSizer.h"

#include <utility>

#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"

namespace {

// Null for a record whose folder cannot be walked.
TQkURLInfo::Ptr FolderToWalk(const TFSInfo& record) {
  if (record.IsVirtual() || !record.IsContainer() || record.IsDataless() ||
      record.IsSablewickFault())
    return nullptr;
  const TRef<QkURLRef> url = record.QkURL();
  if (!url) return nullptr;
  // The record's own URL keeps old values, and must not be written through.
  const TRef<QkURLRef> freshURL = ZvURL::fileURL(url->path().get(), /*isDirectory=*/true);
  const auto folder = std::make_shared<TQkURLInfo>();
  const int32_t status = folder->Initialize(freshURL.get(), /*fetch=*/true, /*full=*/false);
  return status == kStatusOK ? folder : nullptr;
}

}  // namespace

void TFSInfoSizer::SizeFolder(std::shared_ptr<ISizingRun> run, uint64_t timeLimit) {
  const TQkURLInfo::Ptr folder = FolderToWalk(*run->Folder()->Record());
  VolumeInfoRecord volume;
  if (!folder || folder->GetVolumeInfoRecord(volume) != kStatusOK)
    return run->Finished(kStatusOK, std::nullopt);
  // Start calls shared_from_this, so the sizer must be made by make_shared. This pointer lasts
  // only for the call; after that the waiting block keeps the sizer alive.
  std::make_shared<TFSInfoSizer>(std::move(run), folder, volume.blockSize)->Start(timeLimit);
}

TFSInfoSizer::TFSInfoSizer(std::shared_ptr<ISizingRun> run, TQkURLInfo::Ptr folder,
                           uint64_t blockSize)
    : fRun(std::move(run)),
      fNode(fRun->Folder()),
      fSizer({.fSource = folder,
              .fBlockSize = blockSize,
              .fRecordHardLinks = folder->IsPackage(),
              .fCancelHandler = [this] { return fRun->IsCanceled(); }}) {
  // A package is sized as one block.
  if (fRun->IsSynchingAppropriate() && !folder->IsPackage())
    fSizer.SetCompanion(&fCompanion.emplace(fNode, fSizer.RunningTotals()));
}

void TFSInfoSizer::Start(uint64_t timeLimit) {
  const uint64_t start = TTime::MicrosecondsSinceStartup();
  const bool hasMore = fSizer.ComputeSizeWithTimeout(timeLimit);
  const uint64_t firstSlice = TTime::MicrosecondsSinceStartup() - start;
  // Without a pause these totals replace whatever is there. After one, others may have been
  // recorded while the rest was waiting, and those stay.
  if (!hasMore) return Complete(ISizedFolder::Overtaken::kReplace, firstSlice);

  fRun->ContinueLater([self = shared_from_this(), firstSlice] {
    const uint64_t resumed = TTime::MicrosecondsSinceStartup();
    self->fSizer.ResumeSizing(0);
    // The wait between the slices is not counted: 200 before it, then a slice from 5000 to 5300,
    // give 200 + 5300 - 5000 = 500.
    self->Complete(ISizedFolder::Overtaken::kDrop,
                   firstSlice + TTime::MicrosecondsSinceStartup() - resumed);
  });
}

void TFSInfoSizer::Complete(ISizedFolder::Overtaken overtaken, uint64_t duration) {
  // A walk that failed leaves the folder's node as it was.
  if (fSizer.Status() != kStatusOK) return fRun->Finished(fSizer.Status(), std::nullopt);
  fNode->RecordTotals(TotalsSince(fSizer.RunningTotals()), fSizer.ContainsDatalessFolders(),
                      overtaken);
  fRun->Finished(kStatusOK, duration);
}
