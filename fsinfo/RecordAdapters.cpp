/*
 * Volumes hold their root records wrapped in an ItemRecord: VolumeRootMaker wraps what it makes,
 * and RootRecordOf unwraps it again.
 */
#include "fsinfo/RecordAdapters.h"

#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/VolumeInfo.h"

TRef<QkURLRef> ItemRecord::QkURL() const {
  // A virtual record can have a URL too, as that of all cloud libraries does, but it is withheld
  // here.
  return fRecord->IsVirtual() ? nullptr : fRecord->QkURL();
}

TFSInfo::Ptr RootRecordOf(const TFSInfo::Volume& volume) {
  const auto root = volume ? std::dynamic_pointer_cast<ItemRecord>(volume->RootInfo()) : nullptr;
  return root ? root->Record() : nullptr;
}

// `root` is set before the initialization, so it is not null even when the status is an error.
int32_t VolumeRootMaker::MakeRoot(QkURLRef folder, IItemRecord::Ptr& root) {
  const auto record = std::make_shared<TFSInfo>();
  root = std::make_shared<ItemRecord>(record);
  return record->initialize(folder, XjProperties::Skip);
}

IItemRecord::Ptr VolumeRootMaker::MakeRoot(FSInfoVirtualType type) {
  using enum FSInfoVirtualType;
  switch (type) {
    case NetworkNearby:
    case NetworkSidebar:
    case NetworkRemoteDisk:
    case PeerSharing:
      // LATER(network browsers): make the record of the browser's root.
      return nullptr;
    case AllDataSeparatedCloudLibraries:
      return std::make_shared<ItemRecord>(
          std::make_shared<TFSInfo>(DataSeparatedOstrelAccount().get(), type));
    default:
      return std::make_shared<ItemRecord>(std::make_shared<TFSInfo>(type));
  }
}
