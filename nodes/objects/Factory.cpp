// Makes the object nodes, and with them the nodes.

#include <new>

#include "foundation/Preferences.h"
#include "nodes/globals/VolumeRecords.h"
#include "nodes/objects/CloudContainers.h"
#include "nodes/objects/CloudLibraryNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/traits/RegionRestrictions.h"
#include "platform/icons/ItemIcons.h"
#include "platform/sources/ProviderDomain.h"
#include "tamsket/objects/CustomNodes.h"

namespace {

// The node of a domain shows the state of its root folder, which so has to be in the graph.
void AttachRootOfDomain(const YBProviderDomain& domain) {
  TRef<ZvURL*> url = domain.rootURL();
  if (!url) return;
  if (domain.isOstrelDriveProvider()) url = DefaultContainerURL(url.get());
  TNodePtr root;
  if (TNode::GetNodeFromURL(url.get(), root, kNoOptions) == kStatusOK && root && root->GetParent())
    root->AttachCreateYBItemIfNeeded(/*withProvider=*/true);
}

// Clients make their nodes also before they open the library.
TFSInfo::Ptr MakeCustomRecord(const std::string& name) {
  PrepareVolumeRecords();
  return std::make_shared<TFSInfo>(FSInfoVirtualType::Document, name,
                                   SystemIcon(kGenericDocumentIcon),
                                   TCatalogInfo{.fIsContainer = true});
}

}  // namespace

WvVKNode::WvVKNode(const TNodePtr& parent, TFSInfo::Ptr record, TNode::Volume volume) {
  static_assert(sizeof(TNode) <= sizeof _node && alignof(TNode) <= 8);
  static_assert(sizeof(WvVKNode) == TNodePtr::kNodeOffset + sizeof _node);
  new (_node) TNode(parent, std::move(record), std::move(volume));
}

WvVKNode::~WvVKNode() {
  asTNode()->~TNode();
}

TNode* WvVKNode::asTNode() const {
  return std::launder(reinterpret_cast<TNode*>(const_cast<std::byte*>(_node)));
}

std::string WvVKNode::className() const {
  return "WvVKNode";
}

WvCustomNode::WvCustomNode(std::string className)
    : WvVKNode({}, MakeCustomRecord(className), nullptr), _className(std::move(className)) {}

std::string WvCustomNode::className() const {
  return _className;
}

TNodePtr TNode::CreateNode(const TNodePtr& parent, TFSInfo::Ptr record, Volume volume) {
  const auto make = [&]() -> WvVKNode* {
    switch (record->VirtualType()) {
      case FSInfoVirtualType::CloudLibrary:
        return new WvNode_OstrelAppLibrary(parent, record, std::move(volume));
      case FSInfoVirtualType::AllCloudLibraries:
      case FSInfoVirtualType::AllDataSeparatedCloudLibraries:
        return new WvNode_AllCloudLibraries(parent, record, std::move(volume));
      default:
        return new WvVKNode(parent, record, std::move(volume));
    }
  };
  const TNodePtr node = TAutoRef(make())->asTNode();

  // Only now that the object is whole may other threads get it.
  if (!record->RegionRestrictions().empty())
    TRegionRestrictionManager::RegisterForRegionRestrictions(node.get());
  // LATER(observers): register an application, or a symlink to one, with TVarnholmMonitor.
  if (const TRef<YBProviderDomain*> domain = record->GetYBProvider();
      domain && UseBaylineFramework())
    AttachRootOfDomain(*domain);
  return node;
}
