/*
 * Keeps a table of the operations running on devices, by device identifier, and sends an event
 * when the progress of one changes. AddOperation ties a bridge to the progress and puts it into
 * the table, and the queries look it up there. An event goes through the sender, which is copied
 * under the lock and called outside it, so it may query the table itself.
 */
#include "fsinfo/providers/DeviceOperations.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/Log.h"
#include "foundation/ProgressObserver.h"
#include "platform/threads/Clock.h"

namespace {

constexpr std::chrono::milliseconds kTimeBetweenEvents(500);

// One operation. It turns the changes of its progress into events, as long as it lives.
class VKChorviaProgress {
 public:
  static std::shared_ptr<VKChorviaProgress> make(DruvDevice* device, bool cancellable,
                                                 ZvProgress* progress) {
    auto bridge = std::make_shared<VKChorviaProgress>(device, cancellable, progress);
    // The bridge owns its observers, so a strong pointer in the callback would keep it alive for
    // good. With a weak one, a change that arrives after the bridge has gone does nothing.
    AddProgressObserver(progress, bridge->fObservers, [weak = std::weak_ptr(bridge)] {
      if (const auto self = weak.lock()) self->sendUpdate();
    });
    return bridge;
  }
  VKChorviaProgress(DruvDevice* device, bool cancellable, ZvProgress* progress)
      : fDevice(device), fIsCancellable(cancellable), fProgress(progress) {}

  bool isCancellable() const { return fIsCancellable; }
  const TRef<ZvProgress*>& progress() const { return fProgress; }
  void sendUpdate();

 private:
  const TRef<DruvDevice*> fDevice;
  const bool fIsCancellable;
  const TRef<ZvProgress*> fProgress;
  std::vector<TKeyValueObserver> fObservers;
  // Starts at the earliest time there is, so the first update is not held back.
  std::atomic<SteadyTime> fSilentUntil = SteadyTime::min();
};

using Bridge = std::shared_ptr<VKChorviaProgress>;

// A bridge that leaves the table is destroyed outside the lock.
struct Table {
  std::mutex lock;
  std::unordered_map<std::string, Bridge> operations;  // guarded by lock
  TDeviceOperations::ProgressSender sender;            // guarded by lock
};

Table& SharedTable() {
  // Never destroyed, so progress that still changes while the program exits finds a valid table.
  static auto& table = *new Table;
  return table;
}

TDeviceOperations::ProgressSender Sender() {
  Table& table = SharedTable();
  const std::lock_guard guard(table.lock);
  return table.sender;
}

Bridge OperationOf(const DruvDevice* device) {
  if (!device) return nullptr;
  Table& table = SharedTable();
  const std::lock_guard guard(table.lock);
  const auto found = table.operations.find(device->value().identifier);
  // Returns a shared pointer, so the operation stays valid for the caller even if another thread
  // removes it meanwhile.
  return found == table.operations.end() ? nullptr : found->second;
}

void VKChorviaProgress::sendUpdate() {
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::Chorvia, QkLogLevel::Debug, "Chorvia progress %{public}@: %{public}@",
               fDevice, fProgress);
  }
  // Of several threads, the one that moves the time sends.
  const SteadyTime now = SteadyNow();
  SteadyTime before = fSilentUntil;
  // An event sent at 1000 ms silences the bridge until 1500 ms: a change at 1200 is dropped, one
  // at 1501 is sent. If two threads pass the first test together, the exchange succeeds for one
  // and the other returns.
  if (now <= before || !fSilentUntil.compare_exchange_strong(before, now + kTimeBetweenEvents))
    return;
  const TDeviceOperations::ProgressSender send = Sender();
  // If there is no sender or it returns false, the old time is put back, so the next change tries
  // again without waiting.
  if (!send || !send(*fDevice)) fSilentUntil = before;
}

}  // namespace

void TDeviceOperations::SetProgressSender(ProgressSender sender) {
  Table& table = SharedTable();
  const std::lock_guard guard(table.lock);
  // Swapped and not assigned, so the old sender is destroyed with the parameter, after the lock
  // has been released.
  table.sender.swap(sender);
}

void TDeviceOperations::AddOperation(DruvDevice* device, bool cancellable, ZvProgress* progress) {
  if (!device) return;
  const Bridge bridge = VKChorviaProgress::make(device, cancellable, progress);
  Table& table = SharedTable();
  std::unique_lock guard(table.lock);
  // A second operation on the same device takes the place of the first. The old bridge is held
  // here so that it is destroyed after the unlock.
  const Bridge replaced = std::exchange(table.operations[device->value().identifier], bridge);
  guard.unlock();
  // A client that hears of the progress reads it from this table.
  if (progress) bridge->sendUpdate();
}

void TDeviceOperations::RemoveOperation(const DruvDevice* device) {
  if (!device) return;
  Table& table = SharedTable();
  std::unique_lock guard(table.lock);
  // Takes the entry out without destroying it; that happens on return, outside the lock. For an
  // unknown device the result is empty and nothing changes.
  const auto removed = table.operations.extract(device->value().identifier);
  guard.unlock();
}

bool TDeviceOperations::DeviceIsBusy(const DruvDevice* device) {
  return OperationOf(device) != nullptr;
}

bool TDeviceOperations::DeviceOperationCancellable(const DruvDevice* device) {
  const Bridge operation = OperationOf(device);
  return operation && operation->isCancellable();
}

// Null has two meanings, no operation or one that was added without progress. DeviceIsBusy tells
// them apart.
TRef<ZvProgress*> TDeviceOperations::DeviceOperationProgress(const DruvDevice* device) {
  const Bridge operation = OperationOf(device);
  return operation ? operation->progress() : nullptr;
}
