// Notices of volumes that come, move and go.
//
// Each observer has a serial queue of its own, so a handler may take its time. Every volume that
// the process has seen, on any thread, is reported once when it comes and once when it goes, in
// that order. One that is gone again before anybody looked is not reported at all.
#pragma once

#include <functional>
#include <memory>

#include "platform/items/URL.h"

struct Mount;

enum VolumeEvent : unsigned long {
  kVolumeMounted = 1,
  // Linux warns of no unmount: these two come only for those that this process begins.
  kVolumeWillUnmount = 2,  // the unmount waits for the handler
  kVolumeUnmountCancelled = 4,
  kVolumeUnmounted = 8,
  kVolumeMoved = 16,
  kVolumesListed = 32,  // all that were mounted at the start have been reported; has no volume
  kAllVolumeEvents = 0x3F,
};

class QkVolumeObserver final : public ZvObject {
 public:
  // The URL tells the volume's number and device also when the volume is gone.
  using Handler = std::function<void(VolumeEvent event, QkURLRef url, QkStringRef name)>;

  // No call of the handler begins after this, or after the last release. One may be running.
  void invalidate();

  // Reports an unmount to all observers and waits until each has handled it.
  static void announce(VolumeEvent event, const Mount& volume);

 private:
  friend TRef<QkVolumeObserver*> _QkVolumeObserverCreate(unsigned long, Handler);
  class Reporter;

  QkVolumeObserver(unsigned long events, Handler handler);
  ~QkVolumeObserver() override { invalidate(); }

  const std::shared_ptr<Reporter> fReporter;
  const uint64_t fFollower;
};

TRef<QkVolumeObserver*> _QkVolumeObserverCreate(unsigned long events,
                                                QkVolumeObserver::Handler handler);
