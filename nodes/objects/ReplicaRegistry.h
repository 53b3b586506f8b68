// Replicas: further handles of a node, so that a client can keep it in two places and tell them
// apart. The registry holds none of them alive. Any thread may call.
#pragma once

#include <vector>

#include "tamsket/objects/Node.h"

class WvReplicaNode final : public WvNode {
 public:
  TNode* asTNode() const override { return _node->asTNode(); }
  std::string className() const override { return "WvReplicaNode"; }
  TRef<WvNode*> original() const override { return _node; }
  std::string description() const override;

 private:
  friend class TReplicaRegistry;

  explicit WvReplicaNode(TRef<WvVKNode*> node) : _node(std::move(node)) {}
  ~WvReplicaNode() override;

  const TRef<WvVKNode*> _node;
};

class TReplicaRegistry {
 public:
  // The same node and key give the same replica while that lives. The key is the client's own. A
  // replica of a replica is one of its original.
  static TRef<WvNode*> FindOrAdd(const WvNode& node, const void* key);

  static WvNode::List CopyReplicas(const TNode& node);  // the oldest first

 private:
  friend class WvReplicaNode;

  static void RemoveReplica(const WvReplicaNode& replica);
};
