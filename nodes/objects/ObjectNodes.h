// From a node to the object that it lives in, and back. Null gives null.
#pragma once

#include "nodes/Node.h"
#include "tamsket/objects/Node.h"

inline TNode* TNodeFromWvNode(const WvNode* object) {
  return object ? object->asTNode() : nullptr;
}

inline TRef<WvVKNode*> WvNodeFromTNode(const TNodePtr& node) {
  return static_cast<WvVKNode*>(TNodePtr::ObjectOf(node.get()));
}

// What a client handed over, which may hold null pointers.
inline WvNode::List WithoutNulls(WvNode::List nodes) {
  std::erase(nodes, nullptr);
  return nodes;
}
