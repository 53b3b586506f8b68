#include "events/watching/NodeWatches.h"

#include <mutex>
#include <utility>

#include "events/watching/SystemNotifications.h"

namespace {

void Start(const TNodeWatches::Paths& paths) {
  TSystemNotificationTask::StartObservingDirectory(paths.folder, /*deep=*/false);
  TSystemNotificationTask::StartObservingDirectory(paths.tree, /*deep=*/true);
}

void Stop(const TNodeWatches::Paths& paths) {
  TSystemNotificationTask::StopObservingDirectory(paths.folder, /*deep=*/false);
  TSystemNotificationTask::StopObservingDirectory(paths.tree, /*deep=*/true);
}

}  // namespace

TNodeWatches::~TNodeWatches() {
  Stop(fHeld);
}

// Starting opens folders, so it cannot be done under the lock. Watches are counted: each caller
// starts its own, and those of the one whose answer is still current replace the held ones.
TNodeWatches::Paths TNodeWatches::Update(const std::function<Paths()>& wanted) {
  ++fUpdatesBegun;
  for (;;) {
    const uint64_t updatesBegun = fUpdatesBegun;
    Paths paths = wanted();
    if (paths == Held()) return paths;
    Start(paths);

    std::unique_lock guard(fLock);
    const bool isCurrent = fUpdatesBegun == updatesBegun;
    if (isCurrent) {
      if (!paths.folder.IsEmpty() && paths.folder != fHeld.folder) fIsNew = true;
      std::swap(fHeld, paths);
    }
    guard.unlock();
    Stop(paths);
    if (isCurrent) return paths;
  }
}

TNodeWatches::Paths TNodeWatches::Held() const {
  const std::lock_guard guard(fLock);
  return fHeld;
}
