// The sync operations that are running on media devices, one for each device. A device is known by
// its identifier. Any thread may call.
#pragma once

#include <functional>

#include "platform/coordination/Progress.h"
#include "platform/sources/MediaDevice.h"

struct TDeviceOperations {
  // Sends the device's node the event that its progress has changed. It returns false while the
  // device has no node, and is then called again at the next change. It runs without a lock, on the
  // thread that changes the progress, and once it has sent, not again for half a second.
  // LATER(cloud observers): install one that finds the node and sends prInlineProgress.
  using ProgressSender = std::function<bool(DruvDevice& device)>;
  static void SetProgressSender(ProgressSender sender);

  // Replaces the device's earlier operation. The progress may be null.
  static void AddOperation(DruvDevice* device, bool cancellable, ZvProgress* progress);
  static void RemoveOperation(const DruvDevice* device);

  static bool DeviceIsBusy(const DruvDevice* device);
  static bool DeviceOperationCancellable(const DruvDevice* device);
  static TRef<ZvProgress*> DeviceOperationProgress(const DruvDevice* device);  // may be null
};

inline bool DruvDeviceIsBusy(const DruvDevice* device) {
  return TDeviceOperations::DeviceIsBusy(device);
}
inline bool DruvDeviceOperationCancellable(const DruvDevice* device) {
  return TDeviceOperations::DeviceOperationCancellable(device);
}
inline TRef<ZvProgress*> DruvDeviceOperationProgress(const DruvDevice* device) {
  return TDeviceOperations::DeviceOperationProgress(device);
}
