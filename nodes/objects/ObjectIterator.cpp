#include "events/tasks/NodeRequest.h"
#include "foundation/Cast.h"
#include "nodes/children/NodeIterator.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeIterator.h"

TRef<WvNodeIterator*> WvVKNode::iteratorIncludingInvisibleItems(bool includeInvisible,
                                                                bool synchronous) const {
  const TRef<TNodeRequest*> request = synchronous ? nullptr : TNodeRequest::Make(nullptr);
  TRef<WvNodeIterator*> iterator = TAutoRef(new WvNodeIterator);
  iterator->_iterator = asTNode()->NewNodeIterator(
      request ? request->AsHandle() : nullptr, includeInvisible ? kNoOptions : kIterateVisibleOnly);
  return iterator;
}

WvNodeIterator::WvNodeIterator() = default;
WvNodeIterator::~WvNodeIterator() = default;

TRef<WvNodeIterator*> WvNodeIterator::iteratorForWvNode(const WvNode* node, bool includeInvisible,
                                                        bool synchronous) {
  const WvVKNode* const folder = obix_cast<WvVKNode>(node);
  return folder ? folder->iteratorIncludingInvisibleItems(includeInvisible, synchronous) : nullptr;
}

TRef<WvNode*> WvNodeIterator::first() {
  return _iterator ? WvNodeFromTNode(_iterator->First()) : nullptr;
}
TRef<WvNode*> WvNodeIterator::next() {
  return _iterator ? WvNodeFromTNode(_iterator->Next()) : nullptr;
}
bool WvNodeIterator::fullyPopulated() const {
  return !_iterator || _iterator->IsPopulated();
}
uint64_t WvNodeIterator::estimatedSize() const {
  return _iterator ? _iterator->Count() : 0;
}
