// From the path of a folder in which something has changed, to the nodes that have to look.
#include <ranges>

#include "events/watching/ChangeOptions.h"
#include "events/watching/Watching.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/volumes/Mounts.h"

namespace {

// Volumes and home folders appear without anybody having listed the folder that holds them. This
// queue serves all volumes, so it never asks a server.
bool IsAskedOnDisk(const TNode& folder) {
  if (!folder.IsContainer() || !folder.IsLocalVolume()) return false;
  const TNodePtr home = TGlobalNodes::GetIfMade(GlobalNode::kHome);
  return (home && home->GetParent() == &folder) ||
         MountTable::current()->holdsMountPoints(folder.Path().Utf8());
}

TNodePtr StepDown(const TNodePtr& folder, const TString& name, NodeRequestOptions options) {
  if (HasAny(options, kChangeIsUnmount) && IsAskedOnDisk(*folder))
    folder->HandleSync(kSyncPopulate);
  TNodePtr child = folder->FindChildButDontSynchronize(name);
  if (!child && IsAskedOnDisk(*folder))
    child = folder->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  if (!child || !child->IsSymlink()) return child;

  TNodePtr target;
  return child->FollowAlias(target, nullptr, kFollowDeeply) == kStatusOK ? target : TNodePtr();
}

// Empty when the path has no node. Adds the folders on the way, the outermost first.
TNodePtr WalkTo(const TString& path, NodeRequestOptions options, TNodePtrs& folders) {
  TNodePtr node = TGlobalNodes::BootNode();
  for (const TString& name : TPathName(path)) {
    if (!node) break;
    if (node->IsContainer()) folders.push_back(node);
    node = StepDown(node, name, options);
  }
  if (node && node->IsContainer()) folders.push_back(node);
  return node;
}

}  // namespace

void HandleTreeIsWatched(const TString& path) {
  TNodePtrs folders;
  if (const TNodePtr top = WalkTo(path, kNoOptions, folders)) RenewSizesOfTree(top);
}

void TNode::HandleChange(const TString& path, NodeRequestOptions options) {
  TNodePtrs folders;
  const TNodePtr node = WalkTo(path, options, folders);
  if (!node) {
    if (path.EndsWith("/Desktop/"_qk) && LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::General, QkLogLevel::Default, "Dropped flickpost for %{public}@",
                 SanitizedPath(path));
    }
  } else if (!HasAny(options, kChangeIsUnmount)) {
    node->HandleListeners(options);
  } else if (const TNodePtr parent = node->GetParent()) {
    parent->RequestSynchronize(kSyncPopulate);
  }
  for (const TNodePtr& folder : folders | std::views::reverse) {
    folder->GetChildrenList()->fHasChangedBelow = true;
    folder->HandleRecursiveListeners();
  }
}
