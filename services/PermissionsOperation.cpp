#include "services/PermissionsOperation.h"

#include "foundation/ACLRef.h"
#include "nodes/sync/SyncOptions.h"

using namespace HelperProtocol;

namespace {

// The program cannot tell a value that is missing from 0, which is root, or a closed item.
bool HasValues(const QkFileSecurity* security, NodeSuboperation kind) {
  switch (kind) {
    case kApplyOwner:
      return security && security->owner;
    case kApplyGroup:
      return security && security->group;
    case kApplyMode:
      return security && security->mode;
    case kApplyAccessList:
      return security && security->orderedList;
    case kApplyAllPermissions:
      return security && security->owner && security->group && security->mode;
    default:
      return true;
  }
}

std::string TextOf(const std::optional<AccessList>& list) {
  const TACLRef<char*> text(list ? AccessListCopyText(*list) : nullptr);
  return text ? text.get() : "";
}

}  // namespace

int32_t TPermissionsOperation::ResolveConflict(const Record& record) {
  ReportStepBegan();
  const TNodePtr folder = record->GetSource();
  const int32_t status = folder && fRequest ? SetPermissions(*folder) : kStatusNoOperation;
  const int32_t result =
      FinishRecord(*record, status == kStatusOK ? kOperationSetPermissions : kOperationNone,
                   folder ? folder->DisplayName() : TString(), status);
  ReportStepEnded(/*node=*/{});
  return result;
}

int32_t TPermissionsOperation::SetPermissions(TNode& folder) {
  const NodeSuboperation kind = fRequest->kind;
  const QkFileSecurity* const security = fRequest->security.get();
  if (!HasValues(security, kind)) return kStatusBadParameter;
  const TString path = folder.Path();
  if (path.IsEmpty()) return kStatusNoPath;
  if (const int32_t status = ConnectAsUser()) return status;

  VrelMessage request = ElevatedRequest(kSetChildPermissions.request)
                            .set(kSourcePath, path.Str())
                            .set(kRequestedOperation, kind);
  if (security) {
    request.set(kOwner, security->owner.value_or(0))
        .set(kGroup, security->group.value_or(0))
        .set(kMode, security->mode.value_or(0))
        .set(kAccessList, TextOf(security->orderedList));
  }
  if (const int32_t status = SendMessageAndWait(request)) return status;
  folder.HandleSync(kSyncByClient);
  const bool isOfVolume = kind == kIgnoreOwners || kind == kRespectOwners;
  folder.SendNotification(kEventPropertyChanged, &folder,
                          isOfVolume ? prIgnoreOwnership : prPermissions);
  return kStatusOK;
}

void TPermissionsOperation::HandleMsgFromHelper(const VrelMessage& message) {
  if (message.get(kRequest) == kSetChildPermissions.reply) return ReplyReceived(message);
  TVKHelperOperation::HandleMsgFromHelper(message);
}
