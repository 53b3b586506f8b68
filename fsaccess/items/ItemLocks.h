// The four locks of an item, and lifting them for the time of an operation. They guard data, so
// they are always read from the disk and never from what a URL knows.
#pragma once

#include <cstdint>

#include "platform/files/Files.h"

struct ItemFacts;

struct ImmutableAndAppendFlags {
  bool userImmutable = false;
  bool systemImmutable = false;
  bool userAppend = false;
  bool systemAppend = false;

  static ImmutableAndAppendFlags Of(const ItemFacts& facts);
  bool Any() const { return userImmutable || systemImmutable || userAppend || systemAppend; }
};

ErrorNumber ReadLocks(const Files::Place& place, ImmutableAndAppendFlags& locks);
// 0 or -36. What the user may not change stays without an error: the operation that it is in the
// way of fails by itself.
int32_t WriteLocks(const Files::Place& place, const ImmutableAndAppendFlags& locks);

// Lifts the locks that it is given, if any, and sets them at its end. What the places point into
// must outlive it.
class StLocksLifted {
 public:
  StLocksLifted(const Files::Place& place, const ImmutableAndAppendFlags& locks)
      : fPlace(place), fLocks(locks), fStatus(locks.Any() ? WriteLocks(place, {}) : 0) {}
  ~StLocksLifted() {
    if (fLocks.Any()) WriteLocks(fPlace, fLocks);
  }
  StLocksLifted(const StLocksLifted&) = delete;
  StLocksLifted& operator=(const StLocksLifted&) = delete;

  int32_t Status() const { return fStatus; }
  void ItemIsGone() { fLocks = {}; }

 private:
  const Files::Place fPlace;
  ImmutableAndAppendFlags fLocks;
  const int32_t fStatus;
};
