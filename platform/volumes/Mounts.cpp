#include "platform/volumes/Mounts.h"

#include <poll.h>

#include <algorithm>
#include <limits>
#include <map>
#include <mutex>
#include <tuple>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/MachineText.h"
#include "platform/threads/EventThread.h"
#include "platform/volumes/MountSerials.h"

namespace {

// Each open list tells once that it has changed, and outlives the thread that opened it. That of
// "/proc/self" cannot be opened once the main thread has ended.
OpenFile OpenList() {
  OpenFile list;
  Files::Open("/proc/thread-self/mountinfo", {.links = Files::Links::Follow}, list);
  return list;
}

Mount MountAtRoot() {
  FileStatus status;
  Files::Status("/", status);
  Mount mount;
  mount.id = status.mount;
  mount.device = status.device;
  mount.root = mount.path = "/";
  return mount;
}

// Gives each volume a number and remembers it for as long as the volume stays.
class VolumeNumbers {
 public:
  void assign(std::vector<Mount>& mounts, uint64_t root) {
    std::map<Identity, int16_t> numbers;
    for (Mount& mount : mounts) {
      if (!mount.isVolume) continue;
      const Identity identity = {mount.serial, mount.id, mount.device, mount.root, mount.source};
      const auto known = fNumbers.find(identity);
      mount.volume = known != fNumbers.end() ? known->second : next(mount.device);
      numbers.emplace(identity, mount.volume);
    }
    fNumbers = std::move(numbers);
    for (Mount& mount : mounts) {
      if (!mount.isVolume) mount.volume = VolumeAround(mounts, mount, root);
    }
  }

  const std::vector<uint64_t>& devices() const { return fDevices; }

 private:
  // Without a serial number, the machine may reuse any single part for the next volume.
  using Identity = std::tuple<uint64_t, uint64_t, uint64_t, std::string, std::string>;

  // Upwards, so that what still names a volume that has just gone does not find another.
  int16_t next(uint64_t device) {
    const auto isTaken = [&](const auto& entry) { return entry.second == fLast; };
    do {
      fLast = static_cast<int16_t>(fLast % std::numeric_limits<int16_t>::max() + 1);
    } while (std::ranges::any_of(fNumbers, isTaken));
    const auto index = static_cast<size_t>(fLast);
    fDevices.resize(std::max(fDevices.size(), index + 1));
    fDevices[index] = device;
    return fLast;
  }

  static int16_t VolumeAround(const std::vector<Mount>& mounts, const Mount& mount, uint64_t root) {
    const Mount* around = &mount;
    // Not more steps than there are mounts: the list is the machine's, not ours.
    for (size_t i = 0; around && i < mounts.size(); ++i) {
      if (around->isVolume) return around->volume;
      around = FindMount(mounts, around->parent);
    }
    return FindMount(mounts, root)->volume;
  }

  std::map<Identity, int16_t> fNumbers;  // of the mounted volumes
  std::vector<uint64_t> fDevices;        // of all volumes so far, by number
  int16_t fLast = 0;
};

}  // namespace

// Reads the list again when it has changed, and tells those who follow it.
class MountReader {
 public:
  using Handler = std::function<void(const MountTable::Ptr&)>;

  static MountReader& shared() {
    static auto& reader = *new MountReader;  // never destroyed: threads read while the process ends
    return reader;
  }

  MountTable::Ptr current() {
    std::lock_guard guard(fLock);
    update();
    return fTable;
  }

  void readAgain() {
    std::lock_guard guard(fLock);
    fIsComplete = false;
    update();
  }

  MountTable::Follower follow(DispatchQueue* queue, Handler handler) {
    std::lock_guard guard(fLock);
    if (fLastFollower == 0) watch(std::chrono::seconds(1));
    update();
    fFollowers[++fLastFollower] = {queue, std::make_shared<Handler>(std::move(handler))};
    tell(fFollowers[fLastFollower]);
    return fLastFollower;
  }

  void stopFollowing(MountTable::Follower follower) {
    std::unique_lock guard(fLock);
    const auto gone = fFollowers.extract(follower);
    guard.unlock();  // before what the handler captured goes
  }

 private:
  struct Follower {
    TRef<DispatchQueue*> queue;
    std::shared_ptr<Handler> handler;
  };

