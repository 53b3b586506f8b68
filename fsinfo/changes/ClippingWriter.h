// Writes the two forks of a clipping or location file, which hold the same contents in two forms.
// A writer serves one write, on one thread. Its functions return a status.
#pragma once

#include <cstdint>
#include <map>

#include "platform/items/ItemRoute.h"
#include "platform/objects/Values.h"

class TFSInfo;

class ClippingWriter {
 public:
  using Resources = std::map<uint32_t, TRef<QkDataRef>>;  // by type

  // The file must exist, and be no symlink.
  int32_t Open(const TFSInfo& record);

  // When either fork cannot be written, both keep what they held; for the data fork the status is
  // then `failure`. The resources serve only older readers, so it is no failure when the file has
  // no resource fork or the volume no room for it: ext4 takes about 4,000 bytes.
  int32_t Write(QkDataRef propertyList, const Resources& resources, int32_t failure);

 private:
  ErrorNumber WriteResources(const Resources& resources) const;

  ReachedItem fItem;
  OpenFile fFile;
};
