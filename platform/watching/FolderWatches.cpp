#include "platform/watching/FolderWatches.h"

#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "platform/files/FileCalls.h"
#include "platform/files/Files.h"

namespace {

constexpr uint32_t kEntries = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO;
constexpr uint32_t kSelf = IN_DELETE_SELF | IN_MOVE_SELF;
constexpr uint32_t kAlways = kEntries | kSelf | IN_ATTRIB | IN_EXCL_UNLINK;
// What is written through a mapping shows only when the file is closed.
constexpr uint32_t kWrites = IN_MODIFY | IN_CLOSE_WRITE;

FolderWatches::Notice::Kind KindOf(uint32_t mask) {
  using enum FolderWatches::Notice::Kind;
  if (mask & (kSelf | IN_UNMOUNT | IN_IGNORED)) return Gone;
  if (mask & kEntries) return Entry;
  return mask & IN_ATTRIB ? Attributes : Write;
}

}  // namespace

FolderWatches::FolderWatches() : fNotices(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)) {}

std::vector<FolderWatches::Notice> FolderWatches::read() {
  std::vector<Notice> notices;
  char buffer[32 * 1024];
  const ssize_t size = Files::Repeated([&] { return ::read(descriptor(), buffer, sizeof buffer); });
  for (ssize_t at = 0; at < size;) {
    inotify_event event;
    std::memcpy(&event, &buffer[at], sizeof event);
    const char* const name = event.len > 0 ? buffer + at + sizeof event : "";
    at += static_cast<ssize_t>(sizeof event + event.len);

    if (event.mask & IN_Q_OVERFLOW) notices.push_back({Notice::Kind::Overflow, "", ""});
    for (auto [path, end] = fPaths.equal_range(event.wd); path != end; ++path)
      notices.push_back({KindOf(event.mask), path->second, name, (event.mask & IN_ISDIR) != 0});
  }
  return notices;
}

bool FolderWatches::hearsWrites(const std::string& path) const {
  const auto watch = fWatches.find(path);
  return watch != fWatches.end() && watch->second.writes == Writes::Hear;
}

bool FolderWatches::anyPathHearsWrites(int number) const {
  const auto [first, end] = fPaths.equal_range(number);
  return std::any_of(first, end, [&](const auto& entry) { return hearsWrites(entry.second); });
}

// The kernel has one mask for a folder, whatever the path. It is only added to, until the last path
// that heard writes gives them up.
ErrorNumber FolderWatches::add(const std::string& path, int folder, Writes writes) {
  const std::string link = Files::DescriptorPath(folder);
  const uint32_t mask = writes == Writes::Hear ? kAlways | kWrites : kAlways;
  const int number = inotify_add_watch(descriptor(), link.c_str(), mask | IN_MASK_ADD);
  if (number < 0) return LastErrorNumber();

  const bool heardWrites = anyPathHearsWrites(number);
  if (const auto old = fWatches.find(path); old == fWatches.end() || old->second.number != number) {
    remove(path);
    fPaths.emplace(number, path);
  }
  fWatches[path] = {number, writes};
  if (heardWrites && !anyPathHearsWrites(number))
    inotify_add_watch(descriptor(), link.c_str(), kAlways);
  return kNoError;
}

void FolderWatches::remove(const std::string& path) {
  const auto removed = fWatches.extract(path);
  if (!removed) return;
  const int watch = removed.mapped().number;
  const auto [first, end] = fPaths.equal_range(watch);
  fPaths.erase(std::find_if(first, end, [&](const auto& entry) { return entry.second == path; }));
  if (!fPaths.contains(watch)) inotify_rm_watch(descriptor(), watch);
}

std::vector<std::string> FolderWatches::pathsFrom(const std::string& path) const {
  std::vector<std::string> paths;
  for (auto at = fWatches.lower_bound(path); at != fWatches.end() && at->first.starts_with(path);
       ++at)
    paths.push_back(at->first);
  return paths;
}
