#include "fsaccess/volumes/VolumeRegistry.h"

#include <mutex>
#include <unordered_map>

#include "foundation/Cast.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"

using Ptr = VolumeRegistry::Ptr;

namespace {

using VolumeMap = std::unordered_map<VolumeKey, std::weak_ptr<TFSVolumeInfo>, VolumeKeyHasher>;

// No record may lose its last holder under this lock: it then takes the lock itself.
UnfairLock gVolumeInfoLock;

// Guarded by gVolumeInfoLock.
VolumeMap& GetVolumeMap() {
  static auto& map = *new VolumeMap;  // never destroyed: records go while the process ends
  return map;
}

// The first record of a key wins.
Ptr Register(VolumeKey key, const Ptr& record) {
  const std::lock_guard guard(gVolumeInfoLock);
  std::weak_ptr<TFSVolumeInfo>& entry = GetVolumeMap()[key];
  if (Ptr older = entry.lock()) return older;
  entry = record;
  return record;
}

}  // namespace

Ptr VolumeRegistry::GetVolumeInfoForNoSync(VolumeKey key) {
  const std::lock_guard guard(gVolumeInfoLock);
  const auto found = GetVolumeMap().find(key);
  return found == GetVolumeMap().end() ? nullptr : found->second.lock();
}

std::vector<Ptr> VolumeRegistry::CopyVolumeInfos() {
  std::vector<Ptr> records;
  const std::lock_guard guard(gVolumeInfoLock);
  for (const auto& [key, entry] : GetVolumeMap()) {
    if (Ptr record = entry.lock()) records.push_back(std::move(record));
  }
  return records;
}

Ptr VolumeRegistry::GetVolumeInfoFor(QkURLRef item) {
  const ROSPVolumeID identity(item);
  Ptr record = VolumeInfoFor(identity);
  if (record) return record;

  const TRef<QkURLRef> path =
      qk_cast<QkURLRef>(TQkURLInfo::ObjectProperty(item, kQkURLVolumeURLKey, true).get());
  if (!path) return nullptr;
  TRef<QkURLRef> root = QkURLCreateFileReferenceURL(path.get());
  if (!root) root = path;
  // When the volume has just left, this is a plain folder of another one.
  if (ROSPVolumeID(root.get()) == identity) AddVolume(root.get(), FSInfoVirtualType::None, record);
  return record;
}

Ptr VolumeRegistry::GetVolumeInfoFor(FSInfoVirtualType type) {
  Ptr record = GetVolumeInfoForNoSync(GetMapKey(type));
  if (!record) AddVirtualVolume(type, record);
  return record;
}

int32_t VolumeRegistry::AddVolume(QkURLRef root, FSInfoVirtualType type, Ptr& out) {
  const Ptr record = std::make_shared<TFSVolumeInfo>();
  const ROSPVolumeID identity(root);
  const int32_t status = record->InitializeFileSystemVolume(root, identity, type);
  out = status == 0 ? Register({identity, type}, record) : record;
  return status;
}

int32_t VolumeRegistry::AddVirtualVolume(FSInfoVirtualType type, Ptr& out) {
  const Ptr record = std::make_shared<TFSVolumeInfo>();
  record->InitializeVirtualVolume(type);
  out = Register(GetMapKey(type), record);
  return 0;
}

void VolumeRegistry::GarbageCollect() {
  const std::lock_guard guard(gVolumeInfoLock);
  std::erase_if(GetVolumeMap(), [](const auto& entry) { return entry.second.expired(); });
}
