#include "fsaccess/walking/OperationSizer.h"

#include <limits>

#include "foundation/StatusTranslation.h"
#include "foundation/Time.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "tamsket/Status.h"

namespace {

constexpr double kCompressed = 0.48;

// These say nothing of the item. Without what it holds, the totals would be wrong.
bool IsShortage(int32_t status) {
  return status == kStatusTooManyOpenFiles || status == kStatusNoMemory;
}

}  // namespace

void TOperationSizer::Totals::Add(const Totals& more) {
  AddUpToLimit(fLogicalBytes, more.fLogicalBytes);
  AddUpToLimit(fPhysicalBytes, more.fPhysicalBytes);
  AddUpToLimit(fEstimatedBytes, more.fEstimatedBytes);
  fFSItems += more.fFSItems;
  fUserVisibleItems += more.fUserVisibleItems;
  fFolders += more.fFolders;
  fSkippedItems += more.fSkippedItems;
}

int32_t TOperationSizer::SizeItem(QkURLRef item, QkURLRef destination, SkipFilter skip,
                                  CancelHandler cancel, Totals& totals) {
  if (!item) return kStatusNoValue;
  // The caller's URL may remember the item as it once was.
  TRef<QkErrorRef> error;
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(item, &error);
  if (!url) return TranslateQkError(error.get());
  const auto source = std::make_shared<TQkURLInfo>();
  if (const int32_t status = source->Initialize(url.get(), /*fetch=*/true, /*full=*/true))
    return status;

  // A destination that does not exist yet says nothing about its volume.
  VolumeInfoRecord volume;
  if (!destination || TQkURLInfo::GetVolumeInfoRecord(destination, volume) != kStatusOK)
    source->GetVolumeInfoRecord(volume);

  TOperationSizer sizer(
      {.fSource = source,
       .fBlockSize = volume.blockSize,
       .fRecordHardLinks = (volume.flags & VolumeInfoRecord::kSupportsHardLinks) != 0,
       .fContinueOnErrors = TQkURLInfo::GetUserID() != 0,
       .fSkipFilter = std::move(skip),
       .fCancelHandler = std::move(cancel)});
  sizer.ComputeSizeWithTimeout(0);
  if (sizer.Status() == kStatusOK) totals = sizer.RunningTotals();
  return sizer.Status();
}

bool TOperationSizer::ComputeSizeWithTimeout(uint64_t limit) {
  TQkURLInfo& source = *fParams.fSource;
  fShownItem = fParams.fSource;
  ReportProgress(/*isFinal=*/false);
  if (source.IsDirectory() && fCompanion) fCompanion->NewIteration(source);

  TDeepQkURLIterator::Options options = {
      .keys = TQkURLInfo::GetSizerPropertyKeys(),
      .hardLinks = fParams.fRecordHardLinks ? &fHardLinks : nullptr,
      .kind = CopyOperationKind::Sizing};
  if (fChecks) {
    options.keys = TQkURLInfo::GetBasicInfoPropertyKeys();
    options.childrenFullPrefetch = true;
    options.clones = fChecks->Wanted().clones;
    options.destination = fChecks->Wanted().destination;
    options.mapToDestination = options.merge = fChecks->IsMerging();
  }
  fIterator.emplace(source, std::move(options));
  const TQkURLInfo::Ptr counterpart =
      fChecks && fChecks->IsMerging() ? fIterator->MapSourceToDestination(source) : nullptr;
  TDeepQkURLIterator::Step first;
  first.destinationMatch = counterpart;
  Count(fParams.fSource, first);
  const bool hasMore = source.IsDirectory() && SizeItems(fChecks ? 0 : limit);
  ReportProgress(/*isFinal=*/true);
  return hasMore;
}

bool TOperationSizer::ResumeSizing(uint64_t limit) {
  const bool hasMore = SizeItems(limit);
  ReportProgress(/*isFinal=*/true);
  return hasMore;
}

bool TOperationSizer::SizeItems(uint64_t limit) {
  const uint64_t start = TTime::MicrosecondsSinceStartup();
  for (;;) {
    const StAutoreleaseScope scope;
    const bool hasMore = SizeNextItem();
    if (fParams.fCancelHandler && fParams.fCancelHandler()) {
      fStatus = kStatusCancelled;
      return false;
    }
    if (!hasMore) return false;
    if (limit != 0 && TTime::MicrosecondsSinceStartup() - start > limit) return true;
  }
}

