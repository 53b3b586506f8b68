#include "tamsket/Children.h"

#include "api/Entry.h"
#include "nodes/children/NodeIterator.h"

// -- Listing

VKStatus NodeNewIterator(NodeRef folder, NodeIteratorRef* iterator, NodeRequestRef request,
                         NodeRequestOptions options) {
  if (!iterator) return kStatusNoValue;
  *iterator = nullptr;
  return Entry([&] {
    TNode* const node = Weak(folder);
    if (!node) return kStatusNoValue;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    *iterator = node->NewNodeIterator(request, options).release();
    return kStatusOK;
  });
}

VKStatus NodeNewSortedIterator(NodeRef folder, NodeIteratorRef* iterator, NodeRequestRef request,
                               NodeRequestOptions options) {
  return NodeNewIterator(folder, iterator, request, options);
}

NodeRef NodeIteratorFirst(NodeIteratorRef iterator) {
  return Entry([&] { return iterator ? iterator->First() : nullptr; });
}

NodeRef NodeIteratorNext(NodeIteratorRef iterator) {
  return Entry([&] { return iterator ? iterator->Next() : nullptr; });
}

uint64_t NodeIteratorSize(NodeIteratorRef iterator) {
  return iterator ? iterator->Count() : 0;
}

NodeRef NodeIteratorAtIndex(NodeIteratorRef iterator, uint32_t index) {
  return Entry([&] { return iterator ? iterator->AtIndex(index) : nullptr; });
}

bool NodeIteratorFullyPopulated(NodeIteratorRef iterator) {
  return !iterator || iterator->IsPopulated();
}

void NodeDisposeIterator(NodeIteratorRef iterator) {
  Entry([&] { delete iterator; });
}

NodeIteratorRef NewVolumeIterator() {
  return Entry(
      [] { return TNode::IsContextOpen() ? TNode::NewVolumeIterator().release() : nullptr; });
}

NodeRef VolumeIteratorFirst(NodeIteratorRef iterator) {
  return NodeIteratorFirst(iterator);
}

NodeRef VolumeIteratorNext(NodeIteratorRef iterator) {
  return NodeIteratorNext(iterator);
}

void DisposeVolumeIterator(NodeIteratorRef iterator) {
  NodeDisposeIterator(iterator);
}

VKStatus NodeGetChildrenCount(NodeRef folder, uint64_t* count) {
  if (!count) return kStatusNoValue;
  *count = 0;
  return Entry([&] {
    TNode* const node = TNode::IsContextOpen() ? Weak(folder) : nullptr;
    if (node) *count = static_cast<uint64_t>(node->GetChildrenCount());
    return TNode::WeakValidate(node);
  });
}

VKStatus NodeCopyEnumeratorError(NodeRef folder, QkErrorRef* error) {
  if (!error) return kStatusNoValue;
  return Entry([&] {
    QkRelease(std::exchange(*error, nullptr));
    const TNode* const node = Weak(folder);
    if (!node) return kStatusNoItem;
    TRef<QkErrorRef> reported;
    const VKStatus status = node->CopyEnumeratorError(reported);
    *error = reported.detach();
    return status;
  });
}
