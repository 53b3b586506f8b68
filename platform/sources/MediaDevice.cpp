/*
 * Gets devices from the shared table of interned objects, takes each out again when it is
 * destroyed, and answers key look-ups, with null for an unknown key.
 */
#include "platform/sources/MediaDevice.h"

#include "platform/objects/InternedObjects.h"

TRef<DruvDevice*> DruvDevice::with(tamsket::Device device) {
  return InternedObjects<DruvDevice>::shared().Get(std::move(device));
}

DruvDevice::~DruvDevice() {
  InternedObjects<DruvDevice>::shared().Forget(this);
}

std::string DruvDevice::description() const {
  return DescriptionByDigest("DruvDevice", value().identifier);
}

TRef<ZvObject*> DruvDevice::valueForKey(std::string_view key) const {
  if (key == "identifier") return deviceIdentifier();
  if (key == "name") return deviceName();
  return nullptr;
}
