// Records what a volume observer says of the volumes in one folder.
#pragma once

#include <condition_variable>
#include <mutex>
#include <ostream>
#include <string>
#include <vector>

#include "platform/items/ResourceValues.h"
#include "platform/volumes/VolumeObserver.h"

// Turns the callbacks of a volume observer into a list that a test can wait on and compare. The
// callback appends a notice under a lock and signals; Next waits for that signal and takes the
// oldest notices away. The constructor uses Next itself to set apart what is reported up to
// kVolumesListed, so later calls give only what came afterwards.
struct VolumeNotice {
  VolumeEvent event;
  int16_t volume;
  friend bool operator==(const VolumeNotice&, const VolumeNotice&) = default;
  friend void PrintTo(const VolumeNotice& notice, std::ostream* out) {
    *out << "event " << notice.event << " of volume " << notice.volume;
  }
};

// Gives 0 when the URL has no such property.
inline int16_t VolumeNumberOf(QkURLRef url) {
  TRef<ZvObject*> number;
  QkURLCopyResourcePropertyForKey(url, _kQkURLVolumeRefNumKey, number);
  return static_cast<int16_t>(number ? static_cast<QkNumberRef>(number.get())->int64Value() : 0);
}
inline int16_t VolumeNumberOf(const std::string& path) {
  return VolumeNumberOf(ZvURL::fileURL(ZvString::withFileName(path).get(), true).get());
}

class VolumeNotices {
 public:
  // Returns when the volumes that are there already have been reported.
  explicit VolumeNotices(const std::string& folder) {
    // The callback holds its own copies of the folder and of the shared record, so it does not
    // depend on this object's members.
    fObserver = _QkVolumeObserverCreate(
        kAllVolumeEvents, [folder, record = fRecord](VolumeEvent event, QkURLRef url, QkStringRef) {
          // An event without a URL passes whatever the folder is.
          if (url && !url->path()->utf8().starts_with(folder)) return;
          const std::lock_guard guard(record->lock);
          record->notices.push_back({event, VolumeNumberOf(url)});
          record->changed.notify_all();
        });
    do {
      // If nothing comes within Next's time limit, at(0) throws, so a missing kVolumesListed
      // cannot hang the test.
      fAtStart.push_back(Next(1).at(0));
    } while (fAtStart.back().event != kVolumesListed);
    fAtStart.pop_back();
  }

  const std::vector<VolumeNotice>& AtStart() const { return fAtStart; }

  // Waits for so many more; gives fewer when they do not come.
  std::vector<VolumeNotice> Next(size_t count) {
    std::unique_lock guard(fRecord->lock);
    std::vector<VolumeNotice>& all = fRecord->notices;
    fRecord->changed.wait_for(guard, std::chrono::seconds(60), [&] { return all.size() >= count; });
    // With three notices waiting, Next(2) takes the two oldest and leaves the third for the next
    // call. If only one has come when the time is up, it gives that one.
    const auto end = all.begin() + static_cast<ptrdiff_t>(std::min(count, all.size()));
    std::vector<VolumeNotice> notices(all.begin(), end);
    all.erase(all.begin(), end);
    return notices;
  }

 private:
  struct Record {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<VolumeNotice> notices;  // guarded by lock
  };
  const std::shared_ptr<Record> fRecord = std::make_shared<Record>();
  std::vector<VolumeNotice> fAtStart;
  TRef<QkVolumeObserver*> fObserver;
};
