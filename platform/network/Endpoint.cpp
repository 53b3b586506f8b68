/*
 * Makes endpoints and compares them by service and device alone, so a changed name or priority
 * leaves them equal.
 */
#include "platform/network/Endpoint.h"

#include <utility>

TRef<OS_nw_endpoint*> OS_nw_endpoint::make(Announcement announcement) {
  return TAutoRef<OS_nw_endpoint*>(new OS_nw_endpoint(std::move(announcement)));
}

bool OS_nw_endpoint::isEqual(QkTypeRef other) const {
  const auto* const endpoint = dynamic_cast<const OS_nw_endpoint*>(other);
  return endpoint && endpoint->fAnnouncement.serviceIdentifier == fAnnouncement.serviceIdentifier &&
         QkEqual(endpoint->fAnnouncement.deviceID.get(), fAnnouncement.deviceID.get());
}

// Services of one device share a hash, and isEqual tells them apart.
size_t OS_nw_endpoint::hash() const {
  return ObjectHash()(fAnnouncement.deviceID);
}
