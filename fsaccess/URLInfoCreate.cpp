// New files and folders.
#include "foundation/Status.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/ChildPath.h"
#include "fsaccess/NameSource.h"
#include "fsaccess/URLInfo.h"
#include "platform/FolderChanges.h"

namespace {

// For folders whose security names no mode.
constexpr mode_t kNewFolderPermissions = 0755;

using Creator = int32_t (*)(const TString& folder, const TString& name, QkFileSecurityRef security,
                            bool withSecurity, TString& path);

// The disk decides who gets a name; the loser tries the next one.
int32_t CreateUnderFreeName(Creator create, const TString& folder, TString name, INameSource* names,
                            QkFileSecurityRef security, bool withSecurity, TQkURLInfo::Ptr& out) {
  if (folder.IsEmpty()) return kStatusNoPath;
  if (!security) return kStatusNoValue;
  // The group is cleared on a clone, because the security object belongs to the caller and must
  // stay as it was.
  const TRef<QkFileSecurityRef> withoutGroup = security->clone();
  withoutGroup->clearGroup();

  TString path;
  // The given name is tried first, and only then does it become the seed for others.
  int32_t status = create(folder, name, withoutGroup.get(), withSecurity, path);
  if (names) names->SetSeed(name, name);
  // Without a source of names, a taken name is the final answer. With one, the loop ends at the
  // first status other than kStatusExists, or when the source fails. If the first name is taken
  // and the second is free, create runs twice and path holds the second.
  while (names && status == kStatusExists) {
    if (const int32_t failure = names->NextUniqueName(name)) return failure;
    status = create(folder, name, withoutGroup.get(), withSecurity, path);
  }
  if (status != 0) return status;
  // The caller's record is replaced only here, once the item exists; a failed creation leaves it
  // alone.
  out = std::make_shared<TQkURLInfo>();
  return out->Initialize(path.Utf8().data());
}

}  // namespace

int32_t TQkURLInfo::CreateFile(const TString& name, INameSource* names, QkFileSecurityRef security,
                               bool withSecurity, Ptr& out) const {
  // As an argument, CreateFile means the static overload below: it is the one that fits the
  // Creator type.
  return CreateUnderFreeName(CreateFile, Path(), name, names, security, withSecurity, out);
}

int32_t TQkURLInfo::CreateDirectory(const TString& name, INameSource* names,
                                    QkFileSecurityRef security, bool withSecurity, Ptr& out) const {
  return CreateUnderFreeName(CreateDirectory, Path(), name, names, security, withSecurity, out);
}

int32_t TQkURLInfo::CreateFile(const TString& folder, const TString& name,
                               QkFileSecurityRef security, bool withSecurity, TString& path) {
  // Built before path is cleared, since path may be the very string passed as folder or name.
  const TString child = ChildPath(folder, name);
  path = TString();
  if (!security) return kStatusNoValue;
  // A path over the limit ends here and leaves path empty. One of exactly kQkPathLimit bytes gets
  // past, is handed back in path, and yields kStatusNameTooLong.
  if (child.IsEmpty() || child.Utf8().size() > kQkPathLimit) return kStatusNoPath;
  path = child;
  if (!FitsPathLimit(child)) return kStatusNameTooLong;
  return TFileDescriptor().Open(child.Utf8().data(), OpenFlags::Create, Symlinks::RefuseLast,
                                security, false, false, withSecurity);
}

int32_t TQkURLInfo::CreateDirectory(const TString& folder, const TString& name,
                                    QkFileSecurityRef security, bool withSecurity, TString& path) {
  // As for files, the child comes before path is cleared. Here, though, every path that does not
  // fit gives kStatusNoPath and leaves path empty.
  const TString child = ChildPath(folder, name);
  path = TString();
  if (!security) return kStatusNoValue;
  if (child.IsEmpty() || !FitsPathLimit(child)) return kStatusNoPath;
  path = child;

  const TRef<QkFileSecurityRef> wanted = security->clone();
  // Must come before the mode is read for MakeFolder, or the old bits would go along with it.
  wanted->clearSetIDBits();
  // The security object is handed to MakeFolder only when there is a list to set; otherwise the
  // mode alone goes.
  const bool takesList = withSecurity && (wanted->accessList || wanted->orderedList);
  if (!takesList) wanted->dropAccessList();
  const ErrorNumber error =
      Files::MakeFolder(*child.Held(), wanted->mode.value_or(kNewFolderPermissions),
                        takesList ? wanted.get() : nullptr);
  return TranslatePOSIXError(error, child.Utf8().data());
}

TRef<QkURLRef> TQkURLInfo::CreateURLAppendingNameToDirectoryURL(QkURLRef folder,
                                                                const TString& name,
                                                                bool isFolder) {
  const TString path = ChildPath(QkURLCopyFileSystemPath(folder), name);
  return FitsPathLimit(path) ? ZvURL::fileURL(path.Held(), isFolder) : nullptr;
}

bool TQkURLInfo::ItemExists(const TString& name, Ptr& out) const {
  // Built aside and moved out only when the item can be reached, so a false leaves the caller's
  // record unchanged.
  auto child = std::make_shared<TQkURLInfo>();
  if (child->Initialize(this, name, false) != 0 || !QkURLResourceIsReachable(child->URL()))
    return false;
  out = std::move(child);
  return true;
}
