/*
 * Turns the calls of the copy engine into messages to the client. Progress and finished roots are
 * sent without waiting, while an error is a question that holds its caller until the client
 * answers or cancels. The counts also go into the state of the job, which outlives the reporter.
 */
#include "helper/CopyReporter.h"

using namespace HelperProtocol;

void TCopyReporter::UpdateStatus(const Progress& progress) {
  // DoneBefore hands these to the next copy, so that its counts go on: after 4 bytes, a copy of 11
  // more ends at 15.
  fJob.state.bytesCompleted = progress.bytes;
  fJob.state.visibleItemsCompleted = progress.visibleItems;
  fJob.state.itemsCompleted = progress.items;
  VrelMessage message = Named(kNotifyStatus);
  if (progress.source) message.set(kCurrentName, progress.source->Name().Str());
  fJob.client.Send(message.set(kBytesCompleted, progress.bytes)
                       .set(kUserVisibleItemsCompleted, progress.visibleItems)
                       .set(kItemsCompleted, progress.items)
                       .set(kThroughput, progress.throughput)
                       .set(kIsCloning, fIsCloning)
                       .set(kStage, int64_t{kStagePerforming})
                       .set(kForceReport, progress.isFinal));
}

uint32_t TCopyReporter::StatusChangeInterval() const {
  return static_cast<uint32_t>(fJob.Get(kStatusInterval));
}

int32_t TCopyReporter::ReportError(const Error& error) {
  // An error without a source is told of the destination, and one without either gets an empty
  // path.
  const Ptr& subject = error.subject ? error.subject : error.destination;
  const auto answer =
      fJob.client.Ask(Named(kReportError)
                          .set(kOperationStatus, error.status)
                          .set(kRequestedOperation, fJob.Get(kRequestedOperation))
                          .set(kErrorPath, subject ? subject->Path().Str() : std::string())
                          .set(kIsReadError, error.isReadError));
  // The client is gone or has cancelled, so there is nobody left to decide.
  if (!answer) return kStatusCancelled;
  switch (answer->get(kResolution)) {
    case kResolutionSkip:
      return kStatusOK;
    case kResolutionCancel:
      return kStatusCancelled;
    default:
      // Any other answer hands the engine its own error back.
      return error.status;
  }
}

void TCopyReporter::FlushRootLock(const Ptr& target) {
  // TItemCopy reads this after the copy to tell a whole root from a partial one.
  fHasRoot = true;
  ReportRoot(fJob, *target, /*isCancelled=*/false);
}

void ReportRoot(const TJob& job, const TQkURLInfo& root, bool isCancelled) {
  job.client.Send(Named(kFlushRootLock)
                      .set(kTargetPath, root.Path().Str())
                      .set(kOperationCancelled, isCancelled));
}
