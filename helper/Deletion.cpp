#include "helper/Deletion.h"

#include "foundation/StatusTranslation.h"
#include "foundation/Time.h"
#include "helper/Refusals.h"
#include "platform/files/FileAttributes.h"
#include "tamsket/Operations.h"

using namespace HelperProtocol;

TDeletion::~TDeletion() {
  if (!fUnreported.empty()) Report();
}

bool TDeletion::Delete(const Files::Place& place, const std::string& path,
                       ItemRemover::Options options) {
  fPath = path;
  ItemRemover(/*only=*/nullptr, this).RemoveTree(place, options);
  return !fIsStopped;
}

int32_t TDeletion::Status() const {
  if (fIsStopped) return kStatusCancelled;
  if (fFailure != kStatusOK) return fFailure;
  return fWasAsked ? kStatusNotDeleted : kStatusOK;
}

bool TDeletion::IsCancelled() {
  fIsStopped = fIsStopped || (fCommands == Commands::Obeyed && fJob.client.CancelRequested());
  return fIsStopped;
}

void TDeletion::Removed(const std::string& name, bool isInSight) {
  if (!fMessages) return;
  fJob.state.visibleItemsCompleted += isInSight;
  ++fJob.state.itemsCompleted;
  fUnreported = name;
  if (TTime::TickCount() - fLastReport >= fJob.Get(kStatusInterval)) Report();
}

void TDeletion::Report() {
  fJob.client.Send(Named(fMessages->progress)
                       .set(fMessages->visibleItems, fJob.state.visibleItemsCompleted)
                       .set(kFSItemsTotal, fJob.state.itemsCompleted)
                       .set(kCurrentName, std::exchange(fUnreported, {})));
  fLastReport = TTime::TickCount();
}

bool TDeletion::GoesOnAfter(const Files::Place& item, const std::string& path, ErrorNumber reason) {
  const std::string onDisk = Files::AttributeItem(item).path();
  const int32_t status =
      RefusalOrLock(TranslatePOSIXError(reason, path.c_str()), {onDisk, FolderAround(onDisk)});
  if (!fMessages || (IsRefusal(status) && fJob.MayGetRights())) {
    if (fFailure == kStatusOK || IsRefusal(status)) fFailure = status;
    return true;
  }
  const std::optional<VrelMessage> answer =
      fJob.client.Ask(Named(fMessages->question)
                          .set(kOperationStatus, status)
                          .set(kRequestedOperation, kOperationDelete)
                          .set(kErrorPath, fPath + path)
                          .set(kIsReadError, false));
  fWasAsked = true;
  fIsStopped = !answer || !fMessages->goesOn(answer->get(kResolution));
  return !fIsStopped;
}