bool TOperationSizer::SizeNextItem() {
  TDeepQkURLIterator::Step step;
  const int32_t status = fIterator->Next(fItem, step);
  if (fChecks && step.unmatchedDestination)
    fChecks->NoteUnmatched(*step.unmatchedDestination, step.unmatchedCount);
  if (fCompanion) {
    if (status == kStatusDataless) fCompanion->SetContainsDatalessFolders();
    for (int level = 0; level < step.popped; ++level) fCompanion->FinishIteration();
  }
  if (status == kStatusEndOfWalk) return false;
  if (status != kStatusOK) {
    // A folder may have been removed since it was listed.
    if (status == kStatusNotFound) return true;
    if (fParams.fContinueOnErrors && !IsShortage(status)) return true;
    fStatus = status;
    return false;
  }
  if (ShouldSkip()) {
    ++fTotals.fSkippedItems;
    // Another link to a file that is left out here counts in full.
    if (!step.isRepeatedHardlink) fHardLinks.erase(fItem->GetObjectIdentifier());
    if (step.pushed > 0) fIterator->PopIterator();
    return true;
  }

  const bool isCounted = step.pushed > 0 && fCompanion && fCompanion->NewIteration(*fItem);
  if (!isCounted) Count(fItem, step);
  if (fItem->IsDirectory() && !fItem->IsPackage() && fItem->IsDataless()) {
    fContainsDatalessFolders = true;
    if (fCompanion) fCompanion->SetContainsDatalessFolders();
  }
  if (isCounted) {
    fIterator->PopIterator();
    fCompanion->FinishIteration();
  }
  return true;
}

bool TOperationSizer::ShouldSkip() const {
  if (!fParams.fSkipFilter) return false;
  return fParams.fSkipFilter(fItem->URL(), fIterator->CurrentContainerInfo()->URL()) ||
         (fItem->IsDirectory() && fItem->IsTrash());
}

void TOperationSizer::Count(const TQkURLInfo::Ptr& item, const TDeepQkURLIterator::Step& step) {
  const bool isClone = step.isKnownClone && fChecks && !fChecks->Wanted().countSeenClones;
  const int64_t size = AccumulateSize(*item, step.isRepeatedHardlink || isClone);
  if (fChecks && !(item->IsDirectory() && item->IsTrash())) {
    const bool isInPackage = item != fParams.fSource && fIterator->IsInPackage();
    fChecks->Check(*item, isInPackage, size, step.destinationMatch);
  }
  if (!fParams.fProgressHandler) return;
  if (item->IsVisible() && !fIterator->IsInPackage())
    fShownItem = std::make_shared<TQkURLInfo>(*item);
  ReportProgress(/*isFinal=*/false);
}

void TOperationSizer::ReportProgress(bool isFinal) const {
  if (!fParams.fProgressHandler) return;
  Totals totals = fTotals;
  if (fChecks && fChecks->IsResuming()) {
    const TMergeCounts& merge = fChecks->Merge();
    AddUpToLimit(totals.fLogicalBytes, -merge.destinationNewerConflictsBytes);
    AddUpToLimit(totals.fLogicalBytes, -merge.matchedFilesBytes);
    totals.fUserVisibleItems -= merge.matchedFilesCount + merge.destinationNewerConflictsCount;
  }
  fParams.fProgressHandler(*fShownItem, totals, isFinal);
}

int64_t TOperationSizer::AccumulateSize(TQkURLInfo& item, bool isSeen) {
  const bool isOutOfSight = fIterator->IsInPackage() || fIterator->IsInsideInvisible();
  if (!isOutOfSight && item.IsVisible()) ++fTotals.fUserVisibleItems;
  ++fTotals.fFSItems;
  if (item.IsDirectory()) {
    if (!isSeen && !item.IsTrash()) ++fTotals.fFolders;
    return 0;
  }
  if (isSeen) return 0;

  _QkURLFilePropertyValues sizes;
  uint64_t known = 0;
  TQkURLInfo::CopyPropertyValues(
      item.URL(), kResourceValueDataSize | kResourceValueDataAllocatedSize | kResourceValueForkSize,
      known, &sizes);
  const int64_t data = item.IsFault() && !item.IsDataless() && !OstrelDriveYBFSEnabled()
                           ? item.SablewickLogicalSize()
                           : static_cast<int64_t>(sizes.dataSize);
  const auto fork = static_cast<int64_t>(sizes.forkSize);
  Totals found;
  if (data > 0) {
    // A copy has its own holes and compression, if any.
    const int64_t taken = fChecks ? data : static_cast<int64_t>(sizes.dataAllocatedSize);
    const auto estimated = item.IsCompressed() ? static_cast<int64_t>(kCompressed * data) : data;
    found.Add(
        {.fLogicalBytes = data, .fPhysicalBytes = Rounded(taken), .fEstimatedBytes = estimated});
  }
  if (fork > 0)
    found.Add({.fLogicalBytes = fork, .fPhysicalBytes = Rounded(fork), .fEstimatedBytes = fork});
  fTotals.Add(found);
  if (fChecks) fChecks->NoteFileSize(std::max(data, fork));
  return found.fPhysicalBytes;
}

// Down where rounding up would overflow.
int64_t TOperationSizer::Rounded(int64_t size) const {
  const auto block = static_cast<int64_t>(fParams.fBlockSize);
  if (block <= 0) return 0;
  const bool overflows = size > std::numeric_limits<int64_t>::max() - block;
  return (overflows ? size : size + block - 1) / block * block;
}
