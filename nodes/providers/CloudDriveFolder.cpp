#include "nodes/providers/CloudDriveFolder.h"

#include "events/tasks/ExternalSources.h"
#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/providers/DomainNodes.h"
#include "nodes/providers/ProviderLog.h"

namespace {

void AttachItems(const ZvArray& urls) {
  for (const TRef<ZvObject*>& url : urls) {
    if (const TNodePtr node = NodeAtURL(static_cast<QkURLRef>(url.get())))
      node->AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  }
}

// The contents of a folder that was never opened may still be with the provider.
void AttachItemOfRoot(TNode& folder, QkURLRef url, const YBProviderDomain& domain) {
  folder.AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  if (folder.GetYBItem()) return;
  LogAboutProvider(QkLogLevel::Error, "No ybitem found for provider root %{public}@", &domain);
  if (IsDatalessNow(url)) {
    IsDatalessDomain(url, /*materialize=*/true);
    folder.AttachCreateYBItemIfNeeded(/*withProvider=*/true);
  }
  const TFSInfo::Ptr record = folder.GetFSInfo();
  if (!record->GetYBProvider()) record->UpdateBayline(nullptr);
  if (folder.GetYBItem()) return;
  LogAboutProvider(QkLogLevel::Error,
                   "No ybitem found for provider root after trying to materialize %{public}@",
                   &domain);
  record->SetDisplayName(domain.domainFullDisplayName());
}

}  // namespace

TRef<YBProviderDomain*> DomainOfCloudDrive(bool dataSeparated) {
  const TRef<ZvString*> identifier = OstrelDriveDomainIDForDataSeparated(dataSeparated);
  TRef<QkErrorRef> error;
  TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainWithID(identifier.get(), &error);
  if (!domain) {
    LogAboutProvider(QkLogLevel::Error, "Failed to get provider domain for Ostrel Drive %@: %@",
                     identifier, error);
  }
  return domain;
}

void AssumeDetachedRootsOf(YBProviderDomain* domain) {
  static std::atomic<bool> isDone = false;
  if (isDone.exchange(true) || domain->storageURLs()->count() < 2) return;

  // While nobody observes the container of all domains, only this one is known.
  const TNodePtr container = TGlobalNodes::AllProvidersNode();
  if (!container) return;
  const auto observer = container->GetExternalRegistration().ProvidersObserver();
  const TRef<ZvArray*> urls = TDetachedSyncRoots::SetTemporaryDetachedItemsForProviders(
      observer ? observer->providersByAddingProviderIfNeeded(domain)
               : YBProviderDomain::List{domain});
  if (!urls) return;

  LogAboutProvider(QkLogLevel::Default, "Found temporary detached Sync roots, updating %lu urls",
                   urls->count());
  DispatchActivity(container->GetVolumeInfo()->GetSynchingRuvoQueue(), [container, observer, urls] {
    ExceptionSafeBlock([&] {
      const bool haveItems = observer && observer->populated();  // the container has seen to them
      if (!haveItems) AttachItems(*urls);
    });
  });
}

TNodePtr FolderOfDomain(const YBProviderDomain& domain) {
  const TRef<ZvURL*> url = domain.rootURL();
  const TNodePtr folder = NodeAtURL(url.get());
  if (folder && folder->GetParent()) AttachItemOfRoot(*folder, url.get(), domain);
  return folder;
}
