// Adding nodes to a container, with all that follows from it.
#include "Storage/PropertyInfo.h"
#include "events/EventBatch.h"
#include "foundation/Activity.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"
#include "platform/threads/RunLoop.h"

namespace {

void AttachProviderItemLater(const TNodePtr& child) {
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Default,
               "Checking for YBItem asynchronously %{public}@",
               SanitizedURL(child->CopyURL().get()));
  }
  child->AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  if (const TRef<YBItem*> item = child->GetYBItem(); item && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Default,
               "YBItem found asynchronously %{public}@", SanitizedStr(item->filename()));
  }
}

// The main thread must not wait for a provider.
void AttachProviderItem(const TNodePtr& child, bool create) {
  if (!IsMainThread()) return child->AttachCreateYBItemIfNeeded(create);
  if (!TNode::IsContextOpen() || !YBItemManagerInstance()) return;
  static DispatchQueue* const queue = DispatchQueue::make("YBItemFromMain").detach();
  queue->async([child] { ExceptionSafeBlock([&] { AttachProviderItemLater(child); }); });
}

// An item may be looked up before anybody has asked for the list of the domains.
void AddProviderDomainOf(const TFSInfo& item) {
  const TRef<YBProviderDomain*> domain = item.IsVirtual() ? nullptr : item.GetYBProvider();
  if (!domain || domain->storageURLs()->count() == 0 || item.Stored(&CloudPart::isDetachedRoot))
    return;
  const TNodePtr providers = TGlobalNodes::AllProvidersNode();
  if (!providers || providers->IsInitialPopulating()) return;
  TNodePtr node =
      TNode::CreateNode(providers, std::make_shared<TFSInfo>(domain.get(), item.GetYBItem().get()));
  providers->AddChild(node);
}

}  // namespace

void TNode::AddChild(TNodePtr& child) {
  AddChild(child, {}, nullptr);
}

void TNode::AddChild(TNodePtr& child, const std::vector<TPropertyInfo>& properties,
                     const std::shared_ptr<const PropertyMap>& propertyMap) {
  bool isNew = false;
  child = AddNewChild(child, isNew, /*syncMetadataAttributes=*/true, /*createProviderItem=*/false);
  if (!child) return;
  if (!properties.empty() || propertyMap) child->HandleSync(kSyncByClient);

  if (isNew) {
    AddProviderDomainOf(*child->GetFSInfo());
    if (!properties.empty()) {
      child->CopyProperties(
          properties, child->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false));
    }
    // A client that has heard of the child's removal already would keep it for ever.
    if (child->GetParent() == this) SendNotification(kEventChildAdded, child);
  }
  if (propertyMap) child->CopyProperties(propertyMap, /*notify=*/true);
}

TNodePtr TNode::AddNewChild(const TNodePtr& child, bool& isNew, bool syncMetadataAttributes,
                            bool createProviderItem) {
  isNew = false;
  TChildrenList* const children = GetChildrenList();
  if (!children) return {};
  const TChildrenList::Change change = children->AddNewChildren({child}, /*setParent=*/true);
  DiscardCandidates(change.refused);
  if (change.added.empty()) return change.existing.empty() ? TNodePtr() : change.existing.front();

  isNew = true;
  if (syncMetadataAttributes && SyncGlimmarkAttributes()) RequestGlimmarkAttributeSynchronize();
  AttachProviderItem(child, createProviderItem);
  return child;
}

bool TNode::AddNewChildren(const TNodePtrs& candidates, bool setParent, TNodePtrs& added,
                           TNodePtrs& existing, bool syncMetadataAttributes) {
  TChildrenList::Change change;
  if (TChildrenList* const children = GetChildrenList())
    change = children->AddNewChildren(candidates, setParent);
  DiscardCandidates(change.refused);
  added = std::move(change.added);
  existing = std::move(change.existing);
  if (added.empty()) return false;

  if (syncMetadataAttributes && SyncGlimmarkAttributes()) RequestGlimmarkAttributeSynchronize();
  // LATER(searches): AddNewAcceptedInvitations, for the hits that were added.
  return true;
}

void TNode::DiscardCandidates(const TNodePtrs& refused) {
  // The super root refuses volumes that are already shown in the folders that hold them.
  TNodeEventPtrs events;
  for (const TNodePtr& candidate : refused) candidate->RemoveSelf(&events);
  events.SendNotifications();
}
