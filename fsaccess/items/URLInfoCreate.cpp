// New files and folders.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/NameSource.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/FolderChanges.h"
#include "platform/items/ItemReader.h"
#include "tamsket/Status.h"

namespace {

// Used for a folder only when its security carries no mode.
constexpr mode_t kNewFolderPermissions = 0755;

// Returns 0 for a path that may be used. An empty path and one over the limit both count as no
// path, except for a file whose path has exactly kQkPathLimit bytes: that one is told that its
// name is too long.
int32_t CheckPathOfNew(ItemKind kind, const TString& path) {
  if (path.IsEmpty()) return kStatusNoPath;
  if (FitsPathLimit(path)) return 0;
  const bool isJustTooLong = kind == ItemKind::File && path.Utf8().size() == kQkPathLimit;
  return isJustTooLong ? kStatusNameTooLong : kStatusNoPath;
}

// Needs a security that is not null, which both callers check beforehand. An existing symlink in
// the last place is refused for a file, so nothing is made where it points.
int32_t Create(ItemKind kind, const Files::Place& place, QkFileSecurityRef security,
               bool withSecurity) {
  if (kind == ItemKind::File) {
    return TFileDescriptor().Open(place, OpenFlags::Create, Symlinks::RefuseLast, security,
                                  /*noCache=*/false, /*exclusiveLock=*/false, withSecurity);
  }
  // The set-ID bits and the list are taken off a copy, so the caller's security stays as it was.
  const TRef<QkFileSecurityRef> wanted = security->clone();
  wanted->clearSetIDBits();
  const bool takesList = withSecurity && (wanted->accessList || wanted->orderedList);
  // This must come before the mode is read below, because dropping the list can lower the mode:
  // 02760 with a list that gives the group nothing ends as 0700.
  if (!takesList) wanted->dropAccessList();
  const ErrorNumber error = Files::MakeFolder(place, wanted->mode.value_or(kNewFolderPermissions),
                                              takesList ? wanted.get() : nullptr);
  return TranslatePOSIXError(error, place.path());
}

int32_t CreateByPath(ItemKind kind, const TString& folder, const TString& name,
                     QkFileSecurityRef security, bool withSecurity, TString& path) {
  const TString child = ChildPath(folder, name);
  const int32_t status = security ? CheckPathOfNew(kind, child) : kStatusNoValue;
  // The path is also handed out when the name is just too long, and it stays set when Create fails
  // afterwards. Other refusals, a missing security among them, empty it.
  path = status == 0 || status == kStatusNameTooLong ? child : TString();
  return status != 0 ? status : Create(kind, *child.Held(), security, withSecurity);
}

}  // namespace

// Opens this folder once and makes the item relative to the descriptor, so the item lands in the
// folder that was reached even if another one takes over its path meanwhile.
int32_t TQkURLInfo::MakeChild(const TString& name,
                              const std::function<int32_t(const Files::Place&)>& make,
                              TQkURLInfo& out) const {
  OpenFile folder;
  if (const int32_t status = ReachAsFolder(folder)) return status;
  const std::string bytes = name.Str();
  const Files::Place place(folder.descriptor(), bytes);
  if (const int32_t status = make(place)) return status;

  // The new item is read through the folder too: its path may lead elsewhere by now.
  ItemFacts facts;
  if (const ErrorNumber error = ItemReader().read(place, KeysOfFetch(true).facts(), facts)) {
    ItemRemover().RemoveItem(place, {.forceUnlink = true});  // or nobody would know of it
    return TranslatePOSIXError(error, place.path());
  }
  const TRef<ZvURL*> url = ZvURL::fileURL(ChildPath(Path(), name).Held(), false);
  url->knownValues().keepFacts(facts, 0);
  return out.Initialize(Route().below(), url.get(), /*fetch=*/true, /*full=*/true);
}

// Tries the name and then those from the name source, if there is one. The group is cleared on a
// copy of the security, and `out` changes only on success.
int32_t TQkURLInfo::CreateChild(ItemKind kind, TString name, INameSource* names,
                                QkFileSecurityRef security, bool withSecurity, Ptr& out) const {
  if (!PathAsCStr()) return kStatusNoPath;
  if (!security) return kStatusNoValue;
  const TRef<QkFileSecurityRef> withoutGroup = security->clone();
  withoutGroup->clearGroup();
  const auto create = [&](const Files::Place& place) {
    return Create(kind, place, withoutGroup.get(), withSecurity);
  };
  Ptr made = std::make_shared<TQkURLInfo>();
  const int32_t status = MakeUnderFreeName(name, names, [&](const TString& each) {
    // Each proposed name is checked anew, since a replacement can be longer than the first name
    // and pass the limit where that one did not.
    const int32_t refusal = CheckPathOfNew(kind, ChildPath(Path(), each));
    return refusal != 0 ? refusal : MakeChild(each, create, *made);
  });
  if (status == 0) out = std::move(made);
  return status;
}

int32_t TQkURLInfo::CreateFile(const TString& name, INameSource* names, QkFileSecurityRef security,
                               bool withSecurity, Ptr& out) const {
  return CreateChild(ItemKind::File, name, names, security, withSecurity, out);
}

int32_t TQkURLInfo::CreateDirectory(const TString& name, INameSource* names,
                                    QkFileSecurityRef security, bool withSecurity, Ptr& out) const {
  return CreateChild(ItemKind::Folder, name, names, security, withSecurity, out);
}

// Works by path and not through an opened folder: no other name is tried, the group in the
// security is left in, and the caller gets a path and no record.
int32_t TQkURLInfo::CreateFile(const TString& folder, const TString& name,
                               QkFileSecurityRef security, bool withSecurity, TString& path) {
  return CreateByPath(ItemKind::File, folder, name, security, withSecurity, path);
}

int32_t TQkURLInfo::CreateDirectory(const TString& folder, const TString& name,
                                    QkFileSecurityRef security, bool withSecurity, TString& path) {
  return CreateByPath(ItemKind::Folder, folder, name, security, withSecurity, path);
}

// Only builds a URL and makes nothing on disk. Null means that the path does not fit the limit.
TRef<QkURLRef> TQkURLInfo::CreateURLAppendingNameToDirectoryURL(QkURLRef folder,
                                                                const TString& name,
                                                                bool isFolder) {
  const TString path = ChildPath(FileSystemPathOf(folder), name);
  return FitsPathLimit(path) ? ZvURL::fileURL(path.Held(), isFolder) : nullptr;
}

// Any error on the way counts as absence, not only a missing item. `out` keeps its old value then.
bool TQkURLInfo::ItemExists(const TString& name, Ptr& out) const {
  auto child = std::make_shared<TQkURLInfo>();
  ReachedItem reached;
  if (child->Initialize(this, name, false) != 0 || child->Reach(reached) != 0) return false;
  out = std::move(child);
  return true;
}
