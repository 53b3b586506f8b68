// Reports what happens in the folders that somebody observes.
//
// What is observed is a path, not an item: when another folder comes to stand there, that one is
// watched, and reported once. For this the folders on the way to it are watched too, but not
// reported. New attributes of one of them, which may be permissions, are news for those below.
//
// A folder that the user may not read is silent until its permissions change; the watcher learns of
// that if it may read the parent. When watches, descriptors or memory run out, the folder is
// reported as one that must be rescanned. What got no watch then is not tried again by itself.
//
// Any thread may call. Trees are walked on a queue and without the lock, so a server that does not
// answer holds up only its own folders, as long as the queue has threads to spare. The watcher must
// outlive the blocks on that queue.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>

#include "platform/files/FileStatus.h"
#include "platform/threads/Dispatch.h"
#include "platform/watching/FolderEvent.h"
#include "platform/watching/FolderWatches.h"

enum class WatchDepth {
  Folder,  // its own items
  Tree,    // also the folders below it on its volume; links are not followed
};

class FolderWatcher {
 public:
  using Report = std::function<void(const std::vector<FolderEvent>&)>;

  // Trees get no more watches once there are `budget` of them. The folder where they end is
  // reported as one that must be rescanned.
  FolderWatcher(DispatchQueue* walks, size_t budget, Report report);

  // Counted. The folder itself is watched when `observe` returns, a tree below it a little later,
  // which is reported.
  void observe(const std::string& folder, WatchDepth depth);
  void stopObserving(const std::string& folder, WatchDepth depth);

  // From now on, changes of items with this name are no news in any folder.
  void ignoreItemsNamed(std::string name);

  // To be called when the descriptor is readable. Tells how many notices it has read.
  int descriptor() const { return fWatches.descriptor(); }
  size_t handleNotices();
  // Other folders stand at and below this path now.
  void handleMount(const std::string& folder);

 private:
  struct Observers {
    size_t ofFolder = 0;
    size_t ofTree = 0;
    size_t& of(WatchDepth depth) { return depth == WatchDepth::Tree ? ofTree : ofFolder; }
  };

  // Work for the queue. Equal walks never run side by side, and at most one of them waits.
  struct Walk {
    enum class Kind {
      Step,         // watches the folder alone, and reports nothing
      Way,          // watches an observed folder and those on the way to it, and reports it
      Tree,         // watches and reports the folder and those below it
      WayThenTree,  // in this order, or a tree that arrives between the two would be missed
    };
    Kind kind;
    std::string path;
    // A walk may hang on a dead server. It must not hold up one on the volume that came after.
    uint64_t mountChanges;
    friend auto operator<=>(const Walk&, const Walk&) = default;
  };
  // What a walk reports.
  struct News {
    uint32_t flags = 0;
    FileTime since = {};  // folders of a tree that changed earlier are left out
  };

  // -- Under the lock. Paths end in "/".
  bool leadsToObserved(const std::string& path) const;
  bool isInObservedTree(const std::string& path) const;
  bool isReported(const std::string& path) const;
  bool isWanted(const std::string& path) const;
  void handle(const FolderWatches::Notice& notice, std::vector<FolderEvent>& events);
  void renew(const std::string& path, uint32_t flags);
  void retryRefused(const std::string& path);
  void plan(Walk::Kind kind, const std::string& path, News news);

  // -- Without it
  void runWhilePlanned(const Walk& walk);
  std::optional<News> takePlan(const Walk& walk);
  ErrorNumber watchStep(const std::string& path);
  void watchWay(const std::string& path);
  void watchTree(const std::string& top, News news);
  void noteRefusal(const std::string& path, uint64_t attributeChangesBefore);
  bool isTopOfTree(const std::string& path);
  ErrorNumber watch(const std::string& path, OpenFile& folder, FileStatus& status);

  const TRef<DispatchQueue*> fWalks;
  const size_t fBudget;
  const Report fReport;

  std::mutex fLock;
  std::map<std::string, Observers> fObserved;  // guarded by fLock
  std::set<std::string> fIgnoredNames;         // guarded by fLock
  // The walks that are queued or running; with news when one must begin once more.
  std::map<Walk, std::optional<News>> fPlans;  // guarded by fLock
  uint64_t fMountChanges = 0;                  // guarded by fLock
  FolderWatches fWatches;                      // guarded by fLock
  // Wanted folders that could not be opened or listed for lack of permission.
  std::set<std::string> fRefused;               // guarded by fLock
  std::atomic<uint64_t> fAttributeChanges = 0;  // of folders; raised under fLock
};
