// Placeholders that hold a name while its item is being copied.
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/ResumableCopies.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/items/Placeholder.h"
#include "platform/sources/CloudURLs.h"
#include "platform/system/Class.h"
#include "tamsket/Status.h"

namespace {

// Writes the marks by which IsLockFile and LockItemExists know a placeholder later. The properties
// are fetched again at the end, so that `item` reports what was written.
int32_t MarkAsPlaceholder(TQkURLInfo& item, TQkURLInfo& source, QkDateRef created,
                          const TRef<ZvData*>& wayfenInfo) {
  const TRef<ZvDictionary*> values = ZvDictionary::with({
      {kQkURLCreationDateKey, created->copy()},
      {_kQkURLWayfenInfoKey, wayfenInfo},
      {kQkURLHasHiddenExtensionKey, source.HasHiddenExtension() ? kQkBooleanTrue : nullptr},
  });
  const int32_t status = item.SetResourceProperties(values.get());
  return status != 0 ? status : item.FetchProperties(true);
}

// The URL of the name in the folder, if the cloud drive keeps placeholder files there. A name can
// then be taken by an item that is not on the disk.
TRef<ZvURL*> URLInCloudContainer(QkURLRef folder, const TString& name) {
  if (!folder || OstrelDriveYBFSEnabled() || !ZvClassFromString("QXContainer")) return nullptr;
  const TRef<ZvURL*> url = ZvURL::fileURL(folder, name.Held(), /*isDirectory=*/false);
  return qx_containerID(url.get()) ? url : nullptr;
}

// URLInCloudContainer gives null for a folder outside such a drive, and a null URL collides with
// nothing.
bool HasCloudPlaceholder(QkURLRef url) {
  return url && TQkURLInfo::PhysicalURLFromLogicalURL(url);
}

// A file may itself be a cloud placeholder, which collides with the item that it stands for.
bool FileCollidesInCloud(QkURLRef url) {
  if (!url || !_QkURLIsPromiseName(url->lastPathComponent().get())) return HasCloudPlaceholder(url);
  return QkURLResourceIsReachable(qx_logicalURL(url).get());
}

}  // namespace

// `out` is replaced only on success. A null `name` takes over the name of the source.
int32_t TQkURLInfo::CreateLockFile(const Ptr& source, const TString* name,
                                   QkFileSecurityRef security, bool withSecurity, Ptr& out,
                                   bool checkCloud) const {
  if (!source) return kStatusNoValue;
  const TString wanted = name ? *name : source->Name();
  if (checkCloud && FileCollidesInCloud(URLInCloudContainer(URL(), wanted).get()))
    return kStatusNameHeldByPlaceholder;
  Ptr file;
  int32_t status = CreateFile(wanted, nullptr, security, withSecurity, file);
  if (status != 0) return status;
  // A file is recognised by its type, so it can do without the busy date. A folder has no type and
  // must carry that date.
  status = MarkAsPlaceholder(*file, *source, GetZeroCreationDate(),
                             ZvData::with(WayfenInfoWith(kLockFileType, kLockFileCreator)));
  if (status == 0) {
    out = std::move(file);
  } else {
    // A file without its marks would hold the name and look like somebody's own, so it must not
    // stay.
    file->Delete(/*clearLocks=*/false, /*forceUnlink=*/true);
  }
  return status;
}

int32_t TQkURLInfo::CreateLockDirectory(const Ptr& source, const TString* name,
                                        QkFileSecurityRef security, bool withSecurity, Ptr& out,
                                        bool checkCloud, bool markResumable) const {
  if (!source) return kStatusNoValue;
  const TString wanted = name ? *name : source->Name();
  if (checkCloud && HasCloudPlaceholder(URLInCloudContainer(URL(), wanted).get()))
    return kStatusNameHeldByPlaceholder;
  Ptr folder;
  int32_t status = CreateDirectory(wanted, nullptr, security, withSecurity, folder);
  if (status == 0)
    status = MarkAsPlaceholder(*folder, *source, GetMagicBusyCreationDate(), nullptr);
  if (status != 0) {
    // CreateDirectory may have failed before there was a folder, hence the check for null.
    if (folder) folder->Delete(/*clearLocks=*/false, /*forceUnlink=*/false);
    return status;
  }

  ReachedItem reached;
  // The marker is only an extra: if the folder cannot be reached or the marker cannot be written,
  // the placeholder is still returned as a success. An empty HardwareID() is ruled out because the
  // marker would then consist of the path alone.
  if (markResumable && AreResumableCopiesActive() && !HardwareID().IsEmpty() &&
      folder->Reach(reached) == 0) {
    const TString marker = HardwareID() + source->Path();
    SetMetadataAttributes(reached.place(),
                          ZvDictionary::with({{kPwItemResumableCopy, marker.Held()}}).get());
  }
  out = std::move(folder);
  return 0;
}

// Null also means that there is no such cloud drive, which HasCloudPlaceholder reads as no
// collision.
TRef<QkURLRef> TQkURLInfo::PhysicalURLFromLogicalURL(QkURLRef url) {
  if (OstrelDriveYBFSEnabled() || !ZvClassFromString("QXContainer")) return nullptr;
  return _QkURLPromiseCopyPhysicalURL(url);
}

bool TQkURLInfo::IsLockFile() {
  _QkURLFilePropertyValues values;
  uint64_t known = 0;
  CopyPropertyValues(URL(), kResourceValueCreationDate | kResourceValueWayfenInfo, known, &values);
  // The busy date marks files and folders alike. The type is asked only for files, so a folder is
  // known by its date alone.
  return values.creationDate == kBusyFolderDate ||
         (!IsDirectory() && WayfenType(values.wayfenInfo) == kLockFileType);
}

// True means that `out` is a folder or an unused placeholder file that the caller may take over.
// Any folder qualifies, whatever its date. Where the result is false, `out` keeps its old value.
bool TQkURLInfo::LockItemExists(const TString& name, Ptr& out) {
  Ptr item;
  if (!ItemExists(name, item) || item->FetchProperties(true) != 0) return false;
  if (!item->IsDirectory()) {
    // Any other file is somebody's own, and has just appeared.
    if (!item->IsRegularFile() || item->GetType() != kLockFileType) return false;
    // Unused means that the creator is still the placeholder's and that nothing has been written.
    // Anything else with this type is the remainder of an unfinished copy.
    const bool isUnused = item->GetCreator() == kLockFileCreator &&
                          item->GetNumericalProperty(kQkURLTotalFileSizeKey) == 0;
    if (!isUnused) {
      // Without forceUnlink, a file that is still open stays. The result is false whether or not
      // the deletion worked, so a caller cannot conclude from it that the name is free.
      if (!IsDropBox()) item->Delete(false, false);
      return false;
    }
  }
  out = std::move(item);
  return true;
}
