/*
 * Walks the children of nodes for clients, one at a time through first() and then next() until
 * null. The basic iterator wraps one of the graph; the others go through an array, through a
 * folder followed by extra children, or through several nodes in turn. The combined ones own inner
 * iterators and keep only their place among them. An inner iterator may be null, which the helper
 * functions treat as having no children.
 */
#include <algorithm>
#include <numeric>

#include "events/tasks/NodeRequest.h"
#include "foundation/Cast.h"
#include "nodes/children/NodeIterator.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeIterator.h"

namespace {

using Iterator = TRef<WvNodeIterator*>;

TRef<WvNode*> FirstOf(const Iterator& iterator) {
  return iterator ? iterator->first() : nullptr;
}
TRef<WvNode*> NextOf(const Iterator& iterator) {
  return iterator ? iterator->next() : nullptr;
}
// A missing iterator counts as not populated, unlike a WvNodeIterator that wraps nothing, which
// says that it is.
bool IsPopulated(const Iterator& iterator) {
  return iterator && iterator->fullyPopulated();
}
uint64_t SizeOf(const Iterator& iterator) {
  return iterator ? iterator->estimatedSize() : 0;
}

}  // namespace

// -- The children of a node

TRef<WvNodeIterator*> WvVKNode::iteratorIncludingInvisibleItems(bool includeInvisible,
                                                                bool synchronous) const {
  // While the library is closed the result is an iterator that wraps nothing: it has no children,
  // a size of 0 and counts as populated.
  if (!TNode::IsContextOpen()) return TAutoRef(new WvNodeIterator);
  // Only an iteration that need not wait gets a request; a synchronous one passes a null handle.
  const TRef<TNodeRequest*> request = synchronous ? nullptr : TNodeRequest::Make(nullptr);
  auto children = asTNode()->NewNodeIterator(request ? request->AsHandle() : nullptr,
                                             includeInvisible ? kNoOptions : kIterateVisibleOnly);
  return TAutoRef(new WvNodeIterator(children.release()));
}

WvNodeIterator::WvNodeIterator(NodeIteratorRef iterator) : _iterator(iterator) {}
WvNodeIterator::~WvNodeIterator() = default;

// The call is virtual, so proxies, compound nodes and libraries each bring their own iterator. A
// null node, or one that is not a WvVKNode, gives null.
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

// -- An array

WvChildrenIterator::WvChildrenIterator(WvNode::List children, bool includeInvisible)
    : _children(WithoutNulls(std::move(children))), _includeInvisible(includeInvisible) {}

// The place is kept, so iteration over the new list has to begin with first().
void WvChildrenIterator::setChildren(WvNode::List children) {
  _children = WithoutNulls(std::move(children));
}

// Goes back to the start, so the iterator can be used again. If the first child is hidden and
// hidden ones are not wanted, next() looks for the first that is visible.
TRef<WvNode*> WvChildrenIterator::first() {
  _index = 0;
  if (_children.empty()) return nullptr;
  TRef<WvNode*> node = _children.front();
  return _includeInvisible || node->isVisible() ? node : next();
}

TRef<WvNode*> WvChildrenIterator::next() {
  TRef<WvNode*> node = rawNext();
  while (node && !_includeInvisible && !node->isVisible()) node = rawNext();
  return node;
}

TRef<WvNode*> WvChildrenIterator::rawNext() {
  // The index stops at the size and does not grow further. With two children it goes from 0 to 1
  // and then to 2, which gives null, as does each call after that.
  if (_index >= _children.size() || ++_index == _children.size()) return nullptr;
  return _children[_index];
}

// Hidden children are counted even when they are passed over, so this can be more than the
// iterator returns.
uint64_t WvChildrenIterator::estimatedSize() const {
  return _children.size();
}

// -- Children and an array

WvNodeIteratorWithExtraChildren::WvNodeIteratorWithExtraChildren(const WvNode* folder,
                                                                 WvNode::List extraChildren,
                                                                 bool includeInvisible,
                                                                 bool synchronous)
    : _baseIterator(iteratorForWvNode(folder, includeInvisible, synchronous)),
      _extraIterator(TAutoRef(new WvChildrenIterator(std::move(extraChildren), includeInvisible))) {
}

TRef<WvNode*> WvNodeIteratorWithExtraChildren::first() {
  TRef<WvNode*> node = FirstOf(_baseIterator);
  // Noted here because next() has to know which iterator gave the last child. A folder without an
  // iterator is done at once, and the extra children come first.
  _baseIteratorDone = !node;
  return _baseIteratorDone ? FirstOf(_extraIterator) : node;
}

TRef<WvNode*> WvNodeIteratorWithExtraChildren::next() {
  // Without this check each call after the folder's end would begin the extra children again, and
  // the iteration would not end.
  if (_baseIteratorDone) return NextOf(_extraIterator);
  TRef<WvNode*> node = NextOf(_baseIterator);
  _baseIteratorDone = !node;
  return _baseIteratorDone ? FirstOf(_extraIterator) : node;
}

bool WvNodeIteratorWithExtraChildren::fullyPopulated() const {
  return IsPopulated(_baseIterator) && IsPopulated(_extraIterator);
}

uint64_t WvNodeIteratorWithExtraChildren::estimatedSize() const {
  return SizeOf(_baseIterator) + SizeOf(_extraIterator);
}

// -- The children of several nodes

WvCompoundNodeIterator::WvCompoundNodeIterator(const WvNode::List& nodes, bool includeInvisible) {
  // A node without children to offer leaves a null in the list, which the helpers pass over.
  for (const TRef<WvNode*>& node : nodes)
    _subIterators.push_back(iteratorForWvNode(node.get(), includeInvisible));
}

TRef<WvNode*> WvCompoundNodeIterator::first() {
  return firstFrom(0);
}

TRef<WvNode*> WvCompoundNodeIterator::next() {
  // At the end _current equals the number of iterators, and using it as an index would read past
  // the list.
  if (_current == _subIterators.size()) return nullptr;
  TRef<WvNode*> node = NextOf(_subIterators[_current]);
  return node ? node : firstFrom(_current + 1);
}

// Finds the first child at or after the given part and leaves _current on that part. With 1, 0 and
// 2 children, the step after the first child starts at part 1, finds it empty and goes on to part
// 2.
TRef<WvNode*> WvCompoundNodeIterator::firstFrom(size_t index) {
  for (_current = index; _current < _subIterators.size(); ++_current) {
    if (TRef<WvNode*> node = FirstOf(_subIterators[_current])) return node;
  }
  return nullptr;
}

// True when there are no parts, but false as soon as one part has no iterator.
bool WvCompoundNodeIterator::fullyPopulated() const {
  return std::ranges::all_of(_subIterators, IsPopulated);
}

uint64_t WvCompoundNodeIterator::estimatedSize() const {
  // The start value is a uint64_t, so the sum is formed in 64 bits.
  return std::transform_reduce(_subIterators.begin(), _subIterators.end(), uint64_t{0}, std::plus(),
                               SizeOf);
}
