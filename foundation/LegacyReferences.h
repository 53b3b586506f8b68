// Between URLs and the legacy references to items that older clients hold.
#pragma once

#include "platform/items/FSRef.h"

// Null when the reference names no item.
inline TRef<QkURLRef> CreateQkURLFromFSRef(const FSRef* reference) {
  return QkURLCreateFromFSRef(reference);
}

inline bool FSRefFromQkURL(QkURLRef url, FSRef* reference) {
  return QkURLGetFSRef(url, reference);
}

// The URL that the descriptor holds, or that of the item which its reference or bookmark leads to.
// Null when there is no such item, or the data are not of the type.
TRef<QkURLRef> CreateQkURLFromZqDesc(const ZqDesc& descriptor);
