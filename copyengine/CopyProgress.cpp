/*
 * Counts what one copy has done and decides when its client hears of it. A caller adds work, asks
 * IsDue and then calls Report, which restarts the pace shared by the process.
 */
#include "copyengine/CopyProgress.h"

#include <atomic>

namespace {
std::atomic<uint32_t> gLastReport = 0;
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
  // The unsigned difference survives a wrap of the ticks: from 4294967290 to 5 it is 11.
  return fReporter.WantsStatus() && now - gLastReport >= fReporter.StatusChangeInterval();
}

void CopyProgress::Report(const TQkURLInfo::Ptr& source, const TQkURLInfo::Ptr& destination,
                          bool isFinal) {
  gLastReport = TTime::TickCount();
  fReporter.UpdateStatus({fCounts, source, destination, fThroughput.BytesPerSecond(), isFinal});
}
