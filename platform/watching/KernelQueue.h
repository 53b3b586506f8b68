// The folders that are registered with the kernel's event queue. It only keeps the books: changes
// arrive through Flickposts.h, and no folder is held open, which would keep its volume from being
// unmounted. Any thread may call.
#pragma once

#include <mutex>
#include <set>

#include "platform/files/Files.h"

class KernelQueue {
 public:
  // A number above 0 for the registration, or 0 when the folder cannot be opened.
  int32_t add(const Files::Place& folder) {
    OpenFile opened;
    if (Files::OpenFolder(folder, Files::Links::Follow, opened) != kNoError) return 0;
    const std::lock_guard guard(fLock);
    return *fRegistrations.insert(fRegistrations.empty() ? 1 : *fRegistrations.rbegin() + 1).first;
  }

  // Whether there was such a registration.
  bool remove(int32_t registration) {
    const std::lock_guard guard(fLock);
    return fRegistrations.erase(registration) > 0;
  }

 private:
  std::mutex fLock;
  std::set<int32_t> fRegistrations;  // guarded by fLock
};
