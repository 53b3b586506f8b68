// Which entry of a sidebar container stands for a node.
#include <algorithm>

#include "foundation/CompareObjects.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/Node.h"
#include "nodes/sidebar/SidebarEntries.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

// Aliases may lead in a circle.
bool LeadsTo(const TNodePtr& alias, const TNodePtr& node) {
  TNodePtrs met;
  for (TNodePtr step = alias->GetAliasTarget(); step; step = step->GetAliasTarget()) {
    if (step == node) return true;
    if (std::ranges::find(met, step) != met.end()) break;
    met.push_back(step);
  }
  return false;
}

bool StandsForDomain(TNode& entry, const TNode& node) {
  const TRef<YBProviderDomain*> domain = node.GetFSInfo()->GetYBProvider();
  const TRef<ZvURL*> root = domain ? domain->rootURL() : nullptr;
  const std::shared_ptr<TFileListItem> item = entry.GetFSInfo()->GetFileListItem();
  if (!root || !item || !item->IsOstrelProviderEntry() || item->BundleID() != domain->identifier())
    return false;
  const TString folderName = TFileListItem::OriginalPath(item->Item()).Held()->lastPathComponent();
  if (folderName == root->lastPathComponent()) return true;

  // The domain's folder has had another name when the entry was made.
  const TRef<YBItem*> rootItem = node.GetYBItem();
  const TRef<ZvURL*> url = rootItem ? rootItem->fileURL() : nullptr;
  if (!url) return false;
  entry.ResolveSharedFileListAliasIfNeeded();
  const TNodePtr target = entry.GetAliasTarget();
  return target && CompareQkObjects(target->QkURL().get(), url.get());
}

bool StandsFor(const TNodePtr& entry, const TNodePtr& node) {
  if (node->VirtualType() == FSInfoVirtualType::Computer)
    return entry->VirtualType() == FSInfoVirtualType::Computer;
  if (node->NodeIs(kNodeIsOfMediaDevice)) {
    return entry->NodeIs(kNodeIsOfMediaDevice) &&
           entry->GetFSInfo()->ObjectIdentifier() == node->GetFSInfo()->ObjectIdentifier();
  }
  if (node->VirtualType() == FSInfoVirtualType::ProviderDomain)
    return StandsForDomain(*entry, *node);
  return LeadsTo(entry, node);
}

}  // namespace

int32_t TNode::FindVirtualProxyIn(const TNodePtr& node, TNodePtr& proxy, uint32_t& index) const {
  const TNodePtrs entries = node && IsVirtual() ? CopySidebarEntries(*this) : TNodePtrs();
  const auto found =
      std::ranges::find_if(entries, [&](const TNodePtr& entry) { return StandsFor(entry, node); });
  proxy = found != entries.end() ? *found : TNodePtr();
  index = proxy ? static_cast<uint32_t>(proxy->GetFSInfo()->GetIndex()) : 0;
  return proxy ? kStatusOK : kStatusNoSuchThing;
}
