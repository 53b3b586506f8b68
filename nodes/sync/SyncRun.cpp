// One synchronisation of one node: its own record, then its children. Every source of changes ends
// here. The events are collected and sent at the end, so that nobody hears of half a merge.
#include "events/EventBatch.h"
#include "events/tasks/ExternalSources.h"
#include "events/tasks/TaskKinds.h"
#include "foundation/OperationTimer.h"
#include "foundation/Preferences.h"
#include "fsaccess/items/CloudDrive.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/sync/RecordRefresh.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/sync/VirtualChildren.h"

namespace {

using Kind = FSInfoVirtualType;

// From so many events on, those about a tag itself become one.
constexpr size_t kManyTagEvents = 6;

class TSyncRun {
 public:
  TSyncRun(TNode& node, NodeRequestOptions options)
      : fNode(&node),
        fKind(node.VirtualType()),
        fIsRecordOnly(HasAny(options, kSyncRecordOnly)),
        fOptions(options) {}

  int32_t Run(TNodeEventPtrs& events);

 private:
  bool AwaitsContents() const;
  void SynchronizeContents(bool wantsChildren);
  void Finish(bool awaitedContents);
  void RequestFollowUps() const;
  void HandOver(TNodeEventPtrs& events);

  const TNodePtr fNode;
  const Kind fKind;
  const bool fIsRecordOnly;
  NodeRequestOptions fOptions;
  TNodeEventPtrs fEvents;
};

int32_t TSyncRun::Run(TNodeEventPtrs& events) {
  const bool awaitsContents = AwaitsContents();
  // This run may report the folder as populated without listing it. The next iterator then does.
  if (awaitsContents && !fNode->IsPopulated()) fNode->Set(NodeFlag::kListingFailed);
  // The domains come by themselves, so any run may be the first that has them.
  if (fKind == Kind::ProviderDomains) fOptions |= kSyncReportCompletion;
  bool started = false;
  fOptions = fNode->HandleSyncStarted(fOptions, started);
  const bool wantsChildren = started || !fIsRecordOnly;
  const TOperationTimer timer("Open sync ", fNode.get(), started);

  const int32_t status = HasAny(fOptions, kSyncChildrenOnly)
                             ? kStatusOK
                             : RefreshRecord(*fNode, fOptions, wantsChildren, fEvents);
  if (fNode->IsContainer()) SynchronizeContents(wantsChildren);
  Finish(awaitsContents);
  RequestFollowUps();
  HandOver(events);
  return status;
}

// The item is dataless, or was so when its first listing failed: the listing of its parent may have
// given it another record since.
bool TSyncRun::AwaitsContents() const {
  if (fKind != Kind::None) return false;
  return fNode->GetFSInfo()->IsDataless() ||
         (fNode->IsInitialPopulating() && !fNode->IsPopulated() &&
          fNode->Has(NodeFlag::kListingFailed));
}

void TSyncRun::SynchronizeContents(bool wantsChildren) {
  // Other programs note in the trash's store where their items came from.
  const TNode::Store trashStore =
      IsRunningInWayfen() && fNode->IsTrash()
          ? TNode::GetExtendedPropertyStore(fNode->GetFSInfo(), /*create=*/true)
          : nullptr;
  if (trashStore) trashStore->SyncOutOfProcessChanges();

  // Through the object, since a compound node has its children in its parts.
  if (wantsChildren)
    WvNodeFromTNode(fNode)->synchronizeChildren(static_cast<uint32_t>(fOptions), fEvents);
  const bool cleansStore =
      wantsChildren && HasAny(fOptions, kSyncScavenge) && !fNode->Has(NodeFlag::kListingFailed);
  fNode->ScavengeProperties(/*openOnly=*/!cleansStore);
  if (fNode->IsRemoved()) ForgetEmptyStoreOf(*fNode->GetFSInfo(), fNode->GetVolumeInfo());

  if (trashStore && trashStore->HasChangesToWrite()) RequestFlush(*fNode);
}

// The first run of these two had to leave its end to a later one.
void TSyncRun::Finish(bool awaitedContents) {
  const bool isMaterialized = awaitedContents && !fNode->GetFSInfo()->IsDatalessNow();
  const bool awaitsLibraries =
      HoldsCloudLibraries(fKind) && OstrelDriveYBFSEnabled() && !fNode->IsPopulated();
  fNode->HandleSyncCompleted(isMaterialized || awaitsLibraries ? fOptions | kSyncReportCompletion
                                                               : fOptions);
}

// These containers show what the synchronised one holds.
void TSyncRun::RequestFollowUps() const {
  TNodePtr dependent;
  if (fKind == Kind::ProviderDomains) {
    dependent = TGlobalNodes::OstrelDriveContainerNode();
  } else if (fKind == Kind::Tag && !fIsRecordOnly && fNode->IsContainer()) {
    dependent = TGlobalNodes::AllTagsContainerNode();
  }
  if (dependent) dependent->RequestInternalTask(kTaskSynchronize);
}

void TSyncRun::HandOver(TNodeEventPtrs& events) {
  if ((fKind != Kind::Tag && fKind != Kind::AllTags) || fEvents.Count() < kManyTagEvents) {
    events.AddEvents(fEvents);
    return;
  }
  bool hasOwnChanges = false;
  for (const TNodeEventPtrs::Entry& event : fEvents.Entries()) {
    if (event.kind == kEventPropertyChanged && event.to == fNode) {
      hasOwnChanges = true;
    } else {
      events.AddEvent(event.to, event.kind, event.node, event.property);
    }
  }
  if (hasOwnChanges) events.AddEvent(fNode, kEventPropertyChanged, fNode, prHideInWayfenSidebar);
}

}  // namespace

int32_t TNode::HandleSync(NodeRequestOptions options) {
  TNodeEventPtrs events;
  const int32_t status = HandleSync(options, events);
  events.SendNotifications();
  return status;
}

int32_t TNode::HandleSync(NodeRequestOptions options, TNodeEventPtrs& events) {
  // A run that waited in a queue must not bring the node back with whatever has its path now.
  if (const int32_t status = Validate()) return status;
  return TSyncRun(*this, options).Run(events);
}

int32_t TNode::Synchronize(bool hasRequest, NodeRequestOptions options) {
  if (!hasRequest && !IsVirtual()) {
    return HandleSync(kSyncByClient |
                      (HasAny(options, kSyncWithoutChildren) ? kSyncRecordOnly : kSyncPopulate));
  }
  if (VirtualType() != Kind::ProviderDomains) {
    RequestSynchronize(kNoOptions);
  } else if (const auto observer = GetExternalRegistration().ProvidersObserver()) {
    if (!observer->populated()) observer->blockUntilPopulated();
  }
  return kStatusOK;
}
