/*
 * Turns the differences between successive mount tables into calls of a handler. The mount table
 * hands each new table to a Reporter on that reporter's own queue, and the reporter compares it
 * with the last one it was given. Unmounts that this process begins come in through announce
 * instead, which visits the shared set of reporters and waits on the queue of each. An observer
 * enters that set when it is constructed and leaves it when it is invalidated.
 */
#include "platform/volumes/VolumeObserver.h"

#include <map>
#include <mutex>
#include <set>

#include "platform/threads/Dispatch.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeLabels.h"
#include "platform/volumes/VolumeValues.h"

// The part of an observer that blocks on its queue may outlive it with.
class QkVolumeObserver::Reporter {
 public:
  using Ptr = std::shared_ptr<Reporter>;

  // Of the observers that are valid.
  struct All {
    std::mutex lock;
    std::set<Ptr> reporters;  // guarded by lock
  };
  static All& all() {
    static auto& all = *new All;  // never destroyed: an unmount may run while the process ends
    return all;
  }

  Reporter(unsigned long events, Handler handler) : fEvents(events), fHandler(std::move(handler)) {}

  DispatchQueue* queue() const { return fQueue.get(); }
  void silence() { fEvents = 0; }

  // -- On the queue

  void reportChanges(const MountTable::Ptr& table) {
    const MountTable::Ptr earlier = std::exchange(fTable, table);
    for (const auto& [before, after] : table->changesSince(*earlier)) {
      if (after) {
        // The name is looked up before the report, because report says nothing of a volume that
        // has no entry here.
        fNames[after->volume] = ZvString::withFileName(VolumeNameOf(*after));
        report(before ? kVolumeMoved : kVolumeMounted, *after);
      } else {
        report(kVolumeUnmounted, *before);
        // Must follow the report, which still needs the name.
        fNames.erase(before->volume);
      }
    }
    // fTable starts out empty, so the first comparison shows all that is mounted as new.
    const bool isFirst = earlier->mounts().empty();
    if (isFirst && fEvents & kVolumesListed) fHandler(kVolumesListed, nullptr, nullptr);
  }

  void report(VolumeEvent event, const Mount& volume) {
    const auto name = fNames.find(volume.volume);
    // An announced unmount is dropped too if the volume's arrival has not been handled yet. So no
    // handler hears of a volume leaving that it could not know.
    if (fEvents & event && name != fNames.end())
      fHandler(event, VolumeNoticeURLOf(volume).get(), name->second.get());
  }

 private:
  std::atomic<unsigned long> fEvents;
  const Handler fHandler;
  const TRef<DispatchQueue*> fQueue = DispatchQueue::make("Volume observer");
  MountTable::Ptr fTable = std::make_shared<MountTable>();  // the last one reported
  std::map<int16_t, TRef<ZvString*>> fNames;                // a volume that is gone cannot be asked
};

QkVolumeObserver::QkVolumeObserver(unsigned long events, Handler handler)
    : fReporter(std::make_shared<Reporter>(events, std::move(handler))),
      fFollower(MountTable::follow(fReporter->queue(),
                                   std::bind_front(&Reporter::reportChanges, fReporter))) {
  const std::lock_guard guard(Reporter::all().lock);
  Reporter::all().reporters.insert(fReporter);
}

void QkVolumeObserver::invalidate() {
  // Comes first, so that reports already waiting on the queue find no event wanted.
  fReporter->silence();
  MountTable::stopFollowing(fFollower);
  const std::lock_guard guard(Reporter::all().lock);
  Reporter::all().reporters.erase(fReporter);
}

void QkVolumeObserver::announce(VolumeEvent event, const Mount& volume) {
  std::unique_lock guard(Reporter::all().lock);
  // The copy lets handlers run without the lock, so one of them may create or invalidate an
  // observer. It also keeps the reporters alive meanwhile.
  const std::set<Reporter::Ptr> reporters = Reporter::all().reporters;
  guard.unlock();
  for (const Reporter::Ptr& reporter : reporters)
    reporter->queue()->sync([&] { reporter->report(event, volume); });
}

TRef<QkVolumeObserver*> _QkVolumeObserverCreate(unsigned long events,
                                                QkVolumeObserver::Handler handler) {
  return TAutoRef<QkVolumeObserver*>(new QkVolumeObserver(events, std::move(handler)));
}
