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
