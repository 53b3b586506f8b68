#include "platform/watching/FolderWatcher.h"

#include <ctime>
#include <deque>
#include <utility>

#include "platform/files/Files.h"
#include "platform/files/FolderReader.h"

namespace {

// "/", "/a/", "/a/b/" for the last of them.
std::vector<std::string> Way(const std::string& to) {
  std::vector<std::string> way;
  for (size_t end = 0; end != std::string::npos; end = to.find('/', end + 1))
    way.push_back(to.substr(0, end + 1));
  return way;
}

// By the clock that items get their dates from, which lags behind the exact one.
FileTime FileTimeNow() {
  timespec now;
  clock_gettime(CLOCK_REALTIME_COARSE, &now);
  return {now.tv_sec, static_cast<uint32_t>(now.tv_nsec)};
}

// ENOSPC is the limit of watches: the machine's, which all programs of the user share, or ours.
// EBADF means that there was no inotify instance to be had.
bool IsShortage(ErrorNumber error) {
  return error == kENOSPC || error == kEBADF || error == kEMFILE || error == kENFILE ||
         error == kENOMEM;
}

ErrorNumber AddSubfolders(const std::string& path, int folder, std::deque<std::string>& paths) {
  std::vector<FolderEntry> entries;
  if (const ErrorNumber error = Files::ReadFolder(folder, entries)) return error;
  ErrorNumber refusal = kNoError;
  for (const FolderEntry& entry : entries) {
    FileStatus status;
    if (entry.kind.value_or(ItemKind::Folder) != ItemKind::Folder) continue;
    const ErrorNumber error = Files::Status({folder, entry.name}, status);
    if (error == kEACCES) refusal = error;
    if (!error && status.kind == ItemKind::Folder && !status.isMountPoint)
      paths.push_back(path + entry.name + "/");
  }
  return refusal;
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
  watchWay(path);
  guard.lock();
  if (isNewTree) plan(Walk::Kind::Tree, path, {.since = FileTimeNow()});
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
      // Only on the way from now on. A watch is changed through its folder, which must be opened.
      if (fWatches.hearsWrites(each) && !isReported(each)) plan(Walk::Kind::Step, each, {});
    }
  };
  release(Way(path));
  if (depth == WatchDepth::Tree) release(fWatches.pathsFrom(path));
  std::erase_if(fRefused, [&](const std::string& each) { return !isWanted(each); });
}

void FolderWatcher::ignoreItemsNamed(std::string name) {
  const std::lock_guard guard(fLock);
  fIgnoredNames.insert(std::move(name));
}

size_t FolderWatcher::handleNotices() {
  std::vector<FolderEvent> events;
  std::unique_lock guard(fLock);
  const std::vector<FolderWatches::Notice> notices = fWatches.read();
  for (const FolderWatches::Notice& notice : notices) handle(notice, events);
  guard.unlock();
  if (!events.empty()) fReport(events);
  return notices.size();
}

void FolderWatcher::handleMount(const std::string& folder) {
  const std::lock_guard guard(fLock);
  ++fMountChanges;
  renew(AsFolderPath(folder), 0);
}

// -- Under the lock

bool FolderWatcher::leadsToObserved(const std::string& path) const {
  const auto next = fObserved.lower_bound(path);
  return next != fObserved.end() && next->first.starts_with(path);
}

bool FolderWatcher::isInObservedTree(const std::string& path) const {
  return std::ranges::any_of(Way(path), [&](const std::string& step) {
    const auto observed = fObserved.find(step);
    return observed != fObserved.end() && observed->second.ofTree > 0;
  });
}

bool FolderWatcher::isReported(const std::string& path) const {
  return fObserved.contains(path) || isInObservedTree(path);
}

bool FolderWatcher::isWanted(const std::string& path) const {
  return leadsToObserved(path) || isInObservedTree(path);
}

void FolderWatcher::handle(const FolderWatches::Notice& notice, std::vector<FolderEvent>& events) {
  using enum FolderWatches::Notice::Kind;
  if (notice.kind == Overflow) return renew("/", kFolderMustBeRescanned | kFolderEventsWereDropped);
  if (!notice.isFolder && fIgnoredNames.contains(notice.name)) return;
  if ((events.empty() || events.back().path != notice.folder) && isReported(notice.folder))
    events.push_back({notice.folder});
  if (notice.kind == Write) return;
  if (notice.kind == Gone) return renew(notice.folder, 0);

  const std::string item = AsFolderPath(notice.folder + notice.name);
  // The way to an observed folder may lead through a link.
  if (notice.kind == Entry && (notice.isFolder || leadsToObserved(item))) renew(item, 0);
  // New permissions may open a folder that could not be watched, or whose subfolders could not.
  if (notice.kind == Attributes && notice.isFolder) {
    ++fAttributeChanges;
    if (!fWatches.contains(item)) renew(item, 0);
    retryRefused(item);
    // The watches below it went on reporting, but nobody could reach their folders to look.
    for (auto below = fObserved.upper_bound(item);
         below != fObserved.end() && below->first.starts_with(item); ++below)
      events.push_back({below->first});
  }
}

