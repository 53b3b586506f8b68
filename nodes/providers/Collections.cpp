// Which of a provider's collections holds a folder's items, and observing it anew.
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/ProviderLog.h"
#include "platform/threads/Dispatch.h"

namespace {

// The root item of the domain whose trash the node is, or null.
TRef<YBItem*> RootAboveTrash(const TNode& node) {
  const TNodePtr parent = node.Name() == ".Trash"_qk ? node.GetParent() : TNodePtr();
  const TRef<YBItem*> item = parent ? parent->GetYBItem() : nullptr;
  return item && item->isRootContainer() ? item : nullptr;
}

TRef<YBItemCollection*> TrashCollection(const YBItemManager& manager, const YBItem& root) {
  const TRef<ZvURL*> url = root.fileURL();
  if (const TRef<YBProviderDomain*> domain = YBProviderDomainForURL(url.get()))
    return manager.trashCollectionForProviderDomain(*domain);
  LogAboutProvider(QkLogLevel::Default, "Could not create trash collection for %{public}@",
                   SanitizedURL(url.get()));
  return nullptr;
}

void Restart(TNode& folder, DispatchQueue* queue) {
  TChildrenList* const list = folder.GetChildrenList();
  if (!list || !list->StopCollectionStatusObserver()) return;
  const TRef<YBItem*> item = TNode::CopyYBItemFromURLWithTimeout(folder.CopyURL().get()).value;
  // Without a new item the old one must go, and not be carried over.
  TNode::AttachYBItemsMetadata({{&folder, item}}, /*withProvider=*/static_cast<bool>(item),
                               /*notify=*/true);
  if (!item) return;
  list->StartCollectionStatusObserver(folder.YBItemsCollection(item.get()).get(), &folder, queue,
                                      /*restart=*/true);
}

}  // namespace

TRef<YBItemCollection*> TNode::YBItemsCollection(YBItem* item) const {
  if (const YBItemManager* const manager = YBItemManagerInstance()) {
    if (const TRef<YBItem*> root = RootAboveTrash(*this)) return TrashCollection(*manager, *root);
    if (item) return manager->collectionForFolderItem(*item);
    const bool isDomain = VirtualType() == FSInfoVirtualType::ProviderDomain;
    if (const TRef<YBProviderDomain*> domain = isDomain ? GetYBProvider() : nullptr)
      return manager->rootCollectionForProviderDomain(*domain);
  }
  LogAboutProvider(QkLogLevel::Default, "No collection for virtual type %d and item %{public}@",
                   static_cast<int>(VirtualType()), item);
  return nullptr;
}

TRef<YBItemCollection*> TNode::YBItemsCollectionFromURL() const {
  const YBItemManager* const manager = YBItemManagerInstance();
  if (!manager) return nullptr;
  const TRef<QkURLRef> url = CopyURL();
  TRef<YBProviderDomain*> domain = GetYBProvider();
  if (!domain) {
    LogAboutProvider(QkLogLevel::Info,
                     "No provider found for collection, looking up by url %{public}@",
                     SanitizedPath(Path()));
    domain = YBProviderDomain::providerDomainForURL(url.get());
  }
  if (!domain || !domain->isMainOstrelDriveDomain()) return nullptr;

  TRef<QkErrorRef> error;
  const TRef<YBItemCollection*> collection = manager->newCollectionWithItemAtURL(url.get(), &error);
  if (error) {
    LogAboutProvider(QkLogLevel::Error,
                     "Unable to load collection for url %{public}@ with error: %{public}@",
                     SanitizedURL(url.get()), error);
  }
  return collection;
}

void TNode::RestartObservingCollection() {
  const Volume volume = GetVolumeInfo();
  DispatchQueue* const queue = volume ? volume->GetSynchingRuvoQueue() : nullptr;
  if (!queue) return;
  // A client's callback may run on that very queue.
  if (queue->isCurrent())
    Restart(*this, queue);
  else
    queue->sync([&] { Restart(*this, queue); });
}

void TNode::RestartCollections(bool recursive) {
  if (!recursive) return RestartObservingCollection();
  for (const TNodePtr& folder : RecursiveChildrenAndSelf(/*observedOnly=*/true))
    folder->RestartObservingCollection();
}
