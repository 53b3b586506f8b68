// Watches everything of a progress that a user interface shows.
#pragma once

#include <vector>

#include "foundation/KeyValueObserver.h"
#include "platform/coordination/Progress.h"

// Ends the observations in the list and fills it with those of this progress, which may be null.
// Every change calls the function, on the thread that makes it.
inline void AddProgressObserver(ZvProgress* progress, std::vector<TKeyValueObserver>& observers,
                                const TKeyValueObserver::Function& function) {
  observers.clear();
  if (!progress) return;
  for (ZvString* keyPath : {ZvProgressIndeterminateKeyPath, ZvProgressFractionCompletedKeyPath,
                            ZvProgressPausableKeyPath, ZvProgressCancellableKeyPath})
    TKeyValueObserver::StartObserving(observers, progress, keyPath, function, /*options=*/0);
}
