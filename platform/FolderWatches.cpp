/*
 * Keeps one inotify instance and two maps that must agree: from a path to its watch, and from a
 * watch to the paths that share it. Events of the kernel become notices, one for each of these
 * paths. There is no lock here; FolderWatcher calls in under its own.
 */
#include "platform/FolderWatches.h"

#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "platform/FileCalls.h"

namespace {

constexpr uint32_t kEntries = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO;
constexpr uint32_t kSelf = IN_DELETE_SELF | IN_MOVE_SELF;
// What is written through a mapping shows only when the file is closed.
constexpr uint32_t kContents = IN_ATTRIB | IN_MODIFY | IN_CLOSE_WRITE;

FolderWatches::Notice::Kind KindOf(uint32_t mask) {
  using enum FolderWatches::Notice::Kind;
  if (mask & (kSelf | IN_UNMOUNT | IN_IGNORED)) return Gone;
  return mask & kEntries ? Entry : Contents;
}

}  // namespace

FolderWatches::FolderWatches() : fNotices(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)) {}

std::vector<FolderWatches::Notice> FolderWatches::read() {
  std::vector<Notice> notices;
  char buffer[32 * 1024];
  // With nothing queued, the nonblocking read fails and the loop does not run.
  const ssize_t size = Files::Repeated([&] { return ::read(descriptor(), buffer, sizeof buffer); });
  for (ssize_t at = 0; at < size;) {
    inotify_event event;
    std::memcpy(&event, &buffer[at], sizeof event);
    const char* const name = event.len > 0 ? buffer + at + sizeof event : "";
    // len counts the padding after the name: for "file" it is 16, so the step is 16 + 16 = 32.
    at += static_cast<ssize_t>(sizeof event + event.len);

    if (event.mask & IN_Q_OVERFLOW) notices.push_back({Notice::Kind::Overflow, "", ""});
    for (auto [path, end] = fPaths.equal_range(event.wd); path != end; ++path)
      notices.push_back({KindOf(event.mask), path->second, name, (event.mask & IN_ISDIR) != 0});
  }
  return notices;
}

ErrorNumber FolderWatches::add(const std::string& path, int folder) {
  // By way of the descriptor, so that the watch falls on the opened folder even if the path leads
  // elsewhere by now.
  const std::string link = "/proc/self/fd/" + std::to_string(folder);
  const int watch =
      inotify_add_watch(descriptor(), link.c_str(), kEntries | kSelf | kContents | IN_EXCL_UNLINK);
  if (watch < 0) return LastErrorNumber();
  if (const auto old = fWatches.find(path); old != fWatches.end() && old->second == watch)
    return kNoError;
  // If another folder stood at this path, its entry must go first, since emplace replaces nothing.
  remove(path);
  fWatches.emplace(path, watch);
  fPaths.emplace(watch, path);
  return kNoError;
}

void FolderWatches::remove(const std::string& path) {
  const auto removed = fWatches.extract(path);
  if (!removed) return;
  const int watch = removed.mapped();
  const auto [first, end] = fPaths.equal_range(watch);
  fPaths.erase(std::find_if(first, end, [&](const auto& entry) { return entry.second == path; }));
  // Two paths to one folder have one watch, so it ends with the last of them.
  if (!fPaths.contains(watch)) inotify_rm_watch(descriptor(), watch);
}

// Paths end in a slash, so "/a/" does not take in "/ab/". The result is a copy, which lets callers
// remove while they go through it.
std::vector<std::string> FolderWatches::pathsFrom(const std::string& path) const {
  std::vector<std::string> paths;
  for (auto at = fWatches.lower_bound(path); at != fWatches.end() && at->first.starts_with(path);
       ++at)
    paths.push_back(at->first);
  return paths;
}
