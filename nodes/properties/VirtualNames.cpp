#include "nodes/properties/VirtualNames.h"

#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sidebar/SidebarUpdateDisabler.h"
#include "platform/lists/SharedFileList.h"

namespace {

// A tag has up to two nodes. A container that nobody observes has no children, so either may be
// missing.
struct NodesOfTag {
  explicit NodesOfTag(const TString& name)
      : amongAll(Find(TGlobalNodes::AllTagsContainerNode(), name)),
        inSidebar(Find(TGlobalNodes::ProjectsNode(), name)) {}

  static TNodePtr Find(const TNodePtr& container, const TString& name) {
    if (!container) return {};
    return container->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  }

  const TNodePtr amongAll;
  const TNodePtr inSidebar;
};

// The list knows a tag by its name, so the item makes way for another. Null when that failed.
TRef<XjSharedFileListItemRef> ReplaceListItem(const TFSInfo& entry, const TString& name) {
  const TRef<XjSharedFileListRef> list = entry.CopyXjSharedFileListRef();
  const TRef<XjSharedFileListItemRef> old = entry.CopyXjSharedFileListItemRef();
  if (!old) return nullptr;
  TRef<XjSharedFileListItemRef> item =
      TNode::CreateTagNode(list.get(), name, entry.GetLabel(), /*after=*/old.get(),
                           entry.Has(RecordFlag::kVisible), /*pinned=*/true);
  if (item && !QkEqual(item.get(), old.get())) XjSharedFileListItemRemove(list.get(), old.get());
  return item;
}

void StandFor(TNode& tag, XjSharedFileListItemRef item, TNodeEventPtrs& events) {
  const TFSInfo::Ptr current = tag.GetFSInfo();
  const auto fresh = std::make_shared<TFSInfo>(current->VirtualType(), item);
  fresh->SetTagCount(current->GetTagCount());
  tag.ReconcileProperties(fresh, events, /*keepProviderItem=*/true);
}

}  // namespace

int32_t RenameVirtualNode(TNode& node, const TString& name) {
  int32_t status = kStatusOK;
  const auto rename = [&] {
    status = node.GetFSInfo()->Rename(name, /*acceptSameName=*/false).error;
  };
  const StParentLocked parent(node);
  if (parent.List()) {
    parent.List()->ChangeChild(node, rename);
  } else {
    rename();
  }
  return status;
}

int32_t TNode::SetComputerName(const TString& name) {
  const TString stored = SlashesToColons(name);
  const int32_t status =
      stored == Name() ? kStatusNothingChanged : RenameVirtualNode(*this, stored);
  SendNotification(kEventPropertyChanged, this, prName);
  return status;
}

int32_t TNode::SetTagName(const TString& name) {
  // The sidebar's container of tags is of the same kind, and a tag may bear its name.
  if (IsContainer() || name == Name()) return kStatusOK;
  if (name.IsEmpty()) return kStatusBadName;
  const NodesOfTag tag(Name());
  const NodesOfTag other(name);
  if ((other.amongAll && other.amongAll != tag.amongAll) ||
      (other.inSidebar && other.inSidebar != tag.inSidebar))
    return kStatusExists;

  TNodeEventPtrs events;
  // A listing of the sidebar in between would find both items, or take the new one for a new tag.
  const TSidebarUpdateDisabler disabler(TGlobalNodes::ProjectsNode());
  const TRef<XjSharedFileListItemRef> item =
      tag.inSidebar ? ReplaceListItem(*tag.inSidebar->GetFSInfo(), name) : nullptr;
  if (tag.inSidebar && !item) return kStatusIOError;
  if (item) {
    StandFor(*tag.inSidebar, item.get(), events);
    if (tag.amongAll) StandFor(*tag.amongAll, item.get(), events);
  } else if (tag.amongAll) {
    RenameVirtualNode(*tag.amongAll, name);
    events.AddEvent(tag.amongAll, kEventPropertyChanged, tag.amongAll, prName);
  }
  events.SendNotifications();
  return kStatusOK;
}
