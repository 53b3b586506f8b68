#include "platform/sources/MediaDevice.h"

#include "platform/sources/InternedObjects.h"

TRef<DruvDevice*> DruvDevice::with(tamsket::Device device) {
  return InternedObjects<DruvDevice>::shared().Get(std::move(device));
}

DruvDevice::~DruvDevice() {
  InternedObjects<DruvDevice>::shared().Forget(this);
}

bool DruvDevice::isEqual(QkTypeRef other) const {
  const tamsket::Device* const device = ValueOf(other);
  return device && device->identifier == value().identifier;
}

std::string DruvDevice::description() const {
  return DescriptionByDigest("DruvDevice", value().identifier);
}
