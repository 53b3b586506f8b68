// Strong and weak references to nodes. A node lives inside its object node, which does the
// counting.
//
// Never drop a reference that may be the last under a lock: a node's end runs a client's callback.
#pragma once

#include <compare>
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

#include "platform/objects/ObjectSide.h"
#include "tamsket/Core.h"

class TNode;

class TNodePtr {
 public:
  TNodePtr() = default;
  TNodePtr(const TNode* node) : fWvNode(ObjectOf(node)) {}

  TNode* get() const {
    if (!fWvNode) return nullptr;
    return reinterpret_cast<TNode*>(reinterpret_cast<std::byte*>(fWvNode.get()) + kNodeOffset);
  }
  TNode* operator->() const { return get(); }
  TNode& operator*() const { return *get(); }
  explicit operator bool() const { return static_cast<bool>(fWvNode); }

  // With a reference for the caller.
  NodeRef CopyAsNodeRef() const { return reinterpret_cast<NodeRef>(TRef(fWvNode).detach()); }

  // By identity.
  friend bool operator==(const TNodePtr& a, const TNodePtr& b) { return a.get() == b.get(); }
  friend bool operator==(const TNodePtr& a, const TNode* b) { return a.get() == b; }
  friend std::strong_ordering operator<=>(const TNodePtr& a, const TNodePtr& b) {
    return std::compare_three_way()(a.get(), b.get());
  }

  // The object that a node lives in; null for null.
  static ZvObject* ObjectOf(const TNode* node) {
    if (!node) return nullptr;
    return reinterpret_cast<ZvObject*>(reinterpret_cast<std::byte*>(const_cast<TNode*>(node)) -
                                       kNodeOffset);
  }
  static constexpr size_t kNodeOffset = sizeof(ZvObject);

 private:
  friend class TWeakNodePtr;

  TRef<ZvObject*> fWvNode;
};

using TNodePtrs = std::vector<TNodePtr>;

// The first weak reference to a node costs it some 200 bytes, the others nothing.
class TWeakNodePtr {
 public:
  TWeakNodePtr() = default;
  explicit TWeakNodePtr(const TNode* node) : fWvNode(TNodePtr::ObjectOf(node)) {}
  explicit TWeakNodePtr(const TNodePtr& node) : TWeakNodePtr(node.get()) {}

  // Empty once the node's last strong reference has gone.
  TNodePtr Lock() const {
    TNodePtr node;
    node.fWvNode = fWvNode.get();
    return node;
  }

 private:
  TWeakRef<ZvObject*> fWvNode;
};

template <>
struct std::hash<TNodePtr> {
  size_t operator()(const TNodePtr& node) const { return std::hash<TNode*>()(node.get()); }
};
