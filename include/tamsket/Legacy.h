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

VK_END_C
