// The serial queues on which the work on a volume's items runs. The local volumes of one disk share
// theirs, so that the disk never serves two listings at once. Any thread may use them.
#pragma once

#include <memory>

#include "fsaccess/volumes/VirtualType.h"
#include "fsaccess/volumes/VolumeID.h"
#include "platform/threads/Dispatch.h"

class TFSVolumeInfo;

class TVolumeSyncThread {
 public:
  // Has the dedicated queue of the volume's virtual type, if there is one, else one of its own.
  TVolumeSyncThread(const TFSVolumeInfo* volume, const char* name);

  dispatch_queue_t GetSynchingRuvoQueue() const { return fQueue.get(); }
  bool SynchingCanceled() const { return false; }  // nothing cancels a volume's work as a whole

  // Flushes the volume's stores on the thread's queue, once, if the volume is still registered
  // then. The deadline is in microseconds since the start of the machine, and may be past.
  static void ScheduleVolumeFlush(const std::shared_ptr<TVolumeSyncThread>& thread,
                                  ROSPVolumeID volume, uint64_t deadline);

  // Some virtual types share a queue with the service behind them, whose callbacks then never run
  // beside the volume's tasks. It lives as long as the process. Null for the other types.
  static dispatch_queue_t DedicatedQueue(FSInfoVirtualType type);

 private:
  TRef<DispatchQueue*> fQueue;
};

// Sizing that takes long moves to the slow queue, and small folders do not wait for it.
class TFolderSizingThread {
 public:
  explicit TFolderSizingThread(const TFSVolumeInfo* volume);

  dispatch_queue_t SlowQueue() const { return fSlowQueue.get(); }
  dispatch_queue_t FastQueue() const { return fFastQueue.get(); }

  // Both run the block once, on the fast queue. The time is in microseconds since the start of the
  // machine, and may be past.
  void PostFolderSizingTaskRequest(Block request) const;
  void SetTimerToDispatchResizeRequest(Block request, uint64_t fireTime) const;

 private:
  const TRef<DispatchQueue*> fSlowQueue;
  const TRef<DispatchQueue*> fFastQueue;
};
