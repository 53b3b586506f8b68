#include "copyengine/CopyStores.h"

#include <unistd.h>

#include <cstdlib>

#include "Storage/StoreFile.h"
#include "foundation/Activity.h"
#include "foundation/StoreNames.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/globals/VolumeRecords.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "platform/files/RealPath.h"
#include "platform/metadata/MetadataItem.h"

using Item = TQkURLInfo::Ptr;
using CopyStores::Store;

namespace {

enum class IfMissing : uint8_t { Fail, Make };

Store StoreAround(const Item& item, IfMissing ifMissing) {
  Item parent;
  if (item->GetParent(parent) != kStatusOK || !parent) return nullptr;
  PrepareVolumeRecords();  // the library may be closed
  const TFSVolumeInfo::Ptr volume = TFSVolumeInfo::GetVolumeInfoFor(parent->URL());
  const auto folder = std::make_shared<TFSInfo>();
  if (!volume || folder->initialize(parent->URL(), XjProperties::Skip) != kStatusOK) return nullptr;
  // A volume keeps every store that was made. Most folders have no records and need none.
  const bool create =
      ifMissing == IfMissing::Make || !TStoreFile(parent->Path()).FolderLacks(kStoreFileName);
  return TNode::GetExtendedPropertyStore(folder, create);
}

// The library's close writes the stores as well, but not every program comes to that.
void WriteStoresWhenProcessEnds() {
  static const pid_t process = getpid();
  [[maybe_unused]] static const int isRegistered = std::atexit([] {
    // A fork may have copied a lock as taken.
    if (getpid() == process)
      ExceptionSafeBlock([] { TFSVolumeInfo::FlushVolumes(/*force=*/true); });
  });
}

// On the volume's queue, since a store is only written once it is safe on the disk.
void AddDirtyStore(const Store& store) {
  if (!store->HasChangesToWrite()) return;
  WriteStoresWhenProcessEnds();
  // Without a volume the last holder writes it.
  if (const auto volume = TFSVolumeInfo::GetVolumeInfoFor(store->ParentRef()->URL())) {
    DispatchActivity(volume->GetSynchingRuvoQueue(),
                     [volume] { ExceptionSafeBlock([&] { volume->Flush(/*force=*/false); }); });
  }
}

void SetMetadataComment(const Item& item, const TString& comment) {
  PwItemSetAttribute(PwItemCreateWithURL(item->URL()).get(), kPwItemWayfenComment,
                     comment.IsEmpty() ? nullptr : comment.Held());
}

}  // namespace

Store CopyStores::GetTargetPropertyStore(const Item& item) {
  return StoreAround(item, IfMissing::Make);
}

auto CopyStores::GetSourceProperties(const Item& item) -> SourceProperties {
  SourceProperties source{StoreAround(item, IfMissing::Fail), item->Name(), {}};
  if (source.store) {
    source.store->CatchUpWithFile();  // or what another process has noted would be lost
    source.records = source.store->CopyPropertiesForName(source.name, /*skipIconPositions=*/true);
  }
  return source;
}

void CopyStores::CopyExtendedProperties(const Item& source, const Item& target) {
  std::vector<TPropertyInfo> records = GetSourceProperties(source).records;
  const Store store = records.empty() ? nullptr : GetTargetPropertyStore(target);
  if (!store) return;
  bool hadComment = false;
  TString comment;
  const int32_t status = store->CopyProperties(records, target->Name(), hadComment, comment);
  if (status == kStatusOK && hadComment) SetMetadataComment(target, comment);
  store->FlushChanges();
}

void CopyStores::MoveProperties(SourceProperties source, const Item& target, WriteTarget when) {
  if (!source.store && source.records.empty()) return;
  const TString name = target->Name();
  const Store store = GetTargetPropertyStore(target);
  const bool isSamePlace = store == source.store && name == source.name;
  if (!store || name.IsEmpty() || isSamePlace) return;

  bool hadComment = false;
  TString comment;
  store->CopyProperties(source.records, name, hadComment, comment);
  if (when == WriteTarget::Now) {
    store->FlushChanges();
  } else {
    AddDirtyStore(store);
  }
  if (source.store && source.store->RemovePropertiesForName(source.name))
    AddDirtyStore(source.store);
}

TString CopyStores::CopyRelativePath(const TQkURLInfo& folder) {
  // A symlink may lead to the folder, and the volume's path has none.
  std::string path;
  const TRef<QkURLRef> volume = folder.CopyVolumeURL();
  if (!volume || Files::RealPath(folder.Path().Str(), path) != kNoError) return {};
  const std::string root(volume->path()->utf8());
  if (!path.starts_with(root)) return {};
  return ZvString::withFileName(path.substr(root.size()) + "/");
}
