#include "platform/FolderWatcher.h"

#include <ctime>
#include <deque>

#include "platform/Files.h"
#include "platform/FolderReader.h"

namespace {

// "/", "/a/", "/a/b/" for the last of them, beginning with the one that is `from`.
std::vector<std::string> Way(const std::string& from, const std::string& to) {
  std::vector<std::string> way;
  for (size_t end = from.size() - 1; end != std::string::npos; end = to.find('/', end + 1))
    way.push_back(to.substr(0, end + 1));
  return way;
}

// By the clock that items get their dates from, which lags behind the exact one.
FileTime FileTimeNow() {
  timespec now;
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  return {now.tv_sec, static_cast<uint32_t>(now.tv_nsec)};
}

// The machine's limit, which all programs of the user share, or ours.
bool IsOutOfWatches(ErrorNumber error) {
  return error == kENOSPC || error == kEBADF;
}

void AddSubfolders(const std::string& path, int folder, std::deque<std::string>& paths) {
  std::vector<FolderEntry> entries;
  Files::ReadFolder(folder, entries);
  for (const FolderEntry& entry : entries) {
    FileStatus status;
    if (entry.kind.value_or(ItemKind::Folder) == ItemKind::Folder &&
        Files::Status({folder, entry.name}, status) == kNoError &&
        status.kind == ItemKind::Folder && !status.isMountPoint)
      paths.push_back(path + entry.name + "/");
  }
}

}  // namespace

FolderWatcher::FolderWatcher(DispatchQueue* walks, size_t budget, Report report)
    : fWalks(walks), fBudget(budget), fReport(std::move(report)) {}

void FolderWatcher::observe(const std::string& folder, WatchDepth depth) {
  if (!folder.starts_with('/')) return;
  const std::string path = AsFolderPath(folder);
  std::unique_lock guard(fLock);
  const bool isNewTree = fObserved[path].of(depth)++ == 0 && depth == WatchDepth::Tree;
  guard.unlock();
  watchWay("/", path);
  if (isNewTree) fWalks->async([=, this, now = FileTimeNow()] { watchTree(path, now, 0); });
}

void FolderWatcher::stopObserving(const std::string& folder, WatchDepth depth) {
  const std::string path = AsFolderPath(folder);
  const std::lock_guard guard(fLock);
  const auto observed = fObserved.find(path);
  if (observed == fObserved.end()) return;
  Observers& observers = observed->second;
  if (observers.of(depth) == 0 || --observers.of(depth) > 0) return;
  if (observers.ofFolder + observers.ofTree == 0) fObserved.erase(observed);

  const auto release = [&](const std::vector<std::string>& paths) {
    for (const std::string& each : paths) {
      if (!isWanted(each)) fWatches.remove(each);
    }
  };
  release(Way("/", path));
  if (depth == WatchDepth::Tree) release(fWatches.pathsFrom(path));
}

void FolderWatcher::handleNotices() {
  std::vector<FolderEvent> events;
  std::unique_lock guard(fLock);
  for (const FolderWatches::Notice& notice : fWatches.read()) handle(notice, events);
  guard.unlock();
  if (!events.empty()) fReport(events);
}

void FolderWatcher::handleMount(const std::string& folder) {
  const std::lock_guard guard(fLock);
  renew(AsFolderPath(folder), 0);
}

// -- Under the lock

bool FolderWatcher::leadsToObserved(const std::string& path) const {
  const auto next = fObserved.lower_bound(path);
  return next != fObserved.end() && next->first.starts_with(path);
}

bool FolderWatcher::isInObservedTree(const std::string& path) const {
  return std::ranges::any_of(Way("/", path), [&](const std::string& step) {
    const auto observed = fObserved.find(step);
    return observed != fObserved.end() && observed->second.ofTree > 0;
  });
}

bool FolderWatcher::isWanted(const std::string& path) const {
  return leadsToObserved(path) || isInObservedTree(path);
}

