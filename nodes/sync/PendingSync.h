// TPendingSync stands for the one request to synchronise a folder that waits for its queue or its
// timer. Further requests add their options to it and are then dropped. Any thread may call.
#pragma once

#include <mutex>
#include <optional>
#include <utility>

#include "nodes/sync/SyncOptions.h"
#include "platform/objects/UnfairLock.h"

class TPendingSync {
 public:
  // Whether a request waited already.
  bool Join(NodeRequestOptions options) {
    const std::lock_guard guard(fLock);
    return std::exchange(fOptions, With(options)).has_value();
  }

  // For the request whose turn has come: its options with those of all that joined.
  NodeRequestOptions Take(NodeRequestOptions options) {
    const std::lock_guard guard(fLock);
    options = With(options);
    fOptions.reset();
    return options;
  }

 private:
  // Every option asks for more work, but one. That one holds only if all requests have it.
  NodeRequestOptions With(NodeRequestOptions options) const {
    if (!fOptions) return options;
    return ((*fOptions | options) & ~kSyncChildrenOnly) | (*fOptions & options);
  }

  UnfairLock fLock;
  std::optional<NodeRequestOptions> fOptions;  // guarded by fLock
};
