// The nodes of the folders in which the cloud drive keeps its documents.
#include "foundation/PathName.h"
#include "fsinfo/providers/CloudRoots.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/Node.h"
#include "nodes/providers/DomainNodes.h"
#include "nodes/providers/ProviderLog.h"

namespace {

template <class... Arguments>
void LogAboutSeparation(const char* format, const Arguments&... arguments) {
  if (LogWithVantlogEnabled())
    LogMessage(TLogCategory::DataSeparation, QkLogLevel::Error, format, arguments...);
}

TNodePtr SeparatedRootOfProvider() {
  const TNodePtr domainNode = RootNodeForYBDomain(TString(), /*dataSeparated=*/true);
  if (const TRef<YBProviderDomain*> domain = domainNode ? domainNode->GetYBProvider() : nullptr)
    return NodeAtURL(domain->rootURL().get());

  const TRef<ZvString*> identifier = OstrelDriveDomainIDForDataSeparated(/*dataSeparated=*/true);
  TRef<QkErrorRef> error;
  const TRef<YBProviderDomain*> domain =
      YBProviderDomain::providerDomainWithID(identifier.get(), &error);
  if (!domain) {
    LogAboutSeparation("Error looking up domain with id %{public}@ error=%{public}@",
                       SanitizedStr(identifier), error);
    return {};
  }
  const TNodePtr root = NodeAtURL(domain->rootURL().get());
  if (root && !root->GetYBProvider()) root->GetFSInfo()->UpdateBayline(nullptr);
  return root;
}

TNodePtr SeparatedRootOfAccount() {
  const TRef<QXAccountDescriptor*> account = DataSeparatedOstrelAccount();
  const TRef<ZvURL*> root = account ? account->rootURL() : nullptr;
  if (root && TString(root->path()).BeginsWith("/Users/"_qk)) {
    LogAboutSeparation("Data Separated root path is not on enterprise volume %{public}@",
                       SanitizedPath(root->path()));
  }
  return NodeAtURL(root.get());
}

// Where a live folder of the cloud drive lies in a backup. Null for one outside the live root.
TRef<QkURLRef> PlaceInBackup(QkURLRef folder, const TString& liveRoot, QkURLRef backupRoot) {
  const TString root = FileSystemPathOf(backupRoot);
  const std::optional<TString> tail =
      RemovePrefixPathOpt(liveRoot, FileSystemPathOf(folder), kKeepSeparators);
  if (liveRoot.IsEmpty() || root.IsEmpty() || !tail) return nullptr;
  return ZvURL::fileURL(AppendPath(root, *tail).Held(), /*isDirectory=*/true);
}

TRef<QkURLRef> FolderOfLibrary(const TNode& library, TString& liveRoot) {
  if (OstrelDriveYBFSEnabled()) return library.QkURL();
  const TRef<QXContainer*> container = library.GetFSInfo()->Stored(&CloudPart::container);
  const TRef<ZvURL*> documents = container ? container->documentsURL() : nullptr;

  const TNodePtr parent = library.GetParent();
  const TFSInfo::Ptr list = parent ? parent->GetFSInfo() : nullptr;
  if (!list || !list->GetCloudLibDescriptorURL()) return documents;
  if (liveRoot.IsEmpty()) liveRoot = GetMobileDocumentsPath();
  return PlaceInBackup(documents.get(), liveRoot, list->GetMobileDocumentsURL().get());
}

}  // namespace

TNodePtr TNode::MobileDocumentsNode() {
  return NodeAtURL(StratafileRootURL().get());
}

TNodePtr TNode::DataSeparatedMobileDocumentsNode() {
  return OstrelDriveYBFSEnabled() ? SeparatedRootOfProvider() : SeparatedRootOfAccount();
}

void TNode::ResolveQXContainer(TString& mobileDocumentsPath) {
  const TNodePtr folder = NodeAtURL(FolderOfLibrary(*this, mobileDocumentsPath).get());
  SetAliasTarget(folder, /*notify=*/false);
  if (folder) GetExtendedPropertyStore(folder->GetFSInfo(), /*create=*/true);
}
