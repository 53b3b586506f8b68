#include "fsaccess/walking/OperationSizer.h"

#include <limits>

#include "foundation/StatusTranslation.h"
#include "foundation/Time.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "tamsket/Status.h"

namespace {

void AddUpToLimit(int64_t& total, int64_t size) {
  if (__builtin_add_overflow(total, size, &total)) total = std::numeric_limits<int64_t>::max();
}

// These say nothing of the item. Without what it holds, the totals would be wrong.
bool IsShortage(int32_t status) {
  return status == kStatusTooManyOpenFiles || status == kStatusNoMemory;
}

}  // namespace

void TOperationSizer::Totals::Add(const Totals& more) {
  AddUpToLimit(fLogicalBytes, more.fLogicalBytes);
  AddUpToLimit(fPhysicalBytes, more.fPhysicalBytes);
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
  if (source.IsDirectory() && fCompanion) fCompanion->NewIteration(source);
  AccumulateSize(source, /*isHardLinkSeen=*/false);
  if (!source.IsDirectory()) return false;

  fIterator.emplace(source, TDeepQkURLIterator::Options{
                                .keys = TQkURLInfo::GetSizerPropertyKeys(),
                                .hardLinks = fParams.fRecordHardLinks ? &fHardLinks : nullptr,
                                .kind = CopyOperationKind::Sizing});
  return ResumeSizing(limit);
}

bool TOperationSizer::ResumeSizing(uint64_t limit) {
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
    if (step.pushed > 0) fIterator->PopIterator();
    return true;
  }

  const bool isCounted = step.pushed > 0 && fCompanion && fCompanion->NewIteration(*fItem);
  if (!isCounted) AccumulateSize(*fItem, step.isRepeatedHardlink);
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

void TOperationSizer::AccumulateSize(TQkURLInfo& item, bool isHardLinkSeen) {
  const bool isOutOfSight =
      fIterator && (fIterator->IsInPackage() || fIterator->IsInsideInvisible());
  if (!isOutOfSight && item.IsVisible()) ++fTotals.fUserVisibleItems;
  ++fTotals.fFSItems;
  if (isHardLinkSeen) return;
  if (item.IsDirectory()) {
    if (!item.IsTrash()) ++fTotals.fFolders;
    return;
  }

  const int64_t data = item.IsFault() && !item.IsDataless() && !OstrelDriveYBFSEnabled()
                           ? item.SablewickLogicalSize()
                           : item.GetNumericalProperty(kQkURLFileSizeKey);
  if (data > 0) {
    const int64_t allocated = item.GetNumericalProperty(kQkURLFileAllocatedSizeKey);
    fTotals.Add({.fLogicalBytes = data, .fPhysicalBytes = Rounded(allocated)});
  }
  if (const int64_t fork = item.GetNumericalProperty(_kQkURLFileSizeOfResourceForkKey); fork > 0)
    fTotals.Add({.fLogicalBytes = fork, .fPhysicalBytes = Rounded(fork)});
}

// Down where rounding up would overflow.
int64_t TOperationSizer::Rounded(int64_t size) const {
  const auto block = static_cast<int64_t>(fParams.fBlockSize);
  if (block <= 0) return 0;
  const bool overflows = size > std::numeric_limits<int64_t>::max() - block;
  return (overflows ? size : size + block - 1) / block * block;
}
