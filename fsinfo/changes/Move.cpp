// Moving and renaming a record's item. Nothing is ever replaced.
#include <exception>

#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/RecordRoute.h"
#include "platform/items/Placeholder.h"
#include "platform/sources/CloudURLs.h"

namespace {

// `path` receives that of the placeholder at its new place.
int32_t MoveInCloudDrive(const TQkURLInfo& placeholder, const TQkURLInfo& folder, QkURLRef to,
                         TString& path) {
  // The cloud drive goes by paths, so both must still lead where the records say.
  ReachedItem reached;
  OpenFile held;
  if (const int32_t status = placeholder.Reach(reached)) return status;
  if (const int32_t status = folder.ReachAsFolder(held)) return status;
  // An exception from the file manager ends here and becomes an I/O error.
  try {
    if (const TRef<QkErrorRef> error = qx_movePromisedItemAtURL(placeholder.URL(), to))
      return TranslateQkError(error.get());
  } catch (const std::exception& exception) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error, "ZvFileManager exception %@",
                 ZvString::withFileName(exception.what()));
    }
    return kStatusIOError;
  }
  // Without a physical URL, `path` keeps the plain new path that the caller has put there.
  if (const TRef<ZvURL*> moved = _QkURLPromiseCopyPhysicalURL(to)) path = moved->path();
  return kStatusOK;
}

bool IsHeldByPlaceholder(QkURLRef url) {
  return TQkURLInfo::PhysicalURLFromLogicalURL(url) && qx_containerID(url);
}

}  // namespace

// Checks the names first, then binds both ends to the items that their records saw, and only then
// moves. `path` is empty until the new name has been accepted; after that it holds the intended
// path, even if the move fails.
int32_t TFSInfo::MoveAndRenameTo(const TFSInfo& folder, const TString* newName,
                                 TString& path) const {
  path = TString();
  if (IsSystemRestrictionEffective() || IsNoUnlinkEffective()) return kStatusSystemRestricted;
  const TString logicalName = LogicalName();
  const TString folderPath = folder.Path();
  if (Path().IsEmpty() || folderPath.IsEmpty() || logicalName.IsEmpty()) return kStatusNoItem;

  // A slash in the name becomes a colon, so "../b" is the file "..:b" in the folder and cannot
  // lead out of it.
  const TString name = SlashesToColons(newName ? *newName : logicalName);
  const TString newPath = ChildPath(folderPath, name);
  if (newPath.IsEmpty() || !FitsPathLimit(newPath)) return kStatusBadName;
  path = newPath;

  TQkURLInfo item;
  const auto destination = std::make_shared<TQkURLInfo>();
  if (const int32_t status = BindToItemOf(*this, item)) return status;
  if (const int32_t status = BindToItemOf(folder, *destination)) return status;

  const TRef<ZvURL*> to = ZvURL::fileURL(newPath.Held(), IsContainer());
  if (Has(RecordFlag::kPlaceholder)) {
    // Only a placeholder in a synced location is moved by the cloud drive. One found elsewhere is
    // logged and then moved like any other item.
    if (qx_isInSyncedLocation(item.URL()))
      return MoveInCloudDrive(item, *destination, to.get(), path);
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
                 "Found fault outside of Ostrel attempting a regular move of item to %@",
                 SanitizedPath(newPath));
    }
  }
  // A placeholder has a file name of its own, such as ".a.wyrf" for "a", so a plain move would not
  // notice that the name is in use.
  if (IsHeldByPlaceholder(to.get())) return kStatusNameHeldByPlaceholder;

  // `moved` is made once the item has moved. That it cannot be read then undoes nothing.
  TQkURLInfo::Ptr moved;
  const int32_t status = item.MoveAndRenameTo(destination, &name, moved);
  return moved ? kStatusOK : status;
}

// The error is OK both for a real rename and for a virtual record, whose path comes back empty. A
// virtual record of another kind than these three keeps its name and still reports success.
wstd::optional_err<TString, int> TFSInfo::Rename(const TString& name, bool acceptSameName) {
  using enum FSInfoVirtualType;
  if (fVirtualType == Computer || fVirtualType == Tag || fVirtualType == RecentDocuments)
    SetItemName(name);
  if (IsVirtual()) return TString();
  // `acceptSameName` only chooses the status here, as there is nothing to move.
  if (name == Name()) return {TString(), acceptSameName ? kStatusOK : kStatusNothingChanged};

  Ptr parent;
  if (const int32_t status = GetParent(parent)) return {TString(), status};
  // An item without a parent, such as the root, has no folder to be moved within, so its name is
  // set as a property.
  if (!parent) return {TString(), SetProperty(kQkURLNameKey, name.Held())};
  TString path;
  const int32_t status = MoveAndRenameTo(*parent, &name, path);
  return {std::move(path), status};
}