  // For the life of the process, from the first follower on. It fails while no descriptor is free,
  // and for good without /proc, so it is tried again ever more seldom.
  void watch(std::chrono::seconds retryDelay) {
    const TRef<DispatchQueue*> queue = DispatchQueue::make("Mounts");
    if (!fWatchedList) fWatchedList = OpenList();
    const EventThread::Source source = EventThread::shared().add(
        fWatchedList.descriptor(), EventThread::Event::Changed, queue.get(), [this] { current(); });
    if (source != 0) return;
    queue->after(retryDelay, [this, retryDelay] {
      std::lock_guard guard(fLock);
      watch(2 * retryDelay);
      update();
    });
  }

  void tell(const Follower& follower) const {
    follower.queue->async([handler = follower.handler, table = fTable] { (*handler)(table); });
  }

  bool hasChanged() {
    pollfd list = {fList.descriptor(), POLLPRI, 0};
    return poll(&list, 1, 0) != 0;
  }

  void update() {
    if (!fList) fList = OpenList();
    if (!hasChanged() && fIsComplete) return;

    // A list that changed while it was read may be half old and half new. In a storm of mounts the
    // last try has to do until the next call.
    constexpr int kTries = 16;
    const auto table = std::make_shared<MountTable>();
    const Mount root = MountAtRoot();
    bool isSettled = false;
    for (int i = 0; i < kTries && !isSettled; ++i) {
      table->fMounts = ParseMountList(Files::ReadMachineText(fList.descriptor()), root);
      AddSerialNumbers(table->fMounts, fTable->fMounts);
      isSettled = !hasChanged();
    }
    fIsComplete = isSettled && fList;
    table->fRoot = root.id;
    fNumbers.assign(table->fMounts, root.id);
    table->fDevices = fNumbers.devices();
    fTable = table;
    for (const auto& [number, follower] : fFollowers) tell(follower);
  }

  std::mutex fLock;  // guards all that follows
  OpenFile fList;
  OpenFile fWatchedList;
  MountTable::Ptr fTable = std::make_shared<MountTable>();
  bool fIsComplete = false;
  VolumeNumbers fNumbers;
  std::map<MountTable::Follower, Follower> fFollowers;
  MountTable::Follower fLastFollower = 0;
};

MountTable::Ptr MountTable::current() {
  return MountReader::shared().current();
}

void MountTable::readAgain() {
  MountReader::shared().readAgain();
}

MountTable::Follower MountTable::follow(DispatchQueue* queue, MountReader::Handler handler) {
  return MountReader::shared().follow(queue, std::move(handler));
}

void MountTable::stopFollowing(Follower follower) {
  MountReader::shared().stopFollowing(follower);
}

const Mount* MountTable::mountOf(const FileStatus& item) const {
  const Mount* const mount = find(item.mount);
  const bool isMountedFile = mount && item.isMountPoint && item.kind != ItemKind::Folder;
  return isMountedFile ? find(mount->parent) : mount;
}

const Mount* MountTable::volume(int16_t number) const {
  const auto isIt = [=](const Mount& mount) { return mount.isVolume && mount.volume == number; };
  const auto found = std::ranges::find_if(fMounts, isIt);
  return found == fMounts.end() ? nullptr : &*found;
}

bool MountTable::holdsMountPoints(std::string_view folder) const {
  return std::ranges::any_of(fMounts, [&](const Mount& mount) {
    return !folder.empty() && mount.isVolume && IsMountedIn(mount, folder);
  });
}

uint64_t MountTable::deviceOf(int16_t volume) const {
  const auto index = static_cast<size_t>(volume);
  return index < fDevices.size() ? fDevices[index] : 0;
}

std::vector<MountTable::Change> MountTable::changesSince(const MountTable& earlier) const {
  const auto sameIn = [](const MountTable& table, const Mount& mount) {
    const Mount* const same = table.find(mount.id);
    return same && same->isVolume && same->volume == mount.volume ? same : nullptr;
  };
  std::vector<Change> changes;
  for (const Mount& mount : earlier.fMounts) {
    if (mount.isVolume && !sameIn(*this, mount)) changes.push_back({&mount, nullptr});
  }
  for (const Mount& mount : fMounts) {
    const Mount* const before = sameIn(earlier, mount);
    if (mount.isVolume && (!before || before->path != mount.path))
      changes.push_back({before, &mount});
  }
  return changes;
}
