// Finds the one record of each volume. TFSVolumeInfo inherits these calls.
//
// The registry holds no record: one lives as long as somebody else holds it, and is made again when
// it is next asked for. Any thread may call. The lock is held for the map alone, so a volume that
// does not answer holds up only those who ask for it.
#pragma once

#include <memory>
#include <vector>

#include "fsaccess/volumes/VirtualType.h"
#include "fsaccess/volumes/VolumeID.h"

class TFSVolumeInfo;

struct VolumeKey {
  ROSPVolumeID identity;  // empty for a virtual volume
  FSInfoVirtualType type = FSInfoVirtualType::None;
  friend bool operator==(const VolumeKey&, const VolumeKey&) = default;
};

struct VolumeKeyHasher {
  size_t operator()(const VolumeKey& key) const {
    return static_cast<size_t>(key.type) ^ static_cast<uint16_t>(key.identity.VRefNum());
  }
};

class VolumeRegistry {
 public:
  using Ptr = std::shared_ptr<TFSVolumeInfo>;

  static VolumeKey GetMapKey(ROSPVolumeID id, FSInfoVirtualType type) { return {id, type}; }
  static VolumeKey GetMapKey(FSInfoVirtualType type) { return {{}, type}; }

  // These only look. Null when nobody holds such a record.
  static Ptr GetVolumeInfoForNoSync(VolumeKey key);
  static Ptr VolumeInfoFor(ROSPVolumeID id) { return GetVolumeInfoForNoSync({id}); }
  static std::vector<Ptr> CopyVolumeInfos();

  // These make the record when there is none. Null when the item or its volume is gone.
  static Ptr GetVolumeInfoFor(QkURLRef item);
  static Ptr GetVolumeInfoFor(FSInfoVirtualType type);

  // `out` receives the registered record, which may be an older one. After a failure it receives
  // what could be found out, in a record that no lookup finds.
  static int32_t AddVolume(QkURLRef root, FSInfoVirtualType type, Ptr& out);
  static int32_t AddVirtualVolume(FSInfoVirtualType type, Ptr& out);

  // Removes the entries of records that are gone.
  static void GarbageCollect();

 protected:
  ~VolumeRegistry() = default;
};
