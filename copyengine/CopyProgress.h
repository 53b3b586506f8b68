// Counts what a copy has done, and tells the client of it in time. One thread at a time.
#pragma once

#include "copyengine/OperationReporter.h"
#include "copyengine/Throughput.h"
#include "foundation/Time.h"

class CopyProgress {
 public:
  explicit CopyProgress(TOperationReporter& reporter)
      : fReporter(reporter), fCounts(reporter.DoneBefore()) {}

  // Data that was written, and that was taken care of without writing: holes, and what is shared.
  void AddWritten(uint64_t bytes);
  void AddDone(uint64_t bytes) { fCounts.bytes += static_cast<int64_t>(bytes); }
  void AddItem(bool isShown);
  int64_t Bytes() const { return fCounts.bytes; }

  // Whether a report is due. All copies of the process share its pace.
  bool IsDue();
  void Report(const TQkURLInfo::Ptr& source, const TQkURLInfo::Ptr& destination, bool isFinal);

 private:
  TOperationReporter& fReporter;
  TOperationReporter::Counts fCounts;
  uint64_t fWritten = 0;
  uint64_t fLastStep = 0;
  Throughput fThroughput{TTime::TickCount()};
};
