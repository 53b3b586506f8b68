// From a node to the object that it lives in, and back. Null gives null.
#pragma once

#include <typeinfo>

#include "foundation/Cast.h"
#include "nodes/Node.h"
#include "tamsket/objects/Node.h"

inline TNode* TNodeFromWvNode(const WvNode* object) {
  return object ? object->asTNode() : nullptr;
}

// The node of a client's handle, of a replica that of its original. Null when the handle is no
// node: a client may have cast any object to it.
inline TNode* Weak(NodeRef handle) {
  const auto* const object = reinterpret_cast<QkTypeRef>(handle);
  // Nearly every node is of this class, and a dynamic_cast takes 8 ns.
  if (object && typeid(*object) == typeid(WvVKNode))
    return static_cast<const WvVKNode*>(object)->asTNode();
  const WvNode* const other = obix_cast<WvNode>(object);
  return other ? other->asTNode() : nullptr;
}

inline TRef<WvVKNode*> WvNodeFromTNode(const TNodePtr& node) {
  return static_cast<WvVKNode*>(TNodePtr::ObjectOf(node.get()));
}

// What a client handed over, which may hold null pointers.
inline WvNode::List WithoutNulls(WvNode::List nodes) {
  std::erase(nodes, nullptr);
  return nodes;
}
