#include "nodes/sync/VirtualChildren.h"

#include "events/tasks/ExternalSources.h"
#include "foundation/Log.h"
#include "fsaccess/items/CloudDrive.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/providers/ProviderLog.h"
#include "nodes/sidebar/SidebarLists.h"
#include "platform/lists/SharedFileList.h"
#include "platform/network/BrowserNode.h"
#include "platform/sources/CloudAccounts.h"

namespace {

using Kind = FSInfoVirtualType;
using Records = std::vector<TFSInfo::Ptr>;

// -- Devices, providers and the cloud drive

void AddMediaDevices(TNode& container, Records& records) {
  const auto observer = container.GetExternalRegistration().ChorviaObserver();
  if (!observer) return;
  for (const TRef<DruvDevice*>& device : observer->chorviaDevices())
    records.push_back(std::make_shared<TFSInfo>(device.get()));
}

int32_t AddProviderDomains(TNode& container, Records& records) {
  if (!gCloudObservers) return kStatusOK;
  const auto observer = container.GetExternalRegistration().ProvidersObserver();
  if (!observer || !observer->firstUpdateReceived()) {
    LogAboutProvider(QkLogLevel::Debug, "YBProviders not fetched");
    return kStatusNoProvider;
  }
  for (const TRef<YBProviderDomain*>& domain : observer->providers())
    records.push_back(std::make_shared<TFSInfo>(domain.get(), static_cast<YBItem*>(nullptr)));
  return kStatusOK;
}

void AddCloudLibraries(const TNode& container, Records& records) {
  const auto observer = container.GetChildrenList()->GetCollectionStatusObserver();
  if (!observer || !OstrelDriveYBFSEnabled()) return;
  for (const TRef<YBItem*>& item : observer->ybItems()) {
    auto record = std::make_shared<TFSInfo>();
    if (record->Initialize(item.get()) == kStatusOK) records.push_back(std::move(record));
  }
}

void AddCloudAccounts(Records& records) {
  const auto accounts = QXAccountDescriptor::allLoggedInAccountDescriptors();
  if (accounts.empty()) return;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::DataSeparation, QkLogLevel::Default,
               "Ostrel accounts list %{private}@",
               ZvArray::with(std::vector<TRef<ZvObject*>>(accounts.begin(), accounts.end())));
  }
  for (const TRef<QXAccountDescriptor*>& account : accounts) {
    if (IsMainOstrelAccount(account.get())) continue;
    records.push_back(
        std::make_shared<TFSInfo>(account.get(), Kind::AllDataSeparatedCloudLibraries));
  }
}

void AddLibrariesInBackup(const TFSInfo& container, Records& records) {
  const TRef<QkURLRef> home = container.GetCloudLibDescriptorURL();
  if (!home) return;
  for (const auto& library : QXContainer::documentsContainersInBackupHomeAtURL(home.get())) {
    if (library->documentsURL() && !QkEqual(library->identifier().get(), QXDefaultContainerID))
      records.push_back(std::make_shared<TFSInfo>(library.get()));
  }
}

// -- The sidebar

void HideSurplusTags(const Records& tags) {
  int64_t unpinned = 0;
  for (const TFSInfo::Ptr& tag : tags) {
    if (!tag->Has(RecordFlag::kVisible) || tag->IsTagPinnedInSidebar()) continue;
    if (unpinned++ >= sMaxUnpinnedTagCount) tag->SetTagShowInSidebar(false);
  }
}

// An entry's index is its place in the list, also after one that is left out.
int32_t AddListEntries(XjSharedFileListRef list, Kind kind, Records& records) {
  const std::optional<XjSharedFileListSnapshot> snapshot = XjSharedFileListCopySnapshot(list);
  if (!snapshot) return kStatusIOError;
  for (size_t i = 0; i < snapshot->items.size(); ++i) {
    auto record = std::make_shared<TFSInfo>(kind, snapshot->items[i].get());
    if (record->VirtualType() == Kind::NetworkRemoteDisk && !HqDeviceSupportsRemoteDisc()) continue;
    record->SetIndex(static_cast<int32_t>(i));
    records.push_back(std::move(record));
  }
  if (kind == Kind::Tag) HideSurplusTags(records);
  return kStatusOK;
}

int32_t AddAllTags(Records& records) {
  if (!TNode::CopyTagQuery()) return kStatusOK;
  // LATER(searches): a record for each tag that the query has found, with its count and colour.
  records = MergeWithSidebarTags({});
  return kStatusOK;
}

}  // namespace

int32_t FetchVirtualChildren(TNode& container, Records& children) {
  const TFSInfo::Ptr record = container.GetFSInfo();
  switch (record->VirtualType()) {
    case Kind::MediaDevices:
      AddMediaDevices(container, children);
      return kStatusOK;
    case Kind::ProviderDomains:
      return AddProviderDomains(container, children);
    case Kind::AllCloudLibraries:
    case Kind::AllDataSeparatedCloudLibraries:
      AddCloudLibraries(container, children);
      return kStatusOK;
    case Kind::AllCloudAccounts:
      AddCloudAccounts(children);
      return kStatusOK;
    case Kind::CloudLibrariesInBackup:
      AddLibrariesInBackup(*record, children);
      return kStatusOK;
    case Kind::AllTags:
      return AddAllTags(children);
    default:
      break;
  }

  // LATER(network browsers): first the nodes or endpoints of the container's browser, if that is
  // open, each with its position as its index.
  if (const TRef<XjSharedFileListRef> list = OpenSidebarList(record->VirtualType()))
    return AddListEntries(list.get(), record->VirtualType(), children);
  // LATER(searches): a record for each hit of the query, with a running index.
  return record->GetNodeQuery() ? kStatusNotSupported : kStatusOK;
}

void TellSourceOfMerge(TNode& container) {
  if (container.VirtualType() != Kind::ProviderDomains) return;
  if (const auto observer = container.GetExternalRegistration().ProvidersObserver())
    observer->collectionSynched();
}

Records MergeWithSidebarTags(TagRecords inUse) {
  const TNodePtr sidebar = TNode::GetProjectsNode();
  for (const TNodePtr& tag : sidebar ? sidebar->CopyChildren() : TNodePtrs()) {
    const TFSInfo::Ptr live = tag->GetFSInfo();
    TFSInfo::Ptr& entry = inUse[live->Name()];
    if (entry) live->SetTagCount(entry->GetTagCount());
    entry = live->CopyFSInfo();
  }
  Records records;
  records.reserve(inUse.size());
  for (auto& [name, record] : inUse) records.push_back(std::move(record));
  return records;
}
