/*
 * Waits for events of file descriptors on one thread and runs the handlers on the queues of their
 * sources. An event carries the source's number, not a pointer, so one that arrives after a cancel
 * finds no entry and is dropped. The lock guards the entries and is not held while a handler runs.
 */
#include "platform/EventThread.h"

#include <sys/epoll.h>

#include "platform/Thread.h"

EventThread& EventThread::shared() {
  static auto& thread = *new EventThread;  // never destroyed: it waits until the process has ended
  return thread;
}

EventThread::EventThread() : fPoll(epoll_create1(EPOLL_CLOEXEC)) {}

EventThread::Source EventThread::add(int descriptor, Event event, DispatchQueue* queue,
                                     Block handler) {
  // What can be read is reported once and asked for again after the handler. A change is not:
  // asking uses up the one that came meanwhile, and it would never be reported.
  const uint32_t events = event == Event::Readable ? EPOLLIN | EPOLLONESHOT : EPOLLPRI | EPOLLET;
  auto entry = std::make_shared<Entry>(descriptor, events, queue, std::move(handler));

  // Held until the entry is stored. Otherwise the thread could receive the first event, find no
  // entry and drop it, and it would not be reported again.
  std::lock_guard guard(fLock);
  const Source source = fLast + 1;
  if (!poll(EPOLL_CTL_ADD, source, *entry)) return 0;
  if (!fHasThread) fHasThread = StartThread("tamsket events", [this] { run(); });
  fEntries.emplace(source, std::move(entry));
  return fLast = source;
}

void EventThread::cancel(Source source) {
  std::shared_ptr<Entry> entry;
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    const auto found = fEntries.find(source);
    if (found == fEntries.end()) return;
    entry = std::move(found->second);
    queue = std::move(entry->queue);
    fEntries.erase(found);
    poll(EPOLL_CTL_DEL, source, *entry);
  }
  // The empty block holds the entry, so that its handler is let go on the queue and not under the
  // lock.
  queue->async([entry = std::move(entry)] {});
}

bool EventThread::poll(int operation, Source source, const Entry& entry) {
  epoll_event event{.events = entry.events, .data = {.u64 = source}};
  return epoll_ctl(fPoll, operation, entry.descriptor, &event) == 0;
}

void EventThread::run() {
  for (;;) {
    epoll_event event;
    if (epoll_wait(fPoll, &event, 1, -1) != 1) continue;
    const Source source = event.data.u64;
    TRef<DispatchQueue*> queue;
    {
      std::lock_guard guard(fLock);
      const auto found = fEntries.find(source);
      if (found == fEntries.end()) continue;
      queue = found->second->queue;
    }
    queue->async([this, source] { call(source); });
  }
}

void EventThread::call(Source source) {
  std::shared_ptr<Entry> entry;
  {
    std::lock_guard guard(fLock);
    const auto found = fEntries.find(source);
    if (found == fEntries.end()) return;
    entry = found->second;
  }
  // Called without the lock, so that the handler may add or cancel sources. The shared pointer
  // keeps the entry alive if it cancels its own, and then it is not armed again.
  entry->handler();

  std::lock_guard guard(fLock);
  if (entry->events & EPOLLONESHOT && fEntries.contains(source))
    poll(EPOLL_CTL_MOD, source, *entry);
}
