// Objects that are made once for a key and then live for ever. Any thread may ask, and a key that
// is known costs no allocation.
#pragma once

#include <mutex>
#include <unordered_map>

#include "platform/objects/UnfairLock.h"

template <class Key, class Object>
class LastingTable {
 public:
  // `make` runs under the table's lock, so it must not ask the disk or this table.
  template <class Make>
  Object* findOrMake(const Key& key, Make make) {
    const std::lock_guard guard(fLock);
    Object*& object = fObjects[key];
    if (!object) object = make();
    return object;
  }

 private:
  UnfairLock fLock;
  std::unordered_map<Key, Object*> fObjects;  // guarded by fLock
};
