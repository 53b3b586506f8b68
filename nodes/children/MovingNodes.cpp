// Taking a node, with all below it, to another folder.
#include "events/EventBatch.h"
#include "foundation/Preferences.h"
#include "nodes/OperationLock.h"
#include "nodes/aliases/AliasTarget.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/Namesake.h"
#include "platform/sources/ProviderDomain.h"

TNodePtr TNode::MoveToParent(const TNodePtr& parent, const TFSInfo::Ptr& moved,
                             TNodeEventPtrs& events) {
  const TNodePtr self = this;
  const TNodePtr formerParent = GetParent();
  TChildrenList* const from = formerParent ? formerParent->GetChildrenList() : nullptr;
  TChildrenList* const to = parent->GetChildrenList();
  // Before the node has the name: a look-up finds only one of two.
  const TNodePtr quicker = to ? to->Find(*moved) : TNodePtr();
  RemoveNamesake(parent, moved->Name(), moved->Reading(), quicker.get(), events);
  if (!from || !to) return parent->FindOrCreateChild(moved);

  FetchAdditionalPropertiesForSync(moved, /*withProvider=*/false);
  TAliasTarget(*this).CompleteRecord(*moved);
  PropertySet changed;
  GetFSInfo()->SynchronizeProperties(*moved, changed);

  const TRef<YBProviderDomain*> formerDomain = GetYBProvider();
  TNodePtr duplicate;  // made by a listing that was quicker
  const bool hasMoved = TakeRecord(moved, /*keepProviderItem=*/true, [&] {
    const std::scoped_lock guard(from->Mutex(), to->Mutex());
    if (IsRemoved() || parent->IsRemoved() || GetParent() != formerParent) return false;
    duplicate = to->Find(*moved);
    if (duplicate) to->RemoveChild(duplicate);
    // In this order, so that the node has a parent all the time.
    ExchangeRecord(moved, /*compared=*/nullptr);
    const bool isAdded = !to->AddNewChildren({self}, /*setParent=*/true).added.empty();
    from->RemoveChild(self);
    return isAdded;
  });
  if (duplicate) {
    duplicate->Remove(/*removeStoreProperties=*/false, &events);
    events.AddEvent(parent, kEventChildDeleted, duplicate);
    events.AddEvent(duplicate, kEventDeleted, duplicate);
  }
  if (!hasMoved) return parent->FindOrCreateChild(moved);

  TOperationLockMonitor().FollowToParent(self, parent);
  CarryRegistrationsToNewParent();
  RecursiveSyncOfObserveNodes();  // watches go by path
  if (UseBaylineFramework()) {
    AttachCreateYBItemIfNeeded(/*withProvider=*/true);
    if (IsContainer() && GetYBProvider() != formerDomain) RestartCollections(/*recursive=*/true);
  }
  events.AddPropertyChanges(self, changed);
  events.AddEvent(formerParent, kEventChildDeleted, self);
  events.AddEvent(parent, kEventChildAdded, self);
  events.AddEvent(self, kEventMoved, self);
  return self;
}
