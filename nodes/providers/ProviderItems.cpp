// Putting the items of file providers on nodes, and taking them off. A record is never edited for
// that, so a changed item reaches clients like any change on the disk.
#include "events/EventBatch.h"
#include "foundation/Preferences.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/CloudObservers.h"
#include "platform/threads/Dispatch.h"

namespace {

bool CanHaveItem(const TNode& node) {
  return UseBaylineFramework() && YBItemManagerInstance() && !node.IsVirtual();
}

void Attach(TNode& node, YBItem* item, bool withProvider, TNodeEventPtrs& events) {
  // A synchronisation may read the item meanwhile, or its folder may move. The copy is then an
  // older reading, which the node refuses, and its record is copied again.
  for (TFSInfo::Ptr record = node.GetFSInfo(); record->GetYBItem().get() != item;) {
    const auto copy = std::make_shared<TFSInfo>(*record);
    const uint64_t reading = copy->Reading();
    copy->SetYBItem(item);
    node.FetchAdditionalPropertiesForSync(copy, withProvider);
    if (node.GetFSInfo() == record) node.ReconcileProperties(copy, events, withProvider);

    const TFSInfo::Ptr now = node.GetFSInfo();
    if (now == copy || (now == record && now->Reading() == reading)) return;
    record = now;
  }
}

// "Documents" in an application's container of the cloud drive shows as that application's library.
TRef<YBItem*> LibraryItemFor(const TNode& node) {
  if (!OstrelDriveYBFSEnabled() || node.Name() != "Documents"_qk) return nullptr;
  const TNodePtr parent = node.GetParent();
  const TRef<YBItem*> container = parent ? parent->GetYBItem() : nullptr;
  if (!container || !container->isContainer()) return nullptr;
  const TRef<YBProviderDomain*> domain = node.GetYBProvider();
  if (!domain || !domain->isOstrelDriveProvider()) return nullptr;

  const TNodePtr libraries = domain->isDataSeparatedDomain()
                                 ? TGlobalNodes::DataSeparatedOstrelLibrariesContainerNode()
                                 : TGlobalNodes::OstrelLibrariesContainerNode();
  const TRef<YBItemCollection*> collection =
      libraries ? libraries->GetFSInfo()->AppContainerYBCollection() : nullptr;
  const std::string& application = container->value().bundleIdentifier;
  if (!collection || application.empty()) return nullptr;
  for (const TRef<YBItem*>& library : collection->items()) {
    if (library->value().bundleIdentifier == application) return library;
  }
  return nullptr;
}

// All fetches share one limit, and each may use what is left of it.
void FetchMissingItems(const TNodePtrs& nodes) {
  const SteadyTime deadline = SteadyAfter(gSourceTimeLimit);
  TNode::NodesAndItems fetched;
  for (const TNodePtr& node : nodes) {
    if (node->GetYBItem()) continue;
    const std::chrono::nanoseconds left = deadline - SteadyNow();
    if (left <= left.zero()) break;
    const TRef<YBItem*> item =
        TNode::CopyYBItemFromURLWithTimeout(node->CopyURL().get(), left).value;
    if (item) fetched.emplace_back(node, item);
  }
  TNode::AttachYBItemsMetadata(fetched, /*withProvider=*/true, /*notify=*/true);
}

}  // namespace

TRef<YBItem*> TNode::GetYBItem() const {
  return GetFSInfo()->GetYBItem();
}

TRef<YBProviderDomain*> TNode::GetYBProvider() const {
  TRef<YBProviderDomain*> domain = GetFSInfo()->GetYBProvider();
  // Every synchronisation asks for every child, and most programs have no provider at all.
  if (domain || !YBItemManagerInstance()) return domain;
  for (TNodePtr above = GetParent(); above && !domain; above = above->GetParent())
    domain = above->GetFSInfo()->GetYBProvider();
  return domain;
}

void TNode::AttachYBItemsMetadata(const NodesAndItems& items, bool withProvider, bool notify) {
  TNodeEventPtrs events;
  for (const auto& [node, item] : items) Attach(*node, item.get(), withProvider, events);
  if (notify) events.SendNotifications();
}

void TNode::AttachCreateYBItemIfNeeded(bool withProvider) {
  if (!CanHaveItem(*this) || GetYBItem()) return;
  TRef<YBItem*> item = LibraryItemFor(*this);
  if (!item) item = CopyYBItemFromURLWithTimeout(CopyURL().get()).value;
  if (item) AttachYBItemsMetadata({{this, item}}, withProvider, /*notify=*/true);
}

TRef<YBItem*> TNode::FetchYBItem() {
  // The node may not know its domain yet either.
  if (CanHaveItem(*this) && !GetYBItem() && YBProviderDomainForURL(QkURL().get()))
    AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  return GetYBItem();
}

void TNode::UpdateYBItemsMetadata(const TNodePtrs& children) {
  if (children.empty() || !CanHaveItem(*this)) return;
  const TChildrenList* const list = GetChildrenList();
  const std::shared_ptr<ICollectionObserver> observer =
      list ? list->GetCollectionStatusObserver() : nullptr;
  const TRef<YBProviderDomain*> domain = GetYBProvider();
  if (!observer && !domain) return;
  if (domain && (IsLocalStorageDomainID(domain->identifier()) ||
                 IsExternalDeviceDomainID(domain->identifier())))
    return;

  const Volume volume = GetVolumeInfo();
  DispatchQueue* const queue = volume ? volume->GetSynchingRuvoQueue() : nullptr;
  if (!queue) return;
  if (observer)
    queue->async([observer] { observer->updateNodesYBItemsFromCollection(); });
  else
    queue->async([children] { FetchMissingItems(children); });
}

void TNode::ClearYBItems() {
  TChildrenList* const list = GetChildrenList();
  if (!list) return;
  NodesAndItems cleared;
  for (TNodePtr& child : list->CopyChildren()) cleared.emplace_back(std::move(child), nullptr);
  AttachYBItemsMetadata(cleared, /*withProvider=*/false, /*notify=*/true);
  list->StopCollectionStatusObserver();
}

void TNode::DetachYBItemsMetadata() {
  GetFSInfo()->UpdateBayline(nullptr);
  for (const TNodePtr& folder : RecursiveChildrenAndSelf(/*observedOnly=*/false))
    folder->ClearYBItems();
}
