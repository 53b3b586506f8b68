// The watches that a folder node holds. Linux reports changes only for folders that were named, and
// by path, so a node remembers the paths that it named and later stops exactly those.
//
// Any thread may call, under no lock.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

#include "foundation/String.h"
#include "platform/objects/UnfairLock.h"

class TNodeWatches {
 public:
  // An empty path is no watch.
  struct Paths {
    TString folder;  // its own items
    TString tree;    // everything below it
    friend bool operator==(const Paths&, const Paths&) = default;
  };

  ~TNodeWatches();

  // Starts what `wanted` answers, and then stops what was held. `wanted` is asked again when
  // another call began meanwhile. The watches are in place on return. Gives those that were held
  // before.
  Paths Update(const std::function<Paths()>& wanted);

  Paths Held() const;

  // Whether the folder's watch has begun since this was last asked. What changed before it began
  // was not reported, so the folder has to be listed.
  bool TakeIsNew() { return fIsNew.exchange(false); }

 private:
  std::atomic<uint64_t> fUpdatesBegun = 0;
  std::atomic<bool> fIsNew = false;

  mutable UnfairLock fLock;
  Paths fHeld;  // guarded by fLock
};
