#include "nodes/sync/RecordRefresh.h"

#include "events/tasks/ExternalSources.h"
#include "foundation/Redaction.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/providers/ProviderLog.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/sources/CloudAccounts.h"

namespace {

using Kind = FSInfoVirtualType;

// -- Real items

// A node is what has its name in its parent. Only one without a parent follows its own URL.
int32_t ReadAgain(const TFSInfo& current, const TNodePtr& parent, TFSInfo& fresh) {
  if (parent) return fresh.Initialize(parent->GetFSInfo().get(), current.Name());
  const TRef<QkURLRef> url = current.CreateQkURLRef();
  return url ? fresh.initialize(url.get(), XjProperties::Fetch) : kStatusNoPath;
}

int32_t RefreshItem(TNode& node, NodeRequestOptions options, TNodeEventPtrs& events) {
  // The record is made first: its reading number is then older than a rename that is missed here.
  const auto fresh = std::make_shared<TFSInfo>();
  const TNodePtr parent = node.GetParent();
  const TFSInfo::Ptr current = node.GetFSInfo();
  if (const int32_t status = ReadAgain(*current, parent, *fresh)) return status;
  fresh->FetchEnumeratorProperties();

  if (const auto domain =
          HasAny(options, kSyncProviderDomain) ? current->GetYBProvider() : nullptr) {
    if (!UseStratafileFramework() || !IsOstrelDriveDomainID(domain->identifier()))
      fresh->UpdateBayline(nullptr);
  }
  if (const int32_t status = node.FetchAdditionalPropertiesForSync(fresh, /*withProvider=*/true))
    return status;

  const bool isReplaced = node.ReconcileProperties(fresh, events, /*keepProviderItem=*/true);
  if (isReplaced && parent) {
    parent->RequestGlimmarkAttributeSynchronize();
    node.AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  }
  return kStatusOK;
}

// -- The folders that providers keep outside their domains

// An item's description holds its name, so the log says only whether there is one.
void LogItem(const char* format, ZvString* path, const TNode& node) {
  const auto shown = [](bool isThere) -> ZvString* { return isThere ? "<private>"_qk : nullptr; };
  LogAboutProvider(QkLogLevel::Default, format, path, shown(static_cast<bool>(node.GetYBItem())),
                   shown(static_cast<bool>(node.GetYBProvider())));
}

void RefreshDetachedRoot(QkURLRef url) {
  const bool isDetached = TDetachedSyncRoots::IsDetached(url);
  const TRef<ZvString*> path = LogWithVantlogEnabled() ? SanitizedPath(url->path()) : nullptr;
  LogAboutProvider(QkLogLevel::Default,
                   "Force fetching node for %{public}@ since detachment state changed", path);

  TNodePtr node;
  const int32_t status =
      TNode::GetNodeFromURL(url, node, kLookupSyncsEveryFolder | kSyncRecordOnly);
  if (status != kStatusOK || !node) {
    LogAboutProvider(QkLogLevel::Error, "Couldn't find node for detached url %{public}@ status=%d",
                     path, status);
    return;
  }
  if (!isDetached || node->GetYBItem()) return;
  LogItem("Force fetch of ybitem of %{public}@\nitem=%{public}@\nprovider=%{public}@", path.get(),
          *node);
  node->AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  LogItem("After force fetch of %{public}@\nitem=%{public}@\nprovider=%{public}@", path.get(),
          *node);
  if (!node->GetYBItem())
    LogAboutProvider(QkLogLevel::Error, "Failed to find ybitem for %{public}@", path);
}

void RefreshDetachedRoots(TNode& domains) {
  const auto observer = domains.GetExternalRegistration().ProvidersObserver();
  const TRef<ZvArray*> changed =
      TDetachedSyncRoots::Sync(observer ? observer->providers() : YBProviderDomain::List());
  if (!changed) return;
  LogAboutProvider(QkLogLevel::Default, "Detached Sync Roots changed, updating %lu urls",
                   changed->count());
  for (const TRef<ZvObject*>& url : *changed) RefreshDetachedRoot(static_cast<QkURLRef>(url.get()));
}

// -- Virtual items

// Null for those that change only with the listing of their container.
TFSInfo::Ptr FreshVirtualRecord(const TFSInfo& current) {
  if (current.VirtualType() == Kind::CloudLibrary) {
    const TRef<QXContainer*> library = current.Stored(&CloudPart::container);
    return library && !OstrelDriveYBFSEnabled() ? std::make_shared<TFSInfo>(library.get())
                                                : nullptr;
  }
  if (const HqNodeRef browsed = current.GetHqNode()) {
    const auto fresh = std::make_shared<TFSInfo>(current.VirtualType(), browsed);
    fresh->SetIndex(current.GetIndex());
    return fresh;
  }
  // LATER(searches): a hit gets a record from its query's present values, and the query a new
  // generation when they differ. Unless kSyncKeepQueryUpdates, the query waits meanwhile.
  return nullptr;
}

}  // namespace

int32_t RefreshRecord(TNode& node, NodeRequestOptions options, bool wantsChildren,
                      TNodeEventPtrs& events) {
  const TFSInfo::Ptr current = node.GetFSInfo();
  if (!current->IsVirtual()) {
    if (wantsChildren && current->Has(RecordFlag::kMountTrigger)) current->TriggerMount();
    return RefreshItem(node, options, events);
  }
  if (current->VirtualType() == Kind::ProviderDomains) {
    RefreshDetachedRoots(node);
  } else if (const TFSInfo::Ptr fresh = FreshVirtualRecord(*current)) {
    node.ReconcileProperties(fresh, events, /*keepProviderItem=*/true);
  }
  return kStatusOK;
}
