// Reports what happens in the folders that somebody observes.
//
// What is observed is a path, not an item: when another folder comes to stand there, that one is
// watched, and reported once. For this the folders on the way to it are watched too.
//
// Any thread may call. Trees are walked on a queue and without the lock, so a server that does not
// answer holds up nothing but its own folders. The watcher must outlive the blocks on that queue.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>

#include "platform/Dispatch.h"
#include "platform/FileStatus.h"
#include "platform/FolderEvent.h"
#include "platform/FolderWatches.h"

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

  // Counted. The folder itself is watched when `observe` returns, a tree below it a little later.
  void observe(const std::string& folder, WatchDepth depth);
  void stopObserving(const std::string& folder, WatchDepth depth);

  // To be called when the descriptor is readable.
  int descriptor() const { return fWatches.descriptor(); }
  void handleNotices();
  // Other folders stand at and below this path now.
  void handleMount(const std::string& folder);

 private:
  struct Observers {
    size_t ofFolder = 0;
    size_t ofTree = 0;
    size_t& of(WatchDepth depth) { return depth == WatchDepth::Tree ? ofTree : ofFolder; }
  };

  // -- Under the lock. Paths end in "/".
  bool leadsToObserved(const std::string& path) const;
  bool isInObservedTree(const std::string& path) const;
  bool isWanted(const std::string& path) const;
  void handle(const FolderWatches::Notice& notice, std::vector<FolderEvent>& events);
  void renew(const std::string& path, uint32_t flags);

  // -- Without it
  void watchAgain(const std::string& path, uint32_t flags);
  void watchWay(const std::string& from, const std::string& to);
  void watchTree(const std::string& top, FileTime reportSince, uint32_t flags);
  bool isTopOfTree(const std::string& path);
  ErrorNumber watch(const std::string& path, OpenFile& folder, FileStatus& status);

  const TRef<DispatchQueue*> fWalks;
  const size_t fBudget;
  const Report fReport;

  std::mutex fLock;
  std::map<std::string, Observers> fObserved;  // guarded by fLock
  FolderWatches fWatches;                      // guarded by fLock
};
