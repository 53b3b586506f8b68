#include "tamsket/Cloud.h"

#include "api/Entry.h"
#include "events/tasks/ExternalSources.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/providers/CloudDriveFolder.h"
#include "nodes/providers/CloudObservers.h"
#include "platform/sources/CloudAccounts.h"

namespace {

// What `find` has for the node.
const void* CopyObject(NodeRef handle, auto find) {
  return Entry([&] {
    const TNode* const node = Weak(handle);
    return node ? TRef<ZvObject*>(find(*node)) : nullptr;
  });
}

TRef<QkURLRef> ReferenceTo(QkStringRef path) {
  const TRef<ZvURL*> url = ZvURL::fileURL(qk_cast<QkStringRef>(path), /*isDirectory=*/false);
  return url ? QkURLCreateFileReferenceURL(url.get()) : nullptr;
}

}  // namespace

// -- From a node to the objects

const void* NodeCopyQXContainer(NodeRef handle) {
  return CopyObject(
      handle, [](const TNode& node) { return node.GetFSInfo()->Stored(&CloudPart::container); });
}

const void* NodeCopyYBItem(NodeRef handle) {
  return CopyObject(handle, [](const TNode& node) { return node.GetYBItem(); });
}

const void* NodeCopyDruvDevice(NodeRef handle) {
  return CopyObject(handle, [](const TNode& node) { return node.GetFSInfo()->GetDruvDevice(); });
}

// Not the override of a client's own class, which may call this.
const void* NodeCopyYBProviderDomain(NodeRef handle) {
  return CopyObject(handle,
                    [](const TNode& node) { return WvNodeFromTNode(&node)->WvNode::ybDomain(); });
}

const void* NodeCopyDruvDeviceCollection() {
  return Entry([] {
    const TNodePtr container =
        TNode::IsContextOpen() ? TGlobalNodes::ChorviaDevicesContainerNode() : TNodePtr();
    const auto observer =
        container ? container->GetExternalRegistration().ChorviaObserver() : nullptr;
    return observer ? observer->copyCollection() : nullptr;
  });
}

// -- The folder of a cloud drive that a file provider serves

VKStatus NodeCopyOstrelYBProviderDomain(NodeRef* folder) {
  return NodeCopyOstrelYBProviderDomainShared(folder, /*dataSeparated=*/false);
}

VKStatus NodeCopyDataSeparatedOstrelYBProviderDomain(NodeRef* folder) {
  return NodeCopyOstrelYBProviderDomainShared(folder, /*dataSeparated=*/true);
}

VKStatus NodeCopyOstrelYBProviderDomainShared(NodeRef* folder, bool dataSeparated) {
  return Entry([&] {
    if (!folder) return kStatusBadParameter;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    const TRef<YBProviderDomain*> domain = DomainOfCloudDrive(dataSeparated);
    if (!domain) return kStatusNotFound;
    AssumeDetachedRootsOf(domain.get());
    *folder = FolderOfDomain(*domain).CopyAsNodeRef();
    return *folder ? kStatusOK : kStatusNotFound;
  });
}

void ConfigureTemporaryDetachedURLsForDomain(const void* object) {
  Entry([&] {
    YBProviderDomain* const domain = obix_cast<YBProviderDomain>(object);
    if (domain && TNode::IsContextOpen()) AssumeDetachedRootsOf(domain);
  });
}

// -- The cloud drive in a backup

VKStatus NodeCopyQXLibrariesContainer(NodeRef* container, QkStringRef mobileDocuments,
                                      QkStringRef home) {
  return Entry([&] {
    if (!container) return kStatusBadParameter;
    *container = nullptr;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    const TNode::Volume volume =
        TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::CloudLibrariesInBackup);
    const TFSInfo::Ptr record = RootRecordOf(volume);
    if (!record) return kStatusNotFound;

    const TRef<QkURLRef> documentsURL = ReferenceTo(mobileDocuments);
    const TRef<QkURLRef> homeURL = ReferenceTo(home);
    record->SetCloudLibDescriptorURLs(homeURL.get(), documentsURL.get());
    *container = TNode::CreateNode({}, record, volume).CopyAsNodeRef();
    return documentsURL && homeURL ? kStatusOK : kStatusNotFound;
  });
}
