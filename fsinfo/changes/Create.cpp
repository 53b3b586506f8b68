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
// The mode of a new file travels in the object that SecurityOfNewFiles makes, while that of a
// folder is passed to MakeFolder.
constexpr mode_t kNewFilePermissions = 0644;
constexpr uint16_t kWayfenFlagsOfNewFile = 0x0010;

// MakeItem fills in the folder, name and path, and its callback the status. The folder stays open,
// so that making, checking and discarding go through the same folder even when its path leads
// elsewhere by then.
struct NewItem {
  Files::Place Place() const { return {folder.descriptor(), name}; }

  OpenFile folder;
  std::string name;
  TString path;
  FileStatus status;  // once it is made
};

// Opens the folder that the record stands for, then runs `make` under the names to try. Each try
// overwrites the name and path, so after success they are those of the item that was made.
int32_t MakeItem(const TFSInfo& folder, TString name, INameSource* names,
                 const std::function<int32_t(NewItem&)>& make, NewItem& item) {
  TQkURLInfo bound;
  if (const int32_t status = BindToItemOf(folder, bound)) return status;
  if (const int32_t status = bound.ReachAsFolder(item.folder)) return status;

  return MakeUnderFreeName(name, names, [&](const TString& each) {
    // On disk a slash would separate folders, so "a/b" is stored as "a:b".
    const TString storedName = SlashesToColons(each);
    item.name = storedName.Str();
    item.path = ChildPath(bound.Path(), storedName);
    // The item is made relative to the open folder, but MakeRecord reads it by path, so a path
    // beyond the limit is refused before anything is made.
    if (item.path.IsEmpty() || !FitsPathLimit(item.path)) return kStatusNoPath;
    return make(item);
  });
}

// A record is read by path. If that leads to another item by now, nobody may change that item in
// the belief that it is the new one.
int32_t MakeRecord(const NewItem& item, TFSInfo::Ptr& out) {
  const auto record = std::make_shared<TFSInfo>();
  ReachedItem found;
  if (const int32_t status = record->Initialize(item.path.Str().c_str())) return status;
  if (const int32_t status = ReachItemOf(*record, found)) return status;
  if (!found.status.IsSameItem(item.status)) return kStatusNotFound;
  // Set only after the check, so a failure leaves the caller's pointer as it was.
  out = record;
  return kStatusOK;
}

// Made at the first call and then shared. Its reference is detached and never released, so callers
// must not release it either.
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
    // This replaces the whole info, so the flags have to be set after it.
    info = WayfenInfoWith(file.type, file.creator);
    SetWayfenFlags(
        info, file.isVisible ? kWayfenFlagsOfNewFile : kWayfenFlagsOfNewFile | kWayfenIsInvisible);
  });
  if (status != kStatusOK || !file.withResourceFork) return status;
  // A volume without xattrs, such as FAT, has no forks. Clippings and locations do without them.
  const int32_t forkStatus = record.CreateResourceFile();
  return forkStatus == kStatusNotSupported ? kStatusOK : forkStatus;
}

// Removes the file only while its name still leads to the item that was made, by the status taken
// then. CreateFile reports its own failure, so none is returned here.
void Discard(const NewItem& file) {
  FileStatus found;
  if (Files::Status(file.Place(), found) == kNoError && found.IsSameItem(file.status))
    Files::Remove(file.Place());
}

}  // namespace

int32_t TFSInfo::CreateDirectory(const TString& name, INameSource* names, Ptr& out) const {
  // Without a path the status is kStatusNoPath; CreateFile leaves this case to the binding in
  // MakeItem, which gives kStatusNoItem.
  if (Path().IsEmpty()) return kStatusNoPath;
  const auto make = [](NewItem& item) {
    ErrorNumber error = Files::MakeFolder(item.Place(), kNewFolderPermissions);
    if (!error) error = Files::Status(item.Place(), item.status);
    return TranslatePOSIXError(error, item.name.c_str());
  };
  NewItem item;
  if (const int32_t status = MakeItem(*this, name, names, make, item)) return status;
  return MakeRecord(item, out);
}

int32_t TFSInfo::CreateFile(const TString& name, INameSource* names, const NewFile& file,
                            Ptr& out) const {
  const auto make = [&](NewItem& item) {
    const bool applySecurity = TQkURLInfo::VolumeIsAll(ItemURL().get(), kVolumeSupportsAccessLists);
    TFileDescriptor made;
    if (const int32_t status =
            made.Open(item.Place(), OpenFlags::Create, Symlinks::RefuseLast, SecurityOfNewFiles(),
                      /*noCache=*/false, /*exclusiveLock=*/false, applySecurity))
      return status;
    // Asked of the open descriptor, so it describes the file just made, whatever its name leads to
    // by now.
    return TranslatePOSIXError(Files::Status(made.fDescriptor, item.status), item.name.c_str());
  };
  NewItem item;
  if (const int32_t status = MakeItem(*this, name, names, make, item)) return status;

  Ptr blank;
  int32_t status = MakeRecord(item, blank);
  if (status == kStatusOK) status = Describe(*blank, file);
  // The first record is a snapshot from before the file had its type, flags and fork.
  if (status == kStatusOK) status = MakeRecord(item, out);
  // A failure in any of the three steps above takes the new file away again.
  if (status != kStatusOK) Discard(item);
  return status;
}