void FolderWatcher::handle(const FolderWatches::Notice& notice, std::vector<FolderEvent>& events) {
  using enum FolderWatches::Notice::Kind;
  if (notice.kind == Overflow) return renew("/", kFolderMustBeRescanned | kFolderEventsWereDropped);
  if (events.empty() || events.back().path != notice.folder) events.push_back({notice.folder});
  if (notice.kind == Gone) renew(notice.folder, 0);
  if (notice.kind == Entry) {
    // The way to an observed folder may lead through a link.
    const std::string item = notice.folder + notice.name + "/";
    if (notice.isFolder || leadsToObserved(item)) renew(item, 0);
  }
}

// Notices come late, so they do not tell what stands at a path by now: the disk is asked again.
void FolderWatcher::renew(const std::string& path, uint32_t flags) {
  for (const std::string& each : fWatches.pathsFrom(path)) fWatches.remove(each);
  if (isWanted(path)) fWalks->async([=, this] { watchAgain(path, flags); });
}

// -- Without the lock

// Anything may have happened while nothing was watched, so every folder is reported.
void FolderWatcher::watchAgain(const std::string& path, uint32_t flags) {
  std::unique_lock guard(fLock);
  for (auto at = fObserved.lower_bound(path); at != fObserved.end() && at->first.starts_with(path);
       ++at) {
    fWalks->async([=, this, observed = at->first, isTree = at->second.ofTree > 0] {
      watchWay(path, observed);
      fReport({{observed, flags}});
      if (isTree && observed != path) watchTree(observed, {}, flags);
    });
  }
  const bool isInTree = isInObservedTree(path);
  guard.unlock();
  if (isInTree) watchTree(path, {}, flags);
}

void FolderWatcher::watchWay(const std::string& from, const std::string& to) {
  for (const std::string& step : Way(from, to)) {
    OpenFile folder;
    FileStatus status;
    if (IsOutOfWatches(watch(step, folder, status)) && step == to)
      fReport({{to, kFolderMustBeRescanned}});
  }
}

// Level by level, so that a small budget goes to the folders nearest to the top. A folder is
// watched before it is listed: one that is made in it meanwhile is in the list or in a notice.
void FolderWatcher::watchTree(const std::string& top, FileTime reportSince, uint32_t flags) {
  for (std::deque<std::string> paths = {top}; !paths.empty(); paths.pop_front()) {
    const std::string& path = paths.front();
    OpenFile folder;
    FileStatus status;
    const ErrorNumber error = watch(path, folder, status);
    if (IsOutOfWatches(error)) return fReport({{top, flags | kFolderMustBeRescanned}});
    if (error) continue;
    if (status.changed >= reportSince) fReport({{path, flags}});
    if (!status.isMountPoint || isTopOfTree(path)) AddSubfolders(path, folder.descriptor(), paths);
  }
}

bool FolderWatcher::isTopOfTree(const std::string& path) {
  const std::lock_guard guard(fLock);
  const auto observed = fObserved.find(path);
  return observed != fObserved.end() && observed->second.ofTree > 0;
}

ErrorNumber FolderWatcher::watch(const std::string& path, OpenFile& folder, FileStatus& status) {
  std::unique_lock guard(fLock);
  const bool isOnTheWay = leadsToObserved(path);
  if (!isWanted(path)) return kECANCELED;
  if (!isOnTheWay && fWatches.count() >= fBudget && !fWatches.contains(path)) return kENOSPC;
  guard.unlock();

  // With the slash at its end, a link would be followed in any case.
  const std::string place = path == "/" ? path : path.substr(0, path.size() - 1);
  const Files::Links links = isOnTheWay ? Files::Links::Follow : Files::Links::RefuseLast;
  if (const ErrorNumber error = Files::OpenFolder(place, links, folder)) return error;

  guard.lock();
  if (!isWanted(path)) return kECANCELED;
  if (const ErrorNumber error = fWatches.add(path, folder.descriptor())) return error;
  guard.unlock();

  // The notice that it has left may have been handled before it had a watch to lose.
  FileStatus atPath;
  if (const ErrorNumber error = Files::Status(folder.descriptor(), status)) return error;
  if (Files::TargetStatus(place, atPath) == kNoError && atPath.inode == status.inode &&
      atPath.mount == status.mount)
    return kNoError;
  guard.lock();
  renew(path, 0);
  return kENOENT;
}
