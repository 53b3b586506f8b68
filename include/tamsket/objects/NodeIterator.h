// Walks the children of a node as they were when the iterator was made, for clients in C++20. One
// thread at a time may use an iterator.
#pragma once

#include <cstdint>
#include <memory>

#include "tamsket/objects/Node.h"

class TNodeIterator;

class VK_EXPORT WvNodeIterator : public ZvObject {
 public:
  // Null for a node that is no WvVKNode, such as a replica.
  static TRef<WvNodeIterator*> iteratorForWvNode(const WvNode* node, bool includeInvisible,
                                                 bool synchronous = true);

  // Null at the end. `first` starts again.
  virtual TRef<WvNode*> first();
  virtual TRef<WvNode*> next();

  virtual bool fullyPopulated() const;  // else the folder is still being listed
  virtual uint64_t estimatedSize() const;

 protected:
  WvNodeIterator();
  ~WvNodeIterator() override;

 private:
  friend class WvVKNode;

  std::unique_ptr<TNodeIterator> _iterator;  // null: no children
};

// LATER(client interface): the iterators over an array, with extra children, and over many nodes.
