#include "copyengine/CopyProgress.h"

#include <atomic>

#include "fsaccess/items/ResumableCopies.h"

namespace {
std::atomic<uint32_t> gLastReport = 0;
}

// The helper program copies the records of an operation one after the other, and counts them
// together.
CopyProgress::Counts& CopyProgress::CountsOfHelper() {
  static Counts counts;
  return counts;
}

CopyProgress::CopyProgress(TOperationReporter& reporter) : fReporter(reporter) {
  if (gIsHelperProgram) fCounts = CountsOfHelper();
}

CopyProgress::~CopyProgress() {
  if (gIsHelperProgram) CountsOfHelper() = fCounts;
}

void CopyProgress::AddWritten(uint64_t bytes) {
  fWritten += bytes;
  fLastStep = bytes;
  AddDone(bytes);
}

void CopyProgress::AddItem(bool isShown) {
  ++fCounts.items;
  if (isShown) ++fCounts.visibleItems;
}

bool CopyProgress::IsDue() {
  const uint32_t now = TTime::TickCount();
  fThroughput.Update(now, fWritten, fLastStep);
  return fReporter.WantsStatus() && now - gLastReport >= fReporter.StatusChangeInterval();
}

void CopyProgress::Report(const TQkURLInfo::Ptr& source, const TQkURLInfo::Ptr& destination,
                          bool isFinal) {
  gLastReport = TTime::TickCount();
  fReporter.UpdateStatus({source, destination, fCounts.bytes, fCounts.visibleItems, fCounts.items,
                          fThroughput.BytesPerSecond(), isFinal});
}
