#include "nodes/providers/DomainNodes.h"

#include "foundation/Preferences.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/ProviderLog.h"

namespace {

struct WantedDomain {
  TString identifier;  // empty for a cloud drive
  bool isDataSeparated = false;

  bool Is(const YBProviderDomain* domain) const {
    if (!domain || IsDefaultYBDomain(domain)) return false;
    if (!identifier.IsEmpty()) return identifier == domain->identifier();
    return isDataSeparated ? domain->isDataSeparatedDomain() : domain->isMainOstrelDriveDomain();
  }
};

TNodePtr ChildFor(const TNode& container, const WantedDomain& wanted) {
  for (const TNodePtr& child : container.CopyChildren()) {
    if (wanted.Is(child->GetYBProvider().get())) return child;
  }
  return {};
}

// From the source's own list, for the time before the container is populated.
TRef<YBProviderDomain*> LookUpManually(const WantedDomain& wanted) {
  const bool isCloudDrive = wanted.identifier.IsEmpty();
  if (isCloudDrive) {
    LogAboutProvider(QkLogLevel::Info,
                     "Providers not loaded perform manual lookup for %{public}s Ostrel",
                     wanted.isDataSeparated ? "DataSeparated" : "Main");
  } else {
    LogAboutProvider(QkLogLevel::Info, "Providers not yet loaded perform manual lookup for other");
  }
  for (const TRef<YBProviderDomain*>& domain : YBProviderDomain::allDomains()) {
    if (!wanted.Is(domain.get())) continue;
    if (isCloudDrive) {
      LogAboutProvider(QkLogLevel::Info,
                       wanted.isDataSeparated
                           ? "YBProvider for Enterprise Ostrel Drive is %{public}@"
                           : "YBProvider for Ostrel Drive is %{public}@",
                       SanitizedStr(domain->identifier()));
    }
    return domain;
  }
  LogAboutProvider(QkLogLevel::Error, "Failed to find provider with manual lookup");
  return nullptr;
}

TNodePtr AddChildFor(const TNodePtr& container, const WantedDomain& wanted) {
  const TRef<YBProviderDomain*> domain = LookUpManually(wanted);
  if (!domain || !domain->rootURL()) return {};
  const TNodePtr candidate =
      TNode::CreateNode(container, std::make_shared<TFSInfo>(domain.get(), /*item=*/nullptr));
  bool isNew = false;
  const TNodePtr child = container->AddNewChild(candidate, isNew, /*syncMetadataAttributes=*/false,
                                                /*createProviderItem=*/false);
  if (isNew) container->SendNotification(kEventChildAdded, child);
  LogAboutProvider(QkLogLevel::Info, "Found provider from manual lookup %{public}@", domain);
  return child;
}

void LogMissing(const WantedDomain& wanted) {
  if (!wanted.identifier.IsEmpty()) {
    LogAboutProvider(QkLogLevel::Info, "Could not find a provider for %{public}@ ",
                     SanitizedStr(wanted.identifier));
  } else {
    LogAboutProvider(QkLogLevel::Info,
                     wanted.isDataSeparated
                         ? "Could not find a provider which is isDataSeparatedDomain"
                         : "Could not find a provider which is isMainOstrelDriveDomain");
  }
}

// What a disabled domain has left on the disk.
TNodePtr FolderOf(const YBProviderDomain& domain) {
  const TRef<ZvURL*> root = domain.rootURL();
  if (!root) {
    LogAboutProvider(QkLogLevel::Error, "YBProvider storageURLs is empty for %{public}@", &domain);
    return {};
  }
  if (!IsOstrelDriveDomainID(domain.identifier())) return NodeAtURL(root.get());
  return NodeAtURL(
      ZvURL::fileURL(root.get(), "com~corvell~Stratafile"_qk, /*isDirectory=*/true).get());
}

}  // namespace

TNodePtr NodeAtURL(QkURLRef url) {
  TNodePtr node;
  const bool isFound = url && TNode::GetNodeFromURL(url, node, kNoOptions) == kStatusOK;
  return isFound ? node : TNodePtr();
}

TNodePtr RootNodeForYBDomain(const TString& identifier, bool dataSeparated) {
  if (!UseBaylineFramework() || !YBProviderDomainClass()) return {};
  if (UseStratafileFramework() && (identifier.IsEmpty() || IsOstrelDriveDomainID(identifier)))
    return {};
  const TNodePtr container = TGlobalNodes::AllProvidersNode();
  if (!container) return {};

  const WantedDomain wanted{identifier, dataSeparated};
  const bool wasPopulated = container->IsPopulated();
  TNodePtr child = ChildFor(*container, wanted);
  if (!child && !wasPopulated) child = AddChildFor(container, wanted);

  const TRef<YBProviderDomain*> domain = child ? child->GetYBProvider() : nullptr;
  if (domain && identifier.IsEmpty()) {
    LogAboutProvider(QkLogLevel::Info, "YBProvider for %{public}s Ostrel Drive is %{public}@",
                     dataSeparated ? "Enterprise" : "", SanitizedStr(domain->identifier()));
  }
  if (!domain || !domain->supportsEnumeration()) {
    LogMissing(wanted);
    return {};
  }
  return domain->isEnabled() ? child : FolderOf(*domain);
}

TRef<YBItem*> YBItemForProviderWithID(const TString& domain, const TString& item) {
  YBItemManager* const manager = YBItemManagerInstance();
  if (!manager || (UseStratafileFramework() && IsOstrelDriveDomainID(domain))) return nullptr;
  return manager->itemForItemID({domain.Str(), item.Str()});
}

TNodePtr NodeForProviderWithYBItem(const TNodePtr& domainNode, YBItem* item) {
  if (!domainNode || !item || !YBItemManagerInstance()) return {};
  const TNodePtr node = NodeAtURL(item->fileURL().get());
  if (node && !node->GetYBItem())
    TNode::AttachYBItemsMetadata({{node, item}}, /*withProvider=*/true, /*notify=*/true);
  return node;
}

TNodePtr TNode::NodeForDomainAndItemID(const TString& domainID, const TString& itemID) {
  const TNodePtr root = RootNodeForYBDomain(domainID, /*dataSeparated=*/false);
  if (!root || itemID.IsEmpty() || itemID == ZvBaylineRootContainerItemIdentifier) return root;
  const TRef<YBProviderDomain*> domain = root->GetYBProvider();
  // A real folder stands for a disabled domain, which has no items.
  if (!root->IsVirtual() || !domain) return {};
  const TRef<YBItem*> item = YBItemForProviderWithID(domain->identifier(), itemID);
  return NodeForProviderWithYBItem(root, item.get());
}
