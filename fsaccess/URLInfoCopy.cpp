// Copying whole files and links, the record's open file, and where a file's data lies.
#include "foundation/Status.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/ChildPath.h"
#include "fsaccess/URLInfo.h"
#include "fsaccess/XattrNames.h"
#include "fsaccess/Xattrs.h"
#include "platform/FileCopy.h"
#include "platform/FileData.h"
#include "platform/FileStatus.h"
#include "platform/FolderChanges.h"

namespace {

// Once the path is built, it stays in path even when it is too long; the status alone tells
// whether it may be used.
int32_t DestinationPath(const TQkURLInfo::Ptr& folder, const TString& name, TString& path) {
  if (!folder) return kStatusNoValue;
  path = ChildPath(folder->Path(), name);
  if (path.IsEmpty()) return kStatusNoPath;
  return FitsPathLimit(path) ? 0 : kStatusNameTooLong;
}

// Binds the record to what was made, or empties the holder.
int32_t Finish(int32_t status, const TString& path, TQkURLInfo::Ptr& out) {
  // Binding can fail too, so the holder is emptied for either failure and keeps a record only when
  // the whole call succeeded.
  if (status == 0) status = out->Initialize(path.Utf8().data());
  if (status != 0) out.reset();
  return status;
}

// An unsigned sum that wraps comes out smaller than its first term: offset 2^64 - 1 with length 2
// gives 1. A hole's device offset is not looked at.
bool Overflows(const TExtent& extent) {
  const auto endsTooFar = [&](uint64_t offset) { return offset + extent.length < offset; };
  return endsTooFar(extent.fileOffset) || (!extent.isHole() && endsTooFar(extent.deviceOffset));
}

}  // namespace

// -- Files

int32_t TQkURLInfo::CopyUsingCopyFile(bool clone, const Ptr& folder, const TString& name,
                                      uint32_t options, Ptr& out) const {
  TString to;
  // Each step runs only while the status is 0, so the first failure is the one reported and
  // nothing is copied after it.
  int32_t status = CheckPath();
  if (status == 0) status = DestinationPath(folder, name, to);
  if (status == 0) status = CopyFileTo(to, clone, options);
  // A record that the caller brought is bound anew instead of being replaced.
  if (!out) out = std::make_shared<TQkURLInfo>();
  return Finish(status, to, out);
}

// The copy gets its security while it is still open: afterwards, another file may have its name.
int32_t TQkURLInfo::CopyFileTo(const TString& to, bool clone, uint32_t options) const {
  Files::Ownership ownership = Files::Ownership::New;
  // For a clone under any user id but 0 this decides alone. With id 0 the next test holds for
  // clones as well, so they get KeepOwner. A plain copy of somebody else's file, by an ordinary
  // user and without options, stays New.
  if (clone && GetUserID() != 0) {
    ownership = Files::Ownership::Keep;
  } else if (options == kCopyKeepsExactPermissions || GetUserID() == 0 || UserIsOwner()) {
    ownership = Files::Ownership::KeepOwner;
  }
  // Both functions take the same arguments. Errors are told with the source's path, even if the
  // destination caused them.
  const auto copy = clone ? Files::CloneFile : Files::CopyFile;
  return TranslatePOSIXError(copy(PathAsCStr(), *to.Held(), ownership), PathAsCStr());
}

// -- Symbolic links

int32_t TQkURLInfo::CopySymlinkFile(const Ptr& folder, const TString& name, uint32_t options,
                                    Ptr& out) {
  TString to;
  // Unlike CopyUsingCopyFile, this makes no record: for an item with a URL, the caller must bring
  // one in out.
  int32_t status = fURL && (!IsSymbolicLink() || !out) ? kStatusNoValue : CheckPath();
  if (status == 0) status = DestinationPath(folder, name, to);
  if (status == 0) status = CopyLinkTo(to, options);
  return Finish(status, to, out);
}

int32_t TQkURLInfo::CopyLinkTo(const TString& to, uint32_t options) const {
  // The link is made again from its text, so a relative target is resolved from the new folder
  // afterwards.
  std::string target;
  ErrorNumber error = Files::ReadLink(PathAsCStr(), target);
  if (error == kNoError) error = Files::MakeLink(*to.Held(), target);
  if (error != kNoError) return TranslatePOSIXError(error, PathAsCStr());
  // Any one of the three options is enough. The result is not looked at: a link that keeps the
  // wrong owner still counts as copied.
  if (options & (kCopyKeepsExactPermissions | kCopyIsRestore | kCopyIsOfBackupSet))
    Files::SetOwner(*to.Held(), GetOwner(), GetUserGroups());
  return 0;
}

// -- The open file

int32_t TQkURLInfo::Open(OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security,
                         bool noCache, bool withSecurity, bool refetch) {
  if (!PathAsCStr()) return kStatusNoPath;
  if (const int32_t status =
          fFile.Open(PathAsCStr(), flags, symlinks, security, noCache, false, withSecurity))
    return status;
  // Reached only with the file open, so a failed open returns before anything is fetched.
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
  // Works on the descriptor, so it empties the file that was opened, even if the path names
  // another by now.
  if (fFile.IsOpen()) Files::SetSize(fFile.fDescriptor, 0);
}

// -- Extents and clones

std::vector<TExtent> TQkURLInfo::GetExtentsList() const {
  // An empty result may mean a file without extents or one that could not be opened or read;
  // callers cannot tell which.
  OpenFile file;
  std::vector<FileExtent> extents;
  if (Files::OpenRegularFile(PathAsCStr(), Files::Access::Read, Files::Links::RefuseLast, file) !=
          kNoError ||
      Files::ReadExtents(file.descriptor(), extents) != kNoError)
    return {};
  return extents;
}

bool TQkURLInfo::IsPreservedPartialClone() {
  // An attribute of size 0 counts as missing, and one of the two is not enough.
  return IsRegularFile() && XattrSize(PathAsCStr(), PreservedCloneFamilyXattrName()) &&
         XattrSize(PathAsCStr(), PreservedCloneExtentsXattrName());
}

std::vector<TExtent> TQkURLInfo::GetPreservedCloneExtentsList() {
  std::vector<uint8_t> bytes;
  if (!IsPreservedPartialClone() ||
      Files::ReadAttribute(PathAsCStr(), PreservedCloneExtentsXattrName(), bytes) != kNoError)
    return {};
  // Only whole extents count: of 50 bytes, 48 make two extents of 24 and the last 2 are ignored.
  std::vector<TExtent> list(bytes.size() / sizeof(TExtent));
  for (size_t i = 0; i < list.size(); ++i) {
    std::memcpy(&list[i], &bytes[i * sizeof(TExtent)], sizeof(TExtent));
    // One bad extent discards the list, so callers may add a length to a file offset without
    // wrapping.
    if (Overflows(list[i])) return {};
  }
  return list;
}

// Volumes that share data between files do not tell which files belong together.
bool TQkURLInfo::IsClone(int64_t& identifier, bool* mayShare) const {
  // Both results are set, so callers need not prepare them.
  identifier = 0;
  if (mayShare) *mayShare = false;
  return false;
}
