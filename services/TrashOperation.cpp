#include "services/TrashOperation.h"

#include "fsinfo/changes/FileCoordinationRecord.h"

using namespace HelperProtocol;

TTamsketHelperTrashOperation::TTamsketHelperTrashOperation(const OperationSelector& selector,
                                                           const TString& prompt,
                                                           OperationOptions options)
    : TVKHelperOperation(selector, prompt, options) {
  UpdateStatusItemsTotal(0, Status().fileSystemItemsTotal);
}

int32_t TTamsketHelperTrashOperation::TransformOperations() {
  int32_t result = kStatusOK;
  ForEachRecord([&](const Record& record) {
    const TNodePtr trash = record->GetSource();
    if (!trash) record->SetResolution(kResolutionSkip);
    if (!trash || trash->IsVirtual()) result = kStatusNoItem;
    return kStatusOK;
  });
  // Else a folder's store might be written into a trash that is being emptied.
  FlushVolumes(&TOperationRecord::GetSource, /*force=*/true);
  return result;
}

int32_t TTamsketHelperTrashOperation::PerformOperation(const Record& record) {
  const TNodePtr trash = record->GetSource();
  if (!trash) return kStatusNoOperation;
  TFileCoordinationRecord claim(OperationID());
  if (const int32_t status =
          claim.CoordinateWriting(trash->QkURL().get(), ZvFileCoordinatorWritingForDeleting))
    return status;
  const TString path = trash->Path();
  if (path.IsEmpty()) return kStatusOK;  // the folder is gone, with all that was in it
  return Empty(*trash, path, HasAny(record->GetOperationOptions(), kOperationEmptiesLocked));
}

int32_t TTamsketHelperTrashOperation::Empty(const TNode& trash, const TString& path,
                                            bool deleteLocked) {
  if (const int32_t status = ConnectAsUser()) return status;
  const OperationStatus done = Status();
  const VrelMessage request = ElevatedRequest(kRunTrash.request)
                                  .set(kSourcePath, path.Str())
                                  .set(kIsLocalVolume, trash.IsLocalVolume())
                                  .set(kDeleteLocked, deleteLocked)
                                  .set(kUserVisibleItemsCompleted, done.userVisibleItemsCompleted)
                                  .set(kItemsCompleted, done.fileSystemItemsCompleted)
                                  .set(kStatusInterval, StatusInterval());
  VrelMessage reply;
  const int32_t status = SendMessageAndWait(request, &reply);
  return IsGone(status, reply) ? kStatusOK : status;
}

void TTamsketHelperTrashOperation::Cleanup(const Record& record) {
  if (const TNodePtr trash = record->GetSource()) trash->RecalculateFreeSpaceAndCapacity(true);
}

// -- What the program reports and asks while it works

void TTamsketHelperTrashOperation::HandleMsgFromHelper(const VrelMessage& message) {
  const std::string name = message.get(kRequest);
  if (name == kRunTrash.reply) return ReplyReceived(message);
  if (name == kTrashStatus) return HandleStatus(message);
  if (name == kTrashError) return HandleError(message);
  TVKHelperOperation::HandleMsgFromHelper(message);
}

void TTamsketHelperTrashOperation::HandleStatus(const VrelMessage& message) {
  const std::string item = message.get(kCurrentName);
  if (item.empty()) return;
  const int64_t count = message.get(kFSItemsTotal);
  UpdateItemsDeleted(message.get(kUserVisibleItemsCompleted), count,
                     TString(ZvString::withFileName(item)));
  UpdateStatusBytesTotal(count);
  UpdateStatusBytesCompleted(count);
  ReportStatus(/*force=*/false);
}

// The answer is a status. The program goes on unless that says that the user has cancelled.
void TTamsketHelperTrashOperation::HandleError(const VrelMessage& message) {
  const auto status = static_cast<int32_t>(message.get(kOperationStatus));
  int32_t answer = kStatusOK;
  TQkURLInfo item;
  const bool isGone = status == kStatusNotFound ||
                      item.Initialize(message.get(kErrorPath).c_str()) == kStatusNotFound;
  if (!isGone) {
    const TRef<TOperationErrorRecord*> question = TOperationErrorRecord::Make(
        kOperationDelete, status, &item, TOperationErrorRecord::Side::Read);
    ReportErrorToUser(*question);
    if (question->Body().resolution == kResolutionCancel) {
      Cancel();
      answer = kStatusCancelled;
    } else if (question->Body().resolution != kResolutionNone) {
      answer = question->Body().error;
    }
  }
  Answer(message.reply().set(kResolution, answer));
}
