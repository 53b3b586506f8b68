#include "services/BackupDeletion.h"

using namespace HelperProtocol;

int32_t TTamsketHelperDeleteBackupSnapShotOperation::ResolveConflict(const Record& record) {
  return record->GetSource() ? kStatusOK : kStatusNoItem;
}

int32_t TTamsketHelperDeleteBackupSnapShotOperation::PerformOperation(const Record& record) {
  const TNodePtr item = record->GetSource();
  if (!item) return kStatusNoItem;
  TNodePtr snapshot;
  if (const int32_t status = FindSnapshot(*item, snapshot)) return status;
  const TNodePtr backup = snapshot->GetParent();  // lives until the snapshot is gone
  const TString path = item->Path();
  const int32_t status = path.IsEmpty() ? kStatusOK : Delete(path);
  if (status == kStatusOK) record->SetTargetNode({});
  return status;
}

int32_t TTamsketHelperDeleteBackupSnapShotOperation::Delete(const TString& path) {
  if (const int32_t status = Connect()) return status;
  return SendMessageAndWait(ElevatedRequest(kDeleteBackup.request)
                                .set(kSourcePath, path.Str())
                                .set(kRequestedOperation, GetRequestedOperation())
                                .set(kStatusInterval, StatusInterval()));
}

void TTamsketHelperDeleteBackupSnapShotOperation::Cleanup(const Record& record) {
  if (const TNodePtr folder = record->GetOriginalSourceParent())
    folder->RecalculateFreeSpaceAndCapacity(/*force=*/true);
}

void TTamsketHelperDeleteBackupSnapShotOperation::HandleMsgFromHelper(const VrelMessage& message) {
  if (message.get(kRequest) == kDeleteBackup.reply) return ReplyReceived(message);
  TVKHelperOperation::HandleMsgFromHelper(message);
}
