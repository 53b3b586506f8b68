/*
 * Deletes the item of a node and then brings the graph in line with what is left on the disk.
 * DeleteItemOfNode turns down what must not go, claims the item, has it deleted directly or by the
 * operation, and either removes the node or has its tree read again. AbortResumableCopy works by
 * path through the helper and leaves the graph as it is.
 */
#include "operations/NodeDelete.h"

#include "events/EventBatch.h"
#include "foundation/StatusTranslation.h"
#include "fsinfo/Helper.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "nodes/Node.h"
#include "nodes/sync/SyncOptions.h"
#include "operations/Operation.h"
#include "platform/sources/QuorvaneClient.h"

namespace {

int32_t DeleteOnDisk(const TFSInfo::Ptr& item, const NodeDeletion& deletion) {
  if (item->IsBusyApplication()) return kStatusBusy;
  if (!deletion.operation) return item->DeleteUntilFailure(deletion.deletesBusy);

  if (deletion.resolution == kResolutionChangeApplication) {
    // The system may object to the deletion of an application, and is asked before anything is
    // touched.
    const TRef<QkErrorRef> refusal = OSQuorvaneClient::willDeleteAppAtURL(item->QkURL().get());
    if (refusal) return TranslateQkError(refusal.get());
  }
  return deletion.operation->Deleting(*item, deletion.resolution, deletion.deletesBusy,
                                      deletion.reportsProgress);
}

// An item that has taken the name is not the one that was to be deleted.
bool IsGone(const TFSInfo& item, int32_t status) {
  // Not found counts only while nothing can be reached at the URL. Otherwise the node stays and is
  // read again.
  if (status == kStatusNotFound) return !QkURLResourceIsReachable(item.QkURL().get());
  return status == kStatusOK || status == kStatusNoVolume;
}

}  // namespace

void SynchronizeTree(const TNode& folder) {
  for (const TNodePtr& each : folder.RecursiveChildrenAndSelf(/*observedOnly=*/false))
    each->RequestSynchronize(each->IsContainer() ? kSyncPopulate : kNoOptions);
}

int32_t DeleteItemOfNode(const TNodePtr& node, const NodeDeletion& deletion) {
  if (!deletion.deletesProtected && node->IsFolderProtected()) return kStatusSystemRestricted;
  if (!node->GetParent()) return kStatusNoItem;

  // Held once, so that the claim, the deletion and the check afterwards concern the same item even
  // if the node gets new information meanwhile.
  const TFSInfo::Ptr item = node->GetFSInfo();
  TFileCoordinationRecord claim(deletion.operation ? deletion.operation->OperationID() : 0);
  if (deletion.operation && deletion.operation->CancelRequested()) return kStatusCancelled;
  if (deletion.claimsItem && !item->IsVirtual()) {
    if (const int32_t status =
            claim.CoordinateWriting(item->QkURL().get(), ZvFileCoordinatorWritingForDeleting))
      return status;
  }
  // A virtual item has nothing on the disk, so it counts as deleted and only its node goes.
  const int32_t status = item->IsVirtual() ? kStatusOK : DeleteOnDisk(item, deletion);
  if (IsGone(*item, status)) {
    TNodeEventPtrs events;
    node->Remove(deletion.removesStoreRecords, &events);
    events.SendNotifications();
  } else {
    SynchronizeTree(*node);  // some of its items are gone
  }
  return status;
}

int32_t AbortResumableCopy(const TNode& copy) {
  const std::unique_ptr<IHelper> helper = MakeHelper(/*elevated=*/false);
  if (!helper) return kStatusAccessDenied;
  if (const int32_t status = helper->ConnectAsUser()) return status;
  const TString path = copy.Path();
  if (path.IsEmpty()) return kStatusNotFound;
  const int32_t status = helper->AbortResumableCopy(path, /*authenticated=*/false);
  // Only a refusal is tried again with authentication. Any other failure is returned as it is.
  return IsRefusal(status) ? helper->AbortResumableCopy(path, /*authenticated=*/true) : status;
}
