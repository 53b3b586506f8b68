// Events of the system: calls a handler on a queue when something happens at a descriptor.
//
// One thread polls all descriptors. It polls a readable one again only when its handler has run,
// so a handler may take its time to read. Any thread may use it.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "platform/Dispatch.h"

class EventThread {
 public:
  enum class Event {
    Readable,
    Changed,  // what files of /proc report when their content is another
  };
  using Source = uint64_t;

  static EventThread& shared();

  // Calls the handler until the source is cancelled. The descriptor must stay open until then. 0
  // when it cannot be polled.
  Source add(int descriptor, Event event, DispatchQueue* queue, Block handler);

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
  void run();
  void call(Source source);
  bool poll(int operation, Source source, const Entry& entry);

  const int fPoll;

  std::mutex fLock;
  std::unordered_map<Source, std::shared_ptr<Entry>> fEntries;  // guarded by fLock
  Source fLast = 0;                                             // guarded by fLock
  bool fHasThread = false;                                      // guarded by fLock
};
