// A device nearby that accepts files from its peers. An endpoint never changes: a device that has
// changed is announced as a new one. Any thread may use it.
#pragma once

#include <cstdint>

#include "platform/objects/String.h"
#include "platform/objects/Values.h"

class OS_nw_endpoint final : public ZvObject {
 public:
  // Texts that the device does not announce are null.
  struct Announcement {
    QkUUID::Bytes serviceIdentifier = {};
    TRef<QkStringRef> applicationServiceName = nullptr;  // a type identifier
    TRef<QkStringRef> deviceID = nullptr;
    TRef<QkStringRef> deviceName = nullptr;
    TRef<QkStringRef> deviceModel = nullptr;  // only the user's own devices tell it
    TRef<QkStringRef> contactID = nullptr;
    uint32_t priority = 0;
  };

  static TRef<OS_nw_endpoint*> make(Announcement announcement);

  const Announcement& announcement() const { return fAnnouncement; }

  // Endpoints of one service on one device are equal.
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;

 private:
  explicit OS_nw_endpoint(Announcement announcement) : fAnnouncement(std::move(announcement)) {}

  const Announcement fAnnouncement;
};
using nw_endpoint_t = OS_nw_endpoint*;
