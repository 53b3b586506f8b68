// The record of a provider's domain, as the container of all domains lists it.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/cloud/ProviderItems.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/icons/ItemIcons.h"
#include "platform/threads/Clock.h"

using enum RecordFlag;

namespace {

// The innermost bundle at or around the path; the root or nothing when there is none.
TString EnclosingBundle(TString path) {
  for (; path.Length() > 1; path = path.Held()->deletingLastPathComponent()) {
    const TString extension = path.Held()->pathExtension();
    if (extension == "app" || extension == "framework" || extension == "appex") break;
  }
  return path;
}

// Null when the bundle is there but its icon cannot be read.
TRef<IconRef> CopyIconrefForProvider(const YBProviderDomain& domain) {
  const TString extensionPath = FileSystemPathOf(domain.extensionBundleURL().get());
  const TString path = EnclosingBundle(extensionPath);
  if (path.Length() <= 1) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
                 "extensionBundleURL.path %{public}@ not found for %{public}@",
                 SanitizedPath(extensionPath), &domain);
    }
    return SystemIcon(kGenericFolderIcon);
  }
  const TRef<ZvURL*> bundle = ZvURL::fileURL(path.Held(), /*isDirectory=*/true);
  if (!QkURLResourceIsReachable(bundle.get())) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
                 "path %{public}@ does not exist for %{public}@", SanitizedPath(path), &domain);
    }
    return SystemIcon(kGenericFolderIcon);
  }
  TRef<IconRef> icon;
  _XjGetIconRefForURL(bundle.get(), /*flags=*/0, icon);
  return icon;
}

// By its identifier, else by its place. The two questions share one time limit.
TRef<YBItem*> FetchRootItem(YBItemManager& manager, const YBProviderDomain& domain) {
  const SteadyTime deadline = SteadyAfter(gSourceTimeLimit);
  TRef<QkErrorRef> error;
  TRef<YBItem*> item = manager.rootItemForProviderDomain(domain, &error);
  if (!error) return item;

  const TRef<ZvURL*> root = domain.rootURL();
  TRef<QkErrorRef> secondError;
  item = manager.itemForURL(root.get(), &secondError, deadline - SteadyNow());
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "fetchRootItemForProviderDomain returned %@ for %{public}@, but itemForURL returned "
               "%{public}@ for %{public}@, error: %{public}@",
               error, &domain, item, SanitizedURL(root.get()), secondError);
  }
  return item;
}

}  // namespace

TFSInfo::TFSInfo(YBProviderDomain* domain, YBItem* item) {
  BecomeVirtual(FSInfoVirtualType::ProviderDomain, ProviderDisplayName(*domain),
                kContainer | kSizesKnown | kVersionsFetched | kCanHideExtensionWanted);
  Set(kVisible, !domain->isHidden());
  const TRef<IconRef> icon = CopyIconrefForProvider(*domain);
  SetIconRef((icon ? icon : CopyGenericIconRef(/*skipTypeInformation=*/false)).get(),
             /*provisional=*/false);

  Store(&CloudPart::domain, domain);
  Store(&CloudPart::item, item);
  if (YBItemManager* const manager = item ? nullptr : YBItemManagerInstance()) {
    SetURLs(nullptr, QkURLCreateFileReferenceURL(domain->rootURL().get()));
    Store(&CloudPart::item, FetchRootItem(*manager, *domain));
  }
  FetchXqSymbolForSidebar();
}
