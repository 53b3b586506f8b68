// Walks over nodes, for clients in C++20. One thread at a time may use an iterator.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "tamsket/Children.h"
#include "tamsket/objects/Node.h"

// The children of a node as they were when the iterator was made.
class VK_EXPORT WvNodeIterator : public ZvObject {
 public:
  // Null for a node that is no WvVKNode, such as a replica.
  static TRef<WvNodeIterator*> iteratorForWvNode(const WvNode* node, bool includeInvisible,
                                                 bool synchronous = true);

  // Takes over what NodeNewIterator gave. Null has no children.
  explicit WvNodeIterator(NodeIteratorRef iterator = nullptr);

  // Null at the end. `first` starts again.
  virtual TRef<WvNode*> first();
  virtual TRef<WvNode*> next();

  virtual bool fullyPopulated() const;  // else a folder is still being listed
  virtual uint64_t estimatedSize() const;

 protected:
  ~WvNodeIterator() override;

 private:
  const std::unique_ptr<TNodeIterator> _iterator;
};

// The nodes of an array, in its order.
class VK_EXPORT WvChildrenIterator : public WvNodeIterator {
 public:
  WvChildrenIterator(WvNode::List children, bool includeInvisible);

  TRef<WvNode*> first() override;
  TRef<WvNode*> next() override;
  TRef<WvNode*> rawNext();                  // invisible or not
  uint64_t estimatedSize() const override;  // with the invisible ones

  const WvNode::List& children() const { return _children; }
  void setChildren(WvNode::List children);
  bool includeInvisible() const { return _includeInvisible; }

  // Where the node stands that was answered last.
  size_t index() const { return _index; }
  void setIndex(size_t index) { _index = index; }

 private:
  WvNode::List _children;
  const bool _includeInvisible;
  size_t _index = 0;
};

// The children of a folder, and then the nodes of an array.
class VK_EXPORT WvNodeIteratorWithExtraChildren : public WvNodeIterator {
 public:
  WvNodeIteratorWithExtraChildren(const WvNode* folder, WvNode::List extraChildren,
                                  bool includeInvisible, bool synchronous = true);

  TRef<WvNode*> first() override;
  TRef<WvNode*> next() override;
  bool fullyPopulated() const override;
  uint64_t estimatedSize() const override;

  // The two walks. Null has no nodes, and never counts as populated.
  const TRef<WvNodeIterator*>& baseIterator() const { return _baseIterator; }
  void setBaseIterator(TRef<WvNodeIterator*> iterator) { _baseIterator = std::move(iterator); }
  const TRef<WvNodeIterator*>& extraIterator() const { return _extraIterator; }
  void setExtraIterator(TRef<WvNodeIterator*> iterator) { _extraIterator = std::move(iterator); }

  // Whether the walk has come to the extra nodes.
  bool baseIteratorDone() const { return _baseIteratorDone; }
  void setBaseIteratorDone(bool done) { _baseIteratorDone = done; }

 private:
  TRef<WvNodeIterator*> _baseIterator;
  TRef<WvNodeIterator*> _extraIterator;
  bool _baseIteratorDone = false;
};

// The children of several nodes, one node after the other.
class VK_EXPORT WvCompoundNodeIterator : public WvNodeIterator {
 public:
  WvCompoundNodeIterator(const WvNode::List& nodes, bool includeInvisible);

  TRef<WvNode*> first() override;
  TRef<WvNode*> next() override;
  bool fullyPopulated() const override;
  uint64_t estimatedSize() const override;

 private:
  TRef<WvNode*> firstFrom(size_t index);

  std::vector<TRef<WvNodeIterator*>> _subIterators;  // null for a node that has none
  size_t _current = 0;
};
