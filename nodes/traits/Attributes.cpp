// The attributes that depend on a node's place in the graph. Its record answers all others.
#include "nodes/Node.h"
#include "tamsket/SpecialNodes.h"

namespace {

template <bool (TNode::*predicate)() const>
bool Says(const TNode& node) {
  return (node.*predicate)();
}

template <uint32_t... selectors>
bool IsOneOf(const TNode& node) {
  return (node.IsNetworkNode(selectors) || ...);
}

constexpr struct {
  NodeAttributes attribute;
  bool (*holds)(const TNode&);
} kQuestions[] = {
    {kNodeIsInTrash, Says<&TNode::IsInTrash>},
    {kNodeIsPublishedFolder, Says<&TNode::IsPublishedFolder>},
    {kNodeIsBackup, Says<&TNode::IsBackup>},
    {kNodeIsAllOfNetwork, IsOneOf<kSpecialNodeNetworkNearby, kSpecialNodeNetworkSidebar>},
    {kNodeIsFirmlink, Says<&TNode::IsFirmlink>},
    {kNodeIsSnapshot, Says<&TNode::IsSnapshot>},
    {kNodeIsPeerSharing, IsOneOf<kSpecialNodePeerSharing>},
    {kNodeIsMobileBackup, Says<&TNode::IsMobileBackup>},
    {kNodeIsNearbyNetwork, IsOneOf<kSpecialNodeNetworkNearby>},
};

}  // namespace

NodeAttributes TNode::NodeIs(NodeAttributes questions) const {
  NodeAttributes answers = GetFSInfo()->InfoIs(questions);
  // This has a symlink followed in the background, so that a later answer is the true one.
  if (questions & kNodeOpensAsFolder) AliasIsContainer();
  for (const auto& [attribute, holds] : kQuestions) {
    if (questions & attribute && holds(*this)) answers |= attribute;
  }
  return answers;
}
