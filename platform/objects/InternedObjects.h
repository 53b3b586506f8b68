// Gives the same object for equal values as long as anyone holds it, so that comparing pointers
// tells whether a value has changed. Any thread may call.
#pragma once

#include <mutex>
#include <unordered_map>
#include <utility>

#include "platform/objects/ObjectSide.h"

// An Object is made from its `value()`, which never changes and which its static `KeyOf` hashes.
// Its destructor must call Forget.
template <class Object>
class InternedObjects {
 public:
  static InternedObjects& shared() {
    static auto& table = *new InternedObjects;
    return table;
  }

  template <class Value>
  TRef<Object*> Get(Value value) {
    const size_t key = Object::KeyOf(value);
    const std::lock_guard guard(fLock);
    // Only the object that is returned gets retained: releasing another here could run its
    // destructor under the lock.
    for (auto [entry, end] = fEntries.equal_range(key); entry != end; ++entry) {
      if (entry->second.object->value() != value) continue;
      if (TRef<Object*> living = entry->second.reference.get()) return living;
    }
    TRef<Object*> made = TAutoRef<Object*>(new Object(std::move(value)));
    fEntries.emplace(key, Entry{made.get(), TWeakRef<Object*>(made.get())});
    return made;
  }

  void Forget(const Object* object) {
    const size_t key = Object::KeyOf(object->value());
    const std::lock_guard guard(fLock);
    auto entry = fEntries.equal_range(key).first;
    while (entry->second.object != object) ++entry;
    fEntries.erase(entry);
  }

 private:
  struct Entry {
    const Object* object;  // its value can be read until its destructor has taken it out
    TWeakRef<Object*> reference;
  };

  std::mutex fLock;
  std::unordered_multimap<size_t, Entry> fEntries;  // guarded by fLock
};
