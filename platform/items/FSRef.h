// The legacy reference to an item: 80 opaque bytes that are copied by value and never released.
//
// It names an entry in a table of this process, which follows the item as a file-reference URL does
// and stays as long as the process. The references of other processes name nothing here. Any thread
// may call.
#pragma once

#include "platform/items/URL.h"
#include "tamsket/Descriptor.h"

bool QkURLGetFSRef(QkURLRef url, FSRef* reference);  // false when there is no such item
// A URL of the item's path; null when the item is gone.
TRef<ZvURL*> QkURLCreateFromFSRef(const FSRef* reference);
