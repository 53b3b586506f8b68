// Finding the node that an alias stands for, and giving an alias file another one.
#include <optional>

#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/aliases/AliasTarget.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "tamsket/SpecialNodes.h"

namespace {

// For the nodes that stand for a well-known one, which may be missing. Nothing for all others.
std::optional<TNodePtr> WellKnownTarget(const TFSInfo& record) {
  if (record.VirtualType() == FSInfoVirtualType::Computer) return TGlobalNodes::RootNode();
  if (!record.GetFileListItem()) return std::nullopt;
  if (record.VirtualType() == FSInfoVirtualType::NetworkRemoteDisk)
    return TNode::GetNetworkNode(kSpecialNodeNetworkRemoteDisks);
  if (record.VirtualType() == FSInfoVirtualType::PeerSharing)
    return TNode::GetNetworkNode(kSpecialNodePeerSharing);
  return std::nullopt;
}

// A target that an unmount takes away is kept until that is over.
bool IsGone(const TNode& target) {
  if (target.Validate() == kStatusOK) return false;
  const TNode::Volume volume = target.GetVolumeInfo();
  return !volume || !volume->fUnmountAnnounced;
}

bool LacksOpenStore(const TNode& target) {
  if (!target.IsContainer()) return false;
  const TNode::Store store =
      target.GetExtendedPropertyStore(/*create=*/false, /*forIconPosition=*/false);
  return !store || !store->IsOpen();
}

int32_t FindTarget(const TFSInfo& alias, NodeRequestOptions options, TNodePtr& target) {
  TFSInfo::Ptr record;
  if (const int32_t status = alias.FollowAlias(options, record)) return status;
  // LATER(searches): the target is a node of that record without a parent. Install it, and then
  // call TNodeQuery::StartQuery on it.
  if (alias.VirtualType() == FSInfoVirtualType::QueryAlias) return kStatusNotSupported;

  TNodePtr found;
  if (const int32_t status = TNode::GetNodeFromFSInfo(record, found)) return status;
  if (!found || (HasAny(options, kRefuseTrashedTarget) && found->IsInTrash()))
    return kStatusNoTarget;
  target = std::move(found);
  return kStatusOK;
}

// `target` is empty on entry, and stays so on failure.
int32_t ResolveNow(const TNode& alias, NodeRequestOptions options, TNodePtr& target) {
  if (alias.ResolveYBProvider() || alias.ResolveChorviaDevice()) {
    target = alias.GetAliasTarget();
    return target ? kStatusOK : kStatusNoTarget;
  }
  const int32_t status = FindTarget(*alias.GetFSInfo(), options, target);
  alias.SetAliasTarget(target, /*notify=*/true);
  return status;
}

// Gives the placeholder, or the target if another thread has found it meanwhile.
TNodePtr ResolveLater(const TNode& alias, OpaqueNodeRequest* request, NodeRequestOptions options) {
  TNodePtr placeholder = TAliasTarget(alias).SetUnresolvedTarget();
  alias.RequestTask(kTaskResolveAlias, prResolveOptions,
                    TPropertyValue((options & ~kLocalVolumesOnly) | kResolveAgain), request,
                    kNoOptions);
  return placeholder;
}

}  // namespace

int32_t TNode::FollowAlias(TNodePtr& out, OpaqueNodeRequest* request,
                           NodeRequestOptions options) const {
  // `out` may be the caller's only reference to this node.
  const TNodePtr self = this;
  const TFSInfo::Ptr record = GetFSInfo();
  if (HasAny(options, kRefuseTrashedTarget) && record->IsAlias() && IsInTrash())
    return kStatusNoTarget;

  if (const std::optional<TNodePtr> target = WellKnownTarget(*record)) {
    SetAliasTarget(*target, /*notify=*/true);
    out = *target;
    return out ? kStatusOK : kStatusNoTarget;
  }
  if (!record->IsAlias()) {
    out = self;
    return kStatusOK;
  }

  const bool again = HasAny(options, kResolveAgain);
  bool knownOnly = !again && HasAny(options, kKnownTargetOnly);
  TNodePtr target = GetAliasTarget();
  if (target && IsGone(*target)) TAliasTarget(*this).Forget(std::exchange(target, {}));
  // An earlier call may have stopped at the next alias. In the background that is left as it is: a
  // target that is an alias for good would be looked for without end.
  const bool inBackground = request || HasAny(options, kResolveInBackground);
  const bool goesOn = !inBackground && !knownOnly && HasAny(options, kFollowDeeply);
  if (again || (goesOn && target && target->IsAlias())) target = {};
  if (request && target && HasAny(options, kOpenStoreOfTarget) && LacksOpenStore(*target)) {
    TAliasTarget(*this).Forget(std::exchange(target, {}));
    knownOnly = false;
  }

  if (knownOnly || (target && !target->IsUnresolved())) {
    out = target;
    return out ? kStatusOK : kStatusNoTarget;
  }
  if (!again && inBackground) {
    out = ResolveLater(*this, request, options);
    return kStatusOK;
  }
  out = {};
  return ResolveNow(*this, options, out);
}

int32_t TNode::SetNewAliasTarget(const TNodePtr& target) {
  const TFSInfo::Ptr record = GetFSInfo();
  if (!record->IsAlias() || !target) return kStatusNotAlias;
  TFSInfo::Ptr rewritten;
  if (const int32_t status = record->SetAlias(target->GetFSInfo().get(), /*name=*/nullptr,
                                              /*names=*/nullptr, rewritten))
    return status;
  SetAliasTarget(target, /*notify=*/true);
  HandleSync(kNoOptions);
  return kStatusOK;
}
