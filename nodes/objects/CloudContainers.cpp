/*
 * Finds the nodes for the cloud drive's default container and for the containers of libraries and
 * providers. The default container is derived from a root URL, which comes from the provider
 * domain if the drive runs that way and from the account if not. Each kind exists for the main and
 * for the data-separated account. The other containers are global nodes, given out only while the
 * library is open.
 */
#include "nodes/objects/CloudContainers.h"

#include "foundation/Redaction.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/providers/ProviderLog.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/threads/Dispatch.h"

namespace {

TRef<WvNode*> DefaultContainerOfDomainWithID(QkStringRef identifier) {
  const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainWithID(identifier);
  const TRef<ZvURL*> root = domain ? domain->rootURL() : nullptr;
  // Covers both a domain that isn't found and one that has no root; the caller gets null in either
  // case.
  if (!root) {
    LogAboutProvider(QkLogLevel::Error, "No Ostrel container because no domain storageURL");
    return nullptr;
  }
  // The root is asked for with materialize set, before the container inside it is looked at.
  if (IsDatalessDomain(root.get(), /*materialize=*/true))
    LogAboutProvider(QkLogLevel::Default, "Root of Ostrel Drive is dataless: %{public}@",
                     SanitizedURL(root.get()));

  const TRef<ZvURL*> url = DefaultContainerURL(root.get());
  if (IsDatalessDomain(url.get(), /*materialize=*/false)) {
    LogAboutProvider(QkLogLevel::Default, "com~corvell~Stratafile is dataless: %{public}@",
                     SanitizedURL(url.get()));
    // The container is materialized on a background queue, so the caller gets its node without
    // waiting for that. The block holds its own reference to the URL, which therefore outlives
    // this function.
    DispatchQueue::global(DispatchQueue::Priority::Background)->async([url] {
      IsDatalessDomain(url.get(), /*materialize=*/true);
    });
  }
  return WvNode::wvNodeFromURL(url.get());
}

TRef<WvNode*> DefaultContainerOfAccount(const QXAccountDescriptor* account) {
  const TRef<ZvURL*> root = account ? account->rootURL() : nullptr;
  // Without an account or a root there is no container, and the result is null as in the domain's
  // case.
  return root ? WvNode::wvNodeFromURL(DefaultContainerURL(root.get()).get()) : nullptr;
}

TRef<WvNode*> DefaultContainer(bool dataSeparated) {
  if (OstrelDriveYBFSEnabled())
    return DefaultContainerOfDomainWithID(OstrelDriveDomainIDForDataSeparated(dataSeparated).get());
  return DefaultContainerOfAccount(
      (dataSeparated ? DataSeparatedOstrelAccount() : QXAccountDescriptor::mainAccountDescriptor())
          .get());
}

// One that was made before the library opened would never work.
TRef<WvNode*> WellKnown(TNodePtr (*node)()) {
  // The function is passed in and not its result, so that while the library is closed the node
  // isn't even asked for.
  return TNode::IsContextOpen() ? WvNodeFromTNode(node()) : nullptr;
}

}  // namespace

TRef<ZvURL*> DefaultContainerURL(QkURLRef root) {
  // Only builds the URL below the root; whether the folder exists isn't checked here.
  return ZvURL::fileURL(root, "com~corvell~Stratafile"_qk, /*isDirectory=*/true);
}

TRef<WvNode*> WvNode::OstrelDefaultContainer() {
  return DefaultContainer(/*dataSeparated=*/false);
}
TRef<WvNode*> WvNode::dataSeparatedOstrelDefaultContainer() {
  return DefaultContainer(/*dataSeparated=*/true);
}
TRef<WvNode*> WvNode::OstrelLibrariesContainer() {
  return WellKnown(TGlobalNodes::OstrelLibrariesContainerNode);
}
TRef<WvNode*> WvNode::dataSeparatedOstrelLibrariesContainer() {
  return WellKnown(TGlobalNodes::DataSeparatedOstrelLibrariesContainerNode);
}
TRef<WvNode*> WvNode::providerDomainsContainer() {
  return WellKnown(TGlobalNodes::AllProvidersNode);
}
