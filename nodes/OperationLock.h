// What file operations hold of a node. The graph only reads it, to keep out of their way.
#pragma once

#include <cstdint>

class TLockManager;

struct TOperationLock {
  uint32_t fReaders = 0;
  uint32_t fReadersBelow = 0;  // locks of any kind on nodes below this one
  uint32_t fWriters = 0;
  uint32_t fChildWriters = 0;  // they add or remove children
  uint32_t fSyncSuspensions = 0;
  TLockManager* fWriter = nullptr;
};
