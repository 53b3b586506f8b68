#include "fsaccess/walking/OperationSizer.h"

#include <limits>

#include "foundation/Time.h"
#include "fsaccess/items/CloudDrive.h"
#include "tamsket/Status.h"

namespace {

void AddUpToLimit(int64_t& total, int64_t size) {
  if (__builtin_add_overflow(total, size, &total)) total = std::numeric_limits<int64_t>::max();
}

}  // namespace

void TOperationSizer::Totals::Add(const Totals& more) {
  AddUpToLimit(fLogicalBytes, more.fLogicalBytes);
  AddUpToLimit(fPhysicalBytes, more.fPhysicalBytes);
  fFSItems += more.fFSItems;
  fUserVisibleItems += more.fUserVisibleItems;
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
  if (status != kStatusOK) return status != kStatusEndOfWalk;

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

void TOperationSizer::AccumulateSize(TQkURLInfo& item, bool isHardLinkSeen) {
  const bool isOutOfSight =
      fIterator && (fIterator->IsInPackage() || fIterator->IsInsideInvisible());
  if (!isOutOfSight && item.IsVisible()) ++fTotals.fUserVisibleItems;
  ++fTotals.fFSItems;
  if (item.IsDirectory() || isHardLinkSeen) return;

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
