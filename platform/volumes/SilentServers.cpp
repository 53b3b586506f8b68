/*
 * Finds out whether the servers behind mounts respond, by putting a question to each on a queue of
 * its own and waiting for the answer only for a limited time. Ask() keeps at most one open
 * question per mount in a shared map, and the task that gets the answer removes it. Callers hold
 * copies, so they can wait without the lock.
 */
#include "platform/volumes/SilentServers.h"

#include <algorithm>
#include <future>
#include <map>
#include <mutex>

#include "platform/threads/Dispatch.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeSpace.h"

namespace {

struct Question {
  std::chrono::steady_clock::time_point askedAt;
  std::shared_future<void> answer;

  // Patience counts from the asking, not from this call. If the question has been open for five
  // seconds and patience is one, this returns true at once.
  bool isUnansweredAfter(std::chrono::nanoseconds patience) const {
    return answer.wait_until(askedAt + patience) == std::future_status::timeout;
  }
};

struct OpenQuestions {
  std::mutex lock;
  std::map<uint64_t, Question> byMount;  // guarded by lock
};

bool HasServer(const Mount& mount) {
  return !mount.isLocal() || mount.isInUserSpace();
}

// Asks for the free space, because the kernel answers most other calls from its cache for a while.
Question Ask(const Mount& mount) {
  // Never destroyed, because a task stuck on a dead server may still need it while the process
  // ends.
  static auto& open = *new OpenQuestions;
  const std::lock_guard guard(open.lock);
  // While a question is open, later callers share it, with its first time, and no further task
  // gets stuck.
  const auto [entry, isNew] = open.byMount.try_emplace(mount.id);
  if (!isNew) return entry->second;

  const auto answered = std::make_shared<std::promise<void>>();
  entry->second = {std::chrono::steady_clock::now(), answered->get_future().share()};
  DispatchQueue::make("Question to a server")->async([answered, id = mount.id, path = mount.path] {
    VolumeSpace space;
    Files::ReadSpace(path, space);  // an error is an answer too
    // Ask() holds the same lock until it has copied the entry, so even an instant answer cannot
    // erase it too early. Once it is erased, the next caller asks anew.
    const std::lock_guard closing(open.lock);
    open.byMount.erase(id);
    answered->set_value();
  });
  return entry->second;
}

}  // namespace

bool DependsOnServer(int16_t volume) {
  const MountTable::Ptr table = MountTable::current();
  const Mount* const own = table->volume(volume);
  return own && std::ranges::any_of(table->mounts(), [&](const Mount& mount) {
           return HasServer(mount) && IsInFolder(own->path, mount.path);
         });
}

bool IsOnSilentServer(std::string_view path, std::chrono::nanoseconds patience) {
  const MountTable::Ptr table = MountTable::current();
  return std::ranges::any_of(table->mounts(), [&](const Mount& mount) {
    // The path is tested first, so servers elsewhere are not asked.
    return IsInFolder(path, mount.path) && HasServer(mount) &&
           Ask(mount).isUnansweredAfter(patience);
  });
}

std::vector<std::string> SilentMountPointsIn(std::string_view folder) {
  const MountTable::Ptr table = MountTable::current();
  std::map<std::string, Question> questions;  // all are asked before any is waited for
  for (const Mount& mount : table->mounts()) {
    if (IsMountedIn(mount, folder) && HasServer(mount))
      questions.emplace(mount.path.substr(mount.path.rfind('/') + 1), Ask(mount));
  }
  std::vector<std::string> names;
  for (const auto& [name, question] : questions) {
    // All the times began in the loop above, so three dead servers cost about one second together,
    // not three.
    if (question.isUnansweredAfter(kPatienceWithServers)) names.push_back(name);
  }
  return names;
}
