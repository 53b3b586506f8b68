// The query that keeps the dates of last use of a folder's children current, and the two ends of a
// search: cancelled, or done with gathering.
#include "events/Registration.h"
#include "foundation/Activity.h"
#include "nodes/Node.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/properties/RunningQuery.h"
#include "nodes/sync/SyncOptions.h"

namespace {

// Null for a virtual node, and for one that is no folder.
TChildrenList* ListOfRealFolder(const TNode& node) {
  return node.IsVirtual() ? nullptr : node.GetChildrenList();
}

// Whether it was not populated before.
bool MarkPopulated(TNode& container) {
  const StRegistrationLock lock;
  return !container.Set(NodeFlag::kPopulated);
}

}  // namespace

// -- A folder's query

void TNode::SetSyncGlimmarkAttributes(bool keepCurrent) {
  if (GetFSInfo()->Set(RecordFlag::kObservesChildMetadata, keepCurrent) != keepCurrent)
    RequestGlimmarkAttributeSynchronize();
}

void TNode::RequestGlimmarkAttributeSynchronize() {
  TChildrenList* const list = ListOfRealFolder(*this);
  if (list && !list->TestAndSetGlimmarkQuerySyncPending())
    RequestInternalTask(kTaskResetGlimmarkAttributeQuery);
}

void TNode::HandleResetGlimmarkAttributeQuery() {
  if (TChildrenList* const list = GetChildrenList()) list->ClearGlimmarkQuerySyncPending();
  const bool isWanted = SyncGlimmarkAttributes();
  ClearGlimmarkAttributeQuery(/*invalidate=*/!isWanted);
  // LATER(searches): ResetGlimmarkAttributeQuery. When it is wanted, start the query of
  // CreateQueryForNodes over the children, unless the folder is in a trash or its volume's
  // synchronisation is cancelled. Its callbacks hold the node weakly.
}

void TNode::ClearGlimmarkAttributeQuery(bool invalidate) {
  TChildrenList* const list = ListOfRealFolder(*this);
  if (!list) return;
  list->ClearGlimmarkAttributeQuery();
  if (!invalidate) return;
  for (const TNodePtr& child : list->CopyChildren())
    child->GetFSInfo()->InvalidateLastUsedAndAddedDates();
}

// -- The node of a search

int32_t TNode::CancelQuery(bool replaced) {
  if (VirtualType() != FSInfoVirtualType::QueryAlias) return kStatusNoValue;
  const std::shared_ptr<IRunningQuery> query = RunningQueryOf(*this);
  const TNodePtr hits = GetAliasTarget();
  ClearAliasTarget(/*notify=*/true);

  if (hits) {
    // A client may be waiting for the end of the first listing.
    if (query && !query->TestAndSetIsCancelled() && MarkPopulated(*hits))
      hits->SendNotification(kEventSyncCompleted, hits);
    hits->SendNotification(replaced ? kEventQueryReplaced : kEventQueryCancelled, hits);
  }
  if (query) query->StopQuery(hits);
  return kStatusOK;
}

void TNode::QueryFinishCallback(const TWeakNodePtr& observer) {
  const TNodePtr node = observer.Lock();
  const std::shared_ptr<IRunningQuery> query = node ? RunningQueryOf(*node) : nullptr;
  const TRef<DispatchQueue*> queue = query ? query->Queue() : nullptr;
  if (!queue) return;
  DispatchActivity(queue.get(), [node, query] {
    if (!query->IsCancelled()) node->HandleSyncCompleted(kSyncReportCompletion);
    query->ClearFilteredResults();
  });
}
