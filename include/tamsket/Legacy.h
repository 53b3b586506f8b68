// Older forms of the other headers' functions, for programs that were written for them.
#pragma once

#include "tamsket/Children.h"
#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// -- The mounted volumes: the children of the computer (kSpecialNodeRoot). Null while the library
// is closed.
VK_EXPORT NodeIteratorRef NewVolumeIterator(void);
VK_EXPORT NodeRef VolumeIteratorFirst(NodeIteratorRef iterator);
VK_EXPORT NodeRef VolumeIteratorNext(NodeIteratorRef iterator);
VK_EXPORT void DisposeVolumeIterator(NodeIteratorRef iterator);

// -- The data of a clipping, one type after the other
//
//   TypedDataIterator iterator;
//   TypedDataRecord record = {0, QkDataCreateMutable()};
//   if (GetNodeDataAsClipping(node, &iterator) == kStatusOK) {
//     for (bool has = iterator.first(&iterator, &record); has;
//          has = iterator.next(&iterator, &record)) {
//       ...
//     }
//     iterator.dispose(&iterator);
//   }
//   QkRelease(record.data);

typedef struct TypedDataRecord {
  uint32_t type;          // a code of four characters
  QkMutableDataRef data;  // the caller's; each step replaces its contents
} TypedDataRecord;

// One thread at a time may use it.
typedef struct TypedDataIterator {
  void* state;
  uint32_t fileType;  // of the clipping file
  // Both answer false at the end; `first` begins again.
  bool (*first)(struct TypedDataIterator* iterator, TypedDataRecord* record);
  bool (*next)(struct TypedDataIterator* iterator, TypedDataRecord* record);
  void (*dispose)(struct TypedDataIterator* iterator);
} TypedDataIterator;

// Fills the caller's iterator. kStatusNotClipping unless the node is a clipping or a location file,
// or a symlink to one. A file that cannot be read has no data. See NodeCopyClippingData.
VK_EXPORT VKStatus GetNodeDataAsClipping(NodeRef node, TypedDataIterator* iterator);

VK_END_C
