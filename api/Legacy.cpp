#include "tamsket/Legacy.h"

#include "api/Entry.h"
#include "nodes/children/NodeIterator.h"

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
