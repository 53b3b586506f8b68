#include "platform/threads/EventThread.h"

#include <sys/epoll.h>
#include <unistd.h>

#include <cerrno>

#include "platform/objects/Log.h"
#include "platform/threads/Thread.h"

EventThread& EventThread::shared() {
  static auto& thread = *new EventThread;  // never destroyed: it waits until the process has ended
  return thread;
}

EventThread::EventThread() : fProcess(getpid()) {
  StartLastingThread("tamsket events", [this] { run(); });
}

EventThread::Source EventThread::add(int descriptor, Event event, DispatchQueue* queue,
                                     Block handler) {
  if (getpid() != fProcess) {
    LogPlatformError("Cannot poll descriptor %d in the child of a fork", {descriptor});
    return 0;
  }
  // What can be read is reported once and asked for again after the handler. A change is not:
  // asking uses up the one that came meanwhile, and it would never be reported.
  const uint32_t events = event == Event::Readable ? EPOLLIN | EPOLLONESHOT : EPOLLPRI | EPOLLET;
  const auto entry = std::make_shared<Entry>(descriptor, events, queue, std::move(handler));
  const Source source = insert(entry);
  if (source == 0) LogPlatformError("Cannot poll descriptor %d (errno %d)", {descriptor, errno});
  return source;
}

// 0 on failure, with the reason in errno.
EventThread::Source EventThread::insert(const std::shared_ptr<Entry>& entry) {
  std::lock_guard guard(fLock);
  if (fPoll < 0) {
    fPoll = epoll_create1(EPOLL_CLOEXEC);
    if (fPoll < 0) return 0;
    fHasPoll.notify_one();
  }
  const Source source = fLast + 1;
  if (!poll(EPOLL_CTL_ADD, source, *entry)) return 0;
  fEntries.emplace(source, entry);
  return fLast = source;
}

void EventThread::cancel(Source source) {
  if (getpid() != fProcess) return;  // before the lock, which the fork may have copied as taken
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
  queue->async([entry = std::move(entry)] {});
}

bool EventThread::poll(int operation, Source source, const Entry& entry) {
  if (source <= fLastLost) return false;
  epoll_event event{.events = entry.events, .data = {.u64 = source}};
  return epoll_ctl(fPoll, operation, entry.descriptor, &event) == 0;
}

void EventThread::run() {
  for (;;) {
    epoll_event event;
    if (epoll_wait(waitForPollDescriptor(), &event, 1, -1) == 1) {
      post(event.data.u64);
    } else if (errno != EINTR) {
      const int error = errno;
      forgetPollDescriptor();
      LogPlatformError("Cannot wait for events (errno %d); all sources are lost", {error});
    }
  }
}

int EventThread::waitForPollDescriptor() {
  std::unique_lock guard(fLock);
  fHasPoll.wait(guard, [this] { return fPoll >= 0; });
  return fPoll;
}

// It is not closed: the host has done that, and the number may be one of its own by now.
void EventThread::forgetPollDescriptor() {
  std::lock_guard guard(fLock);
  fPoll = -1;
  fLastLost = fLast;
}

void EventThread::post(Source source) {
  TRef<DispatchQueue*> queue;
  {
    std::lock_guard guard(fLock);
    const auto found = fEntries.find(source);
    if (found == fEntries.end()) return;
    queue = found->second->queue;
  }
  queue->async([this, source] { call(source); });
}

void EventThread::call(Source source) {
  std::shared_ptr<Entry> entry;
  {
    std::lock_guard guard(fLock);
    const auto found = fEntries.find(source);
    if (found == fEntries.end()) return;
    entry = found->second;
  }
  entry->handler();

  std::lock_guard guard(fLock);
  if (entry->events & EPOLLONESHOT && fEntries.contains(source))
    poll(EPOLL_CTL_MOD, source, *entry);
}
