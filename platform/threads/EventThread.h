// Events of the system: calls a handler on a queue when something happens at a descriptor.
//
// One thread polls all descriptors. It polls a readable one again only when its handler has run,
// so a handler may take its time to read. Any thread may use it.
//
// The child of a `fork` shares the epoll descriptor with its parent, so there `add` fails and
// `cancel` does nothing. If the host closes that descriptor, the sources so far fall silent.
#pragma once

#include <sys/types.h>

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "platform/threads/Dispatch.h"

class EventThread {
 public:
  enum class Event {
    Readable,
    Changed,  // what files of /proc report when their content is another
  };
  using Source = uint64_t;

  // The first call starts the thread.
  static EventThread& shared();

  // Calls the handler until the source is cancelled. The descriptor must stay open until then. 0,
  // and a line in the log, when it cannot be polled; a later try may succeed.
  [[nodiscard]] Source add(int descriptor, Event event, DispatchQueue* queue, Block handler);

  // No call of the handler begins after this. One may be running, unless this is called on the
  // source's serial queue. What the handler captured goes on its queue.
  void cancel(Source source);

 private:
  struct Entry {
    int descriptor;
    uint32_t events;
    TRef<DispatchQueue*> queue;  // guarded by fLock
    Block handler;
  };

  EventThread();
  Source insert(const std::shared_ptr<Entry>& entry);
  void run();
  void post(Source source);
  int waitForPollDescriptor();
  void forgetPollDescriptor();
  void call(Source source);
  bool poll(int operation, Source source, const Entry& entry);

  const pid_t fProcess;

  std::mutex fLock;
  std::condition_variable fHasPoll;
  int fPoll = -1;  // made by `add` while there is none; guarded by fLock
  std::unordered_map<Source, std::shared_ptr<Entry>> fEntries;  // guarded by fLock
  Source fLast = 0;                                             // guarded by fLock
  Source fLastLost = 0;  // those up to it were in a descriptor that is closed; guarded by fLock
};
