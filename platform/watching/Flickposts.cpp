#include "platform/watching/Flickposts.h"

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "platform/files/MachineText.h"
#include "platform/threads/EventThread.h"
#include "platform/volumes/Mounts.h"

namespace {

// The user's other programs need watches too, and each takes about a kilobyte of the kernel's.
size_t WatchBudget() {
  constexpr size_t kMost = 65'536;
  const std::string limit = Files::ReadMachineText("/proc/sys/fs/inotify/max_user_watches");
  return limit.empty() ? kMost : std::min(std::strtoul(limit.c_str(), nullptr, 10) / 4, kMost);
}

std::vector<std::string> FolderPaths(QkArrayRef strings) {
  std::vector<std::string> paths;
  if (!strings) return paths;
  for (const TRef<ZvObject*>& path : *strings) paths.push_back(AsFolderPath(path->description()));
  return paths;
}

}  // namespace

// The one watcher of the process, and the streams that hear it.
class FlickpostService {
 public:
  static FlickpostService& shared() {
    static auto& service = *new FlickpostService;  // never destroyed: events come until the end
    return service;
  }

  FolderWatcher& watcher() { return fWatcher; }

  bool add(FlickpostStream* stream) {
    const std::scoped_lock guard(fLock, stream->fLock);
    if (stream->fIsValid && std::ranges::count(fStreams, TRef(stream)) == 0)
      fStreams.push_back(stream);
    return stream->fIsValid;
  }

  void remove(FlickpostStream* stream) {
    const TRef<FlickpostStream*> kept = stream;  // so that its callback does not go under the lock
    const std::scoped_lock guard(fLock, stream->fLock);
    std::erase(fStreams, kept);
    stream->fGathered.clear();
    stream->fSeen.clear();
  }

 private:
  FlickpostService() {
    listen(std::chrono::seconds(1));
    MountTable::follow(fQueue.get(), std::bind_front(&FlickpostService::handleMounts, this));
  }

  // After a failure it is tried again ever more seldom; meanwhile inotify keeps the events. Without
  // an inotify descriptor there are none, and the watcher reports that folders must be rescanned.
  void listen(std::chrono::seconds retryDelay) {
    const EventThread::Source source =
        EventThread::shared().add(fWatcher.descriptor(), EventThread::Event::Readable, fQueue.get(),
                                  [this] { readNotices(); });
    if (source == 0 && fWatcher.descriptor() >= 0)
      fQueue->after(retryDelay, [this, retryDelay] { listen(2 * retryDelay); });
  }

  // Being woken for every few notices costs several times more than handling them. So while they
  // keep coming they are left to gather, unless they do that by themselves.
  void readNotices() {
    constexpr std::chrono::milliseconds kPause(1), kQuiet(3);
    constexpr size_t kReadsOfABurst = 16, kBacklog = 500;

    const size_t count = fWatcher.handleNotices();
    const auto now = std::chrono::steady_clock::now();
    fReadsInARow = now - std::exchange(fLastRead, now) < kQuiet ? fReadsInARow + 1 : 0;
    if (fReadsInARow > kReadsOfABurst && count < kBacklog) std::this_thread::sleep_for(kPause);
  }

  void report(const std::vector<FolderEvent>& events) {
    const std::lock_guard guard(fLock);
    for (const TRef<FlickpostStream*>& stream : fStreams) stream->take(events);
  }

  void handleMounts(const MountTable::Ptr& table) {
    const auto handle = [&](const Mount* volume, uint32_t flag) {
      if (!volume) return;
      report({{AsFolderPath(volume->path), flag}});
      fWatcher.handleMount(volume->path);
    };
    for (const auto& [before, after] : table->changesSince(*fMounts)) {
      handle(before, kFolderWasUnmounted);
      handle(after, kFolderWasMountedOn);
    }
    fMounts = table;
  }

  const TRef<DispatchQueue*> fQueue = DispatchQueue::make("Flickposts");
  FolderWatcher fWatcher{DispatchQueue::global(DispatchQueue::Priority::Utility), WatchBudget(),
                         std::bind_front(&FlickpostService::report, this)};

  // These belong to the queue.
  MountTable::Ptr fMounts = MountTable::current();
  std::chrono::steady_clock::time_point fLastRead;
  size_t fReadsInARow = 0;

  std::mutex fLock;
  std::vector<TRef<FlickpostStream*>> fStreams;  // that are started; guarded by fLock
};

void FlickpostsObserveFolder(QkStringRef path, WatchDepth depth) {
  FlickpostService::shared().watcher().observe(std::string(path->utf8()), depth);
}

void FlickpostsStopObservingFolder(QkStringRef path, WatchDepth depth) {
  FlickpostService::shared().watcher().stopObserving(std::string(path->utf8()), depth);
}

void FlickpostsIgnoreItemsNamed(std::string name) {
  FlickpostService::shared().watcher().ignoreItemsNamed(std::move(name));
}

TRef<FlickpostStream*> FlickpostStream::make(QkStringRef folder, QkArrayRef excluded,
                                             std::chrono::nanoseconds latency, DispatchQueue* queue,
                                             Callback callback) {
  return TAutoRef<FlickpostStream*>(
      new FlickpostStream(folder, excluded, latency, queue, std::move(callback)));
}

FlickpostStream::FlickpostStream(QkStringRef folder, QkArrayRef excluded,
                                 std::chrono::nanoseconds latency, DispatchQueue* queue,
                                 Callback callback)
    : fFolder(AsFolderPath(std::string(folder->utf8()))),
      fExcluded(FolderPaths(excluded)),
      fLatency(latency),
      fQueue(queue),
      fCallback(std::move(callback)) {}

bool FlickpostStream::start() {
  return FlickpostService::shared().add(this);
}

void FlickpostStream::stop() {
  FlickpostService::shared().remove(this);
}

void FlickpostStream::invalidate() {
  {
    const std::lock_guard guard(fLock);
    fIsValid = false;
  }
  stop();
}

bool FlickpostStream::covers(const std::string& path) const {
  const auto holdsIt = [&](const std::string& folder) { return path.starts_with(folder); };
  return holdsIt(fFolder) && std::ranges::none_of(fExcluded, holdsIt);
}

void FlickpostStream::take(const std::vector<FolderEvent>& events) {
  const std::lock_guard guard(fLock);
  for (const FolderEvent& event : events) {
    if (covers(event.path) && fSeen.insert(event).second) fGathered.push_back(event);
  }
  if (!fGathered.empty() && !std::exchange(fIsDeliveryPlanned, true))
    fQueue->async([self = TRef(this)] { self->deliver(); });
}

// The quiet time begins when a delivery finds nothing.
void FlickpostStream::deliver() {
  std::unique_lock guard(fLock);
  const std::vector<FolderEvent> events = std::exchange(fGathered, {});
  fSeen.clear();
  fIsDeliveryPlanned = !events.empty();
  guard.unlock();
  if (events.empty()) return;
  fCallback(events);
  fQueue->after(fLatency, [self = TRef(this)] { self->deliver(); });
}
