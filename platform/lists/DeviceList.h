// The devices: the computer, the local volumes that desktops show, and what programs insert.
//
// Of the computer and the volumes the file holds only their order and what the user chose for them.
// It keeps that while a volume is away.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/lists/ListFile.h"

// The computer, then "/", then the other volumes by their mount points.
std::vector<ListEntry> PresentDevices();

class DeviceList final : public ListSource {
 public:
  using Devices = std::function<std::vector<ListEntry>()>;

  explicit DeviceList(std::string path, Devices devices = PresentDevices)
      : fFile(std::move(path)), fDevices(std::move(devices)) {}

  ErrorNumber read(ListContents& contents) override;
  ErrorNumber change(const Edit& edit) override;
  Watch watch(DispatchQueue* queue, Block changed) override;

 private:
  ListFile fFile;
  const Devices fDevices;
};
