// Copying whole files and links, the record's open file, and where a file's data lies.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ChildPath.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/files/FileCopy.h"
#include "platform/files/FileData.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"

namespace {

int32_t CheckDestination(const TQkURLInfo::Ptr& folder, const TString& name) {
  if (!folder) return kStatusNoValue;
  const TString path = ChildPath(folder->Path(), name);
  if (path.IsEmpty()) return kStatusNoPath;
  return FitsPathLimit(path) ? 0 : kStatusNameTooLong;
}

bool Overflows(const TExtent& extent) {
  const auto endsTooFar = [&](uint64_t offset) { return offset + extent.length < offset; };
  return endsTooFar(extent.fileOffset) || (!extent.isHole() && endsTooFar(extent.deviceOffset));
}

}  // namespace

// -- Files

int32_t TQkURLInfo::CopyUsingCopyFile(bool clone, const Ptr& folder, const TString& name,
                                      uint32_t options, Ptr& out) const {
  const auto copy = [&](const Files::Place& to) { return CopyFileTo(to, clone, options); };
  int32_t status = CheckPath();
  if (status == 0) status = CheckDestination(folder, name);
  if (!out) out = std::make_shared<TQkURLInfo>();
  if (status == 0) status = folder->MakeChild(name, copy, *out);
  if (status != 0) out.reset();
  return status;
}

// The copy gets its security while it is still open: afterwards, another file may have its name.
int32_t TQkURLInfo::CopyFileTo(const Files::Place& to, bool clone, uint32_t options) const {
  ReachedItem source;
  if (const int32_t status = Reach(source)) return status;
  Files::Ownership ownership = Files::Ownership::New;
  if (clone && GetUserID() != 0) {
    ownership = Files::Ownership::Keep;
  } else if (options == kCopyKeepsExactPermissions || GetUserID() == 0 || UserIsOwner()) {
    ownership = Files::Ownership::KeepOwner;
  }
  const Files::Fidelity fidelity = options == kCopyKeepsExactPermissions
                                       ? Files::Fidelity::ExactPermissions
                                       : Files::Fidelity::Ordinary;
  const auto copy = clone ? Files::CloneFile : Files::CopyFile;
  return TranslatePOSIXError(copy(source.place(), to, ownership, fidelity), PathAsCStr());
}

// -- Symbolic links

int32_t TQkURLInfo::CopySymlinkFile(const Ptr& folder, const TString& name, uint32_t options,
                                    Ptr& out) {
  const auto copy = [&](const Files::Place& to) { return CopyLinkTo(to, options); };
  int32_t status = fURL && (!IsSymbolicLink() || !out) ? kStatusNoValue : CheckPath();
  if (status == 0) status = CheckDestination(folder, name);
  if (status == 0) status = folder->MakeChild(name, copy, *out);
  if (status != 0) out.reset();
  return status;
}

int32_t TQkURLInfo::CopyLinkTo(const Files::Place& to, uint32_t options) const {
  ReachedItem source;
  if (const int32_t status = Reach(source)) return status;
  std::string target;
  ErrorNumber error = Files::ReadLink(source.place(), target);
  if (error == kNoError) error = Files::MakeLink(to, target);
  if (error != kNoError) return TranslatePOSIXError(error, PathAsCStr());
  if (options & (kCopyKeepsExactPermissions | kCopyIsRestore | kCopyIsOfBackupSet))
    Files::SetOwner(to, source.status.owner, source.status.group);
  return 0;
}

// -- The open file

int32_t TQkURLInfo::Open(OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security,
                         bool noCache, bool withSecurity, bool refetch) {
  if (!PathAsCStr()) return kStatusNoPath;
  // An existing item is looked at first, so that no pipe or device in its place is opened.
  const bool isNew = flags == OpenFlags::Create;
  ReachedItem reached;
  ErrorNumber error =
      isNew ? fRoute.reachPlace(PathAsCStr(), reached) : fRoute.reach(PathAsCStr(), reached);
  if (error) return TranslatePOSIXError(error, PathAsCStr());
  // A path without any symlink, also above the anchor, leads nobody astray.
  const Files::Place place = symlinks == Symlinks::RefuseAny ? PathAsCStr() : reached.place();
  if (const int32_t status = fFile.Open(place, flags, symlinks, security, noCache,
                                        /*exclusiveLock=*/false, withSecurity))
    return status;

  if (isNew) {
    if (FileStatus made; Files::Status(fFile.fDescriptor, made) == kNoError)
      fRoute.noteNewItem(made);
  } else if (reached.status.kind != ItemKind::Link) {
    error = fRoute.checkOpened(PathAsCStr(), fFile.fDescriptor);
    if (error) {
      fFile.Close();
      return TranslatePOSIXError(error, PathAsCStr());
    }
  }
  if (refetch) {
    FetchProperties(true);
  } else {
    ForceNameFetch();
  }
  return 0;
}

void TQkURLInfo::Close() {
  fFile.Close();
}

void TQkURLInfo::SetDataForkEmpty() {
  if (fFile.IsOpen()) Files::SetSize(fFile.fDescriptor, 0);
}

// -- Extents and clones

std::vector<TExtent> TQkURLInfo::GetExtentsList() const {
  OpenFile file;
  std::vector<FileExtent> extents;
  if (Files::OpenRegularFile(PathAsCStr(), Files::Access::Read, Files::Links::RefuseLast, file) !=
          kNoError ||
      Files::ReadExtents(file.descriptor(), extents) != kNoError)
    return {};
  return extents;
}

bool TQkURLInfo::IsPreservedPartialClone() {
  return IsRegularFile() && XattrSize(PathAsCStr(), PreservedCloneFamilyXattrName()) &&
         XattrSize(PathAsCStr(), PreservedCloneExtentsXattrName());
}

std::vector<TExtent> TQkURLInfo::GetPreservedCloneExtentsList() {
  std::vector<uint8_t> bytes;
  if (!IsPreservedPartialClone() ||
      Files::ReadAttribute(PathAsCStr(), PreservedCloneExtentsXattrName(), bytes) != kNoError)
    return {};
  std::vector<TExtent> list(bytes.size() / sizeof(TExtent));
  for (size_t i = 0; i < list.size(); ++i) {
    std::memcpy(&list[i], &bytes[i * sizeof(TExtent)], sizeof(TExtent));
    if (Overflows(list[i])) return {};
  }
  return list;
}

// Volumes that share data between files do not tell which files belong together.
bool TQkURLInfo::IsClone(int64_t& identifier, bool* mayShare) const {
  identifier = 0;
  if (mayShare) *mayShare = false;
  return false;
}
