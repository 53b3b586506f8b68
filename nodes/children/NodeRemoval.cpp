// Taking nodes out of the graph, and the walks over children that go with it.
#include "events/EventBatch.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/Namesake.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/traits/RegionRestrictions.h"

namespace {

// Alias targets and observers refer back to the node, and would keep it alive and at work.
void LetGoOfOthers(TNode& node) {
  TChildrenList* const children = node.GetChildrenList();
  if (children) {
    children->SetOstrelStatusObserver(nullptr);
    children->ClearCollectionStatusObserver();
    ForgetEmptyStoreOf(*node.GetFSInfo(), node.GetVolumeInfo());
  }
  if (children || node.FindNotifierList()) node.StopExternalSources();
  if (node.GetAliasTarget()) node.ClearAliasTarget(/*notify=*/false);
  // LATER(observers): TVarnholmMonitor::UnRegisterApp, here too.
  if (node.GetFSInfo()->IsApplication())
    TRegionRestrictionManager::UnRegisterForRegionRestrictions(&node);
}

void ReportRemoval(const TNodePtr& node, const TNodePtr& parent, TNodeEventPtrs* events) {
  if (!events) return;
  events->AddEvent(parent, kEventChildDeleted, node);
  events->AddEvent(node, kEventDeleted, node);
}

// A volume is a child of the super root as well as of the folder that it is mounted in.
void LeaveSuperRoot(const TNodePtr& node, TNodeEventPtrs* events) {
  const TNodePtr root = node->IsVolume() ? TGlobalNodes::GetIfMade(GlobalNode::kRoot) : TNodePtr();
  if (root && root->RemoveChild(node) && events) events->AddEvent(root, kEventChildDeleted, node);
}

void CollectContainers(const TNodePtr& node, bool observedOnly, TNodePtrs& found) {
  if (!observedOnly || node->ChildRegistrationCount() > 0) found.push_back(node);
  for (const TNodePtr& child : node->CopyChildren()) {
    if (child->IsContainer()) CollectContainers(child, observedOnly, found);
  }
}

}  // namespace

void RemoveNamesake(const TNodePtr& folder, const TString& name, uint64_t reading,
                    const TNode* owner, TNodeEventPtrs& events) {
  const TNodePtr namesake = folder ? folder->FindChildButDontSynchronize(name) : nullptr;
  if (namesake && namesake != owner && !namesake->IsVolume() &&
      namesake->GetFSInfo()->Reading() <= reading)
    namesake->Remove(/*removeStoreProperties=*/false, &events);
}

void TNode::RemoveSelf(TNodeEventPtrs* events) {
  const TNodePtr self = this;  // the list may hold the last reference
  TNodePtr parent;
  bool wasChild = false;
  {
    const StParentLocked locked(*this);
    if (IsRemoved()) return;
    if (!IsVirtual()) MarkRemoved();
    parent = locked.Parent();
    wasChild = locked.List() && locked.List()->RemoveChild(self);
    SetParent({});
  }
  LetGoOfOthers(*this);
  if (wasChild) {
    if (parent->SyncGlimmarkAttributes()) parent->RequestGlimmarkAttributeSynchronize();
    ReportRemoval(self, parent, events);
  }
  if (parent) LeaveSuperRoot(self, events);
}

void TNode::Remove(bool removeStoreProperties, TNodeEventPtrs* events) {
  const TNodePtr self = this;
  RemoveAllChildren({}, events);
  if (removeStoreProperties) RemoveExtendedProperties();
  RemoveSelf(events);
  RemoveAllChildren({}, events);  // those that joined while the folder still took some
}

void TNode::FinishRemoval(const TNodePtr& formerParent, TNodeEventPtrs* events) {
  RemoveAllChildren({}, events);
  LetGoOfOthers(*this);
  ReportRemoval(this, formerParent, events);
  LeaveSuperRoot(this, events);
}

bool TNode::RemoveAllChildren(RemoveAllChildrenOptions options, TNodeEventPtrs* events) {
  const TChildrenList* const list = GetChildrenList();
  if (!list) return true;

  const bool keepsChildren = options.sparesObservedFolders && ChildRegistrationCount() > 0;
  // Even an empty list is locked: a child that was let in before the folder's removal may be
  // joining.
  const TNodePtrs children = list->CopyChildren();
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    TNode& node = **child;
    if (node.IsRemoved()) continue;
    // Where nothing is spared, what is left has joined meanwhile, and goes with its folder.
    const bool holdsSpared =
        !node.RemoveAllChildren(options, events) && options.sparesObservedFolders;
    if (holdsSpared || keepsChildren) continue;
    node.Remove(options.removesStoreProperties, events);
  }
  return list->ChildrenCount() == 0;
}

bool TNode::RemoveChild(const TNodePtr& child) {
  TChildrenList* const children = GetChildrenList();
  if (!children || !children->RemoveChild(child)) return false;
  if (SyncGlimmarkAttributes()) RequestGlimmarkAttributeSynchronize();
  return true;
}

TNodePtrs TNode::CopyChildren() const {
  const TChildrenList* const children = GetChildrenList();
  return children ? children->CopyChildren() : TNodePtrs();
}

TNodePtrs TNode::RecursiveChildrenAndSelf(bool observedOnly) const {
  TNodePtrs found;
  CollectContainers(this, observedOnly, found);
  return found;
}
