/*
 * Hands out, lists and resolves the extra handles of a node. Handles come back detached from their
 * counted references, so the caller has to release them. A node that is gone gives null or an
 * empty list.
 */
#include "api/Entry.h"
#include "nodes/objects/ReplicaRegistry.h"
#include "tamsket/Node.h"

void NodeCreateNewReplicaNode(NodeRef node, const void* key, NodeRef* replica) {
  if (!replica) return;
  *replica = nullptr;
  Entry([&] {
    if (!Weak(node)) return;
    *replica = TReplicaRegistry::FindOrAdd(*WvNode::nodeFromNodeRef(node), key).detach()->nodeRef();
  });
}

VKStatus NodeCopyReplicaNodes(NodeRef node, uint32_t* count, NodeRef* replicas) {
  if (!count) return kStatusNoValue;
  return Entry([&] {
    const TNode* const original = Weak(node);
    std::vector<TRef<NodeRef>> found;
    if (original) found = original->CopyReplicas();
    // The count goes in as the room and comes out as the number found: room 1 with two replicas
    // gives 2 and kStatusBufferTooSmall. Nothing is detached by then, so `found` releases them.
    const size_t room = std::exchange(*count, static_cast<uint32_t>(found.size()));
    if (found.size() > room) return kStatusBufferTooSmall;
    if (!replicas && !found.empty()) return kStatusNoValue;
    for (TRef<NodeRef>& replica : found) *replicas++ = replica.detach();
    return kStatusOK;
  });
}

void NodeResolveReplicaNode(NodeRef node, NodeRef* original) {
  if (!original) return;
  *original = nullptr;
  Entry([&] {
    if (Weak(node)) *original = WvNode::nodeFromNodeRef(node)->original().detach()->nodeRef();
  });
}
