// What a URL keeps of its item: the numbers that were read, and what few items have beside them.
//
// A value that is known stays the same until it is forgotten, also when several threads read at
// once. Any thread may call. No disk is asked while the lock is held.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/objects/Object.h"
#include "platform/objects/UnfairLock.h"

enum class ResourceKey : uint8_t;
struct ItemFacts;

class KnownValues {
 public:
  KnownValues();
  ~KnownValues();

  // Changes by other threads are told by the moment: what was read since one is kept only while the
  // moment is still the same. Who gets false looks at what is known by now.

  // The numbers, in the groups of ItemFacts.h.
  uint32_t getFacts(ItemFacts& facts) const;
  bool keepFacts(const ItemFacts& facts, uint32_t moment);
  void forgetFacts();

  // Other values, as objects. A known value may be null.
  bool getObject(ResourceKey key, TRef<ZvObject*>& object, uint32_t& moment) const;
  bool keepObject(ResourceKey key, const TRef<ZvObject*>& object, uint32_t moment);
  void forgetObject(ResourceKey key);

  void forgetAll();

 private:
  struct Rare;
  struct Values;

  mutable UnfairLock fLock;
  uint32_t fMoment = 0;             // counts the changes; guarded by fLock
  std::unique_ptr<Values> fValues;  // null while nothing is known; guarded by fLock
};
