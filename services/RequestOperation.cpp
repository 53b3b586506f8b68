#include "services/RequestOperation.h"

int32_t TRequestOperation::FinishRecord(TOperationRecord& record, OperationType completed,
                                        const TString& item, int32_t status) {
  record.SetCompletedOperation(completed);
  record.SetResolution(kResolutionNone);
  UpdateStatusCurrentItem(item);
  UpdateStatusItemsCompleted(1, 1, /*add=*/true);
  ReportStatus(/*force=*/true);
  return status == kStatusOK && CancelRequested() ? kStatusCancelled : status;
}