// A folder keeps its watch while it is closed, so the watch does not tell what failed meanwhile.
void FolderWatcher::retryRefused(const std::string& path) {
  for (;;) {
    const auto refused = fRefused.lower_bound(path);
    if (refused == fRefused.end() || !refused->starts_with(path)) return;
    renew(fRefused.extract(refused).value(), 0);
  }
}

// Notices come late, so they do not tell what stands at a path by now: the disk is asked again.
// Anything may happen while nothing is watched, so every folder is reported.
void FolderWatcher::renew(const std::string& path, uint32_t flags) {
  for (const std::string& each : fWatches.pathsFrom(path)) fWatches.remove(each);
  for (auto at = fRefused.lower_bound(path); at != fRefused.end() && at->starts_with(path);)
    at = fRefused.erase(at);
  for (auto at = fObserved.lower_bound(path); at != fObserved.end() && at->first.starts_with(path);
       ++at) {
    const bool isTreeBelow = at->second.ofTree > 0 && at->first != path;
    plan(isTreeBelow ? Walk::Kind::WayThenTree : Walk::Kind::Way, at->first, {flags});
  }
  if (isInObservedTree(path)) plan(Walk::Kind::Tree, path, {flags});
}

void FolderWatcher::plan(Walk::Kind kind, const std::string& path, News news) {
  const Walk walk = {kind, path, fMountChanges};
  const auto [entry, isNew] = fPlans.try_emplace(walk);
  std::optional<News>& planned = entry->second;
  planned =
      planned ? News{planned->flags | news.flags, std::min(planned->since, news.since)} : news;
  if (isNew) fWalks->async([=, this] { runWhilePlanned(walk); });
}

// -- Without the lock

void FolderWatcher::runWhilePlanned(const Walk& walk) {
  while (const std::optional<News> news = takePlan(walk)) {
    using enum Walk::Kind;
    if (walk.kind == Step) watchStep(walk.path);
    if (walk.kind == Way || walk.kind == WayThenTree) {
      watchWay(walk.path);
      fReport({{walk.path, news->flags}});
    }
    if (walk.kind == Tree || walk.kind == WayThenTree) watchTree(walk.path, *news);
    if (news->since != FileTime()) fReport({{walk.path, kFolderTreeIsWatched}});
  }
}

std::optional<FolderWatcher::News> FolderWatcher::takePlan(const Walk& walk) {
  const std::lock_guard guard(fLock);
  const std::optional<News> news = std::exchange(fPlans.at(walk), std::nullopt);
  if (!news) fPlans.erase(walk);
  return news;
}

ErrorNumber FolderWatcher::watchStep(const std::string& path) {
  OpenFile folder;
  FileStatus status;
  const uint64_t attributeChanges = fAttributeChanges;
  const ErrorNumber error = watch(path, folder, status);
  if (error == kEACCES) noteRefusal(path, attributeChanges);
  return error;
}

void FolderWatcher::watchWay(const std::string& path) {
  bool isShort = false;
  for (const std::string& step : Way(path)) isShort |= IsShortage(watchStep(step));
  if (isShort) fReport({{path, kFolderMustBeRescanned}});
}

// Level by level, so that a small budget goes to the folders nearest to the top. A folder is
// watched before it is listed: one that is made in it meanwhile is in the list or in a notice.
void FolderWatcher::watchTree(const std::string& top, News news) {
  for (std::deque<std::string> paths = {top}; !paths.empty(); paths.pop_front()) {
    const std::string& path = paths.front();
    OpenFile folder;
    FileStatus status;
    const uint64_t attributeChanges = fAttributeChanges;
    ErrorNumber error = watch(path, folder, status);
    if (!error && status.changed >= news.since) fReport({{path, news.flags}});
    if (!error && (!status.isMountPoint || isTopOfTree(path)))
      error = AddSubfolders(path, folder.descriptor(), paths);
    if (error == kEACCES) noteRefusal(path, attributeChanges);
    if (IsShortage(error)) return fReport({{top, news.flags | kFolderMustBeRescanned}});
  }
}

void FolderWatcher::noteRefusal(const std::string& path, uint64_t attributeChangesBefore) {
  const std::lock_guard guard(fLock);
  if (!isWanted(path)) return;
  // The notification that permits it may have been handled since the attempt began.
  if (fAttributeChanges != attributeChangesBefore) return renew(path, 0);
  fRefused.insert(path);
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
  using enum FolderWatches::Writes;
  const FolderWatches::Writes writes = isReported(path) ? Hear : Ignore;
  if (const ErrorNumber error = fWatches.add(path, folder.descriptor(), writes)) return error;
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
