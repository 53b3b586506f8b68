// A client's channel: the queue that gets its events, and how and where it wants to be woken.
//
// It counts its references, and any thread may use it. The last reference runs the client's release
// callbacks, so do not drop one under a lock.
#pragma once

#include <functional>
#include <memory>

#include "foundation/CountedClasses.h"
#include "foundation/RefCount.h"
#include "platform/threads/Dispatch.h"
#include "tamsket/Events.h"

class TBlockingEventQueue;

class TClientChangeNotifier : public TCounted<TClientChangeNotifier> {
 public:
  using WakeFunction = std::function<void(OpaqueEventQueue)>;
  using Handler = std::function<void(NodeEventRef)>;

  // Wake-ups run on `dispatchQueue`, or on the main loop when that is null. They call `wake`, but
  // with a handler the tickle function of the event queue. While a notifier with the same `info`
  // and the same two queues lives, that one is the answer.
  static TRef<TClientChangeNotifier*> Make(const NodeClientContext& context,
                                           OpaqueEventQueue eventQueue, WakeFunction wake,
                                           DispatchQueue* dispatchQueue, Handler handler = nullptr);

  void* Info() const { return fContext.info; }
  OpaqueEventQueue EventQueueID() const { return fEventQueue; }
  // Null when the handle named no queue. It may have been removed since.
  TBlockingEventQueue* EventQueue() const { return fQueue.get(); }
  DispatchQueue* WakeQueue() const;  // never null

  // Whether both were made with one `info`. Those without any are all different clients.
  bool IsSameClient(const TClientChangeNotifier& other) const {
    return fContext.info == other.fContext.info && fSerial == other.fSerial;
  }

  // These call the client, on this thread.
  void HandleEvents() const;  // unless its event queue is gone
  void DispatchEvent(NodeEventRef event) const;

 private:
  friend TCounted;
  TClientChangeNotifier(const NodeClientContext& context, OpaqueEventQueue eventQueue,
                        std::shared_ptr<TBlockingEventQueue> queue, WakeFunction wake,
                        DispatchQueue* dispatchQueue, Handler handler);
  ~TClientChangeNotifier();

  const NodeClientContext fContext;
  const uint64_t fSerial;  // 0 for a client with an `info`
  const OpaqueEventQueue fEventQueue;
  const std::shared_ptr<TBlockingEventQueue> fQueue;
  const TRef<DispatchQueue*> fDispatchQueue;  // null for the main loop
  const WakeFunction fWakeFunction;
  const Handler fHandler;
};
