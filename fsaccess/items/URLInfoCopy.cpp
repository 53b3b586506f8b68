// The record's open file, and where a file's data lies.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/files/FileData.h"
#include "platform/files/FileStatus.h"
#include "tamsket/Status.h"

namespace {

bool Overflows(const TExtent& extent) {
  const auto endsTooFar = [&](uint64_t offset) { return offset + extent.length < offset; };
  return endsTooFar(extent.fileOffset) || (!extent.isHole() && endsTooFar(extent.deviceOffset));
}

}  // namespace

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
