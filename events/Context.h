// What the graph knows of the library's context: whether it is open, and what the client has set.
// Any thread may use all of it. Opening and closing themselves are the client interface's.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "tamsket/Core.h"

class TContext {
 public:
  // Held while the context is opened or closed, and for nothing else.
  static std::recursive_mutex& ContextMutex();

  // Count one open or close, under that mutex. True for the open that is the first, and for the
  // close that is the last. A close without an open is ignored.
  static bool CountOpen() { return sContextOpenCount++ == 0; }
  static bool CountClose() { return sContextOpenCount > 0 && --sContextOpenCount == 0; }

  // Takes no lock, so it may be asked under any.
  static bool IsOpen() { return sContextOpenCount > 0; }

  // -- What a file manager switches on when it opens the context

  // A volume root that is a package is reported as one.
  static inline std::atomic<bool> gHandleFolderManager = false;
  // A folder that is listed off the main thread opens its store.
  static inline std::atomic<bool> sOpenVKStoreOnEnumeration = false;
  // The graph keeps the sidebar's lists itself, and adds new volumes to the favourites.
  static inline std::atomic<bool> sManageSidebar = false;

  // Frees the client's data of a node that is being destroyed.
  static inline std::atomic<void (*)(NodeRef node, void* data)> sReleaseCustomNodeCallback =
      nullptr;

 private:
  static inline std::atomic<int32_t> sContextOpenCount = 0;
};
