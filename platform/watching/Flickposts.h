// Streams of changes in the file system.
//
// Linux tells an ordinary user nothing about a whole disk. So a stream hears of volumes that come
// and go, and of the folders that anybody in the process has named to FlickpostsObserveFolder, as
// far as they lie in its own folder. Any thread may call.
#pragma once

#include <functional>
#include <mutex>
#include <set>
#include <span>

#include "platform/objects/Collections.h"
#include "platform/watching/FolderWatcher.h"

// Counted; see FolderWatcher. Events name the folder as it is spelled here.
void FlickpostsObserveFolder(QkStringRef path, WatchDepth depth);
void FlickpostsStopObservingFolder(QkStringRef path, WatchDepth depth);
// From now on no stream hears of changes of files with this name.
void FlickpostsIgnoreItemsNamed(std::string name);

class FlickpostStream final : public ZvObject {
 public:
  using Callback = std::function<void(std::span<const FolderEvent>)>;

  // The first event after a quiet time comes at once; later ones are gathered for the latency, and
  // equal ones count once. Nothing comes from the excluded folders, which may be null.
  static TRef<FlickpostStream*> make(QkStringRef folder, QkArrayRef excluded,
                                     std::chrono::nanoseconds latency, DispatchQueue* queue,
                                     Callback callback);

  // Reports what happens from now on, and lives until it is stopped. False after `invalidate`.
  bool start();
  // No call of the callback begins after these. One may be running, unless this is its queue.
  void stop();
  void invalidate();

 private:
  friend class FlickpostService;
  FlickpostStream(QkStringRef folder, QkArrayRef excluded, std::chrono::nanoseconds latency,
                  DispatchQueue* queue, Callback callback);

  bool covers(const std::string& path) const;
  void take(const std::vector<FolderEvent>& events);
  void deliver();

  const std::string fFolder;
  const std::vector<std::string> fExcluded;
  const std::chrono::nanoseconds fLatency;
  const TRef<DispatchQueue*> fQueue;
  const Callback fCallback;

  std::mutex fLock;  // taken after the service's; guards all that follows
  bool fIsValid = true;
  bool fIsDeliveryPlanned = false;
  std::vector<FolderEvent> fGathered;  // in the order of their first coming
  std::set<FolderEvent> fSeen;         // the same
};
