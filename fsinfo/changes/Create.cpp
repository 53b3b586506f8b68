// New files and folders in a record's folder.
#include <functional>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsaccess/items/NameSource.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/changes/RecordRoute.h"
#include "platform/files/FolderChanges.h"
#include "platform/volumes/VolumeValues.h"

namespace {

constexpr mode_t kNewFolderPermissions = 0777;  // before the umask
constexpr mode_t kNewFilePermissions = 0644;
constexpr uint16_t kWayfenFlagsOfNewFile = 0x0010;

struct NewItem {
  Files::Place Place() const { return {folder.descriptor(), name}; }

  OpenFile folder;
  std::string name;
  TString path;
};

// The disk decides who gets a name; the loser tries the next one.
int32_t MakeItem(const TFSInfo& folder, TString name, INameSource* names,
                 const std::function<int32_t(const Files::Place&)>& make, NewItem& item) {
  TQkURLInfo bound;
  if (const int32_t status = BindToItemOf(folder, bound)) return status;
  if (const int32_t status = bound.ReachAsFolder(item.folder)) return status;

  if (names) names->SetSeed(name, name);
  while (true) {
    const TString storedName = SlashesToColons(name);
    item.name = storedName.Str();
    item.path = ChildPath(bound.Path(), storedName);
    if (item.path.IsEmpty() || !FitsPathLimit(item.path)) return kStatusNoPath;
    const int32_t status = make(item.Place());
    if (status != kStatusExists || !names) return status;
    if (const int32_t failure = names->NextUniqueName(name)) return failure;
  }
}

int32_t MakeRecord(const NewItem& item, TFSInfo::Ptr& out) {
  const auto record = std::make_shared<TFSInfo>();
  const int32_t status = record->Initialize(item.path.Str().c_str());
  if (status == kStatusOK) out = record;
  return status;
}

QkFileSecurityRef SecurityOfNewFiles() {
  static const QkFileSecurityRef security = [] {
    TRef<QkFileSecurityRef> made = QkFileSecurity::make();
    made->mode = kNewFilePermissions;
    return made.detach();
  }();
  return security;
}

int32_t Describe(const TFSInfo& record, const TFSInfo::NewFile& file) {
  const int32_t status = UpdateWayfenInfo(record, [&](WayfenInfo& info) {
    info = WayfenInfoWith(file.type, file.creator);
    SetWayfenFlags(
        info, file.isVisible ? kWayfenFlagsOfNewFile : kWayfenFlagsOfNewFile | kWayfenIsInvisible);
  });
  return status == kStatusOK && file.withResourceFork ? record.CreateResourceFile() : status;
}

}  // namespace

int32_t TFSInfo::CreateDirectory(const TString& name, INameSource* names, Ptr& out) const {
  if (Path().IsEmpty()) return kStatusNoPath;
  const auto make = [](const Files::Place& place) {
    return TranslatePOSIXError(Files::MakeFolder(place, kNewFolderPermissions), place.path());
  };
  NewItem item;
  if (const int32_t status = MakeItem(*this, name, names, make, item)) return status;
  return MakeRecord(item, out);
}

int32_t TFSInfo::CreateFile(const TString& name, INameSource* names, const NewFile& file,
                            Ptr& out) const {
  const auto make = [&](const Files::Place& place) {
    const bool applySecurity = TQkURLInfo::VolumeIsAll(ItemURL().get(), kVolumeSupportsAccessLists);
    return TFileDescriptor().Open(place, OpenFlags::Create, Symlinks::RefuseLast,
                                  SecurityOfNewFiles(), /*noCache=*/false, /*exclusiveLock=*/false,
                                  applySecurity);
  };
  NewItem item;
  if (const int32_t status = MakeItem(*this, name, names, make, item)) return status;

  Ptr blank;
  if (const int32_t status = MakeRecord(item, blank)) return status;
  if (const int32_t status = Describe(*blank, file)) {
    blank->Delete(/*deleteLocked=*/false, /*deleteBusy=*/true);
    return status;
  }
  // The first record is a snapshot from before the file had its type, flags and fork.
  return MakeRecord(item, out);
}
