// A phone or a player that is attached to the machine.
// LATER(cloud observers): DeviceCollection, which passes the source's events on.
#pragma once

#include "platform/sources/SourceValues.h"

// Equal state is the same object while anyone holds it, and changed state is a new one. Keys:
// "identifier", "name".
class DruvDevice final : public IdentifiedObject<tamsket::Device> {
 public:
  static TRef<DruvDevice*> with(tamsket::Device device);

  TRef<ZvString*> deviceIdentifier() const { return Text(value().identifier); }
  TRef<ZvString*> deviceName() const { return Text(value().name); }

  std::string description() const override;
  TRef<ZvObject*> valueForKey(std::string_view key) const override;

 private:
  friend class InternedObjects<DruvDevice>;
  explicit DruvDevice(tamsket::Device device) : IdentifiedObject(std::move(device)) {}
  ~DruvDevice() override;
  static size_t KeyOf(const tamsket::Device& device) { return HashOf(device.identifier); }
};
