/*
 * Stores an icon family either as a resource in a file's resource fork or, for a volume, as the
 * plain contents of its icon file. A write changes the existing child in place if it can.
 * Otherwise it fills a draft under a unique name and renames it over the final one, and if that is
 * denied, a helper may create the child anew. Work on the disk yields POSIX errors, which become
 * statuses before they leave.
 */
#include "fsinfo/icons/IconFile.h"

#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "fsinfo/Helper.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FileData.h"
#include "platform/files/FolderChanges.h"
#include "platform/icons/StoredIcon.h"

namespace {

constexpr ResourceFile::Fork kFork = ResourceFile::Fork::Resource;
constexpr char kDraftPrefix[] = ".Icon.draft-";

int32_t StatusOf(ErrorNumber error) {
  return TranslatePOSIXError(error, nullptr);
}

// The result of close counts as part of the write. A missing fork comes back as kENOATTR, which
// WriteIconResource waits for.
ErrorNumber ReplaceResource(const Files::Place& place, QkDataRef family) {
  std::unique_ptr<ResourceFile> fork;
  ErrorNumber error = ResourceFile::open(place, kFork, Files::Access::ReadWrite, fork);
  if (!error) error = fork->setResource(kIconFamilyResourceType, kCustomIconResourceID, family);
  return error ? error : fork->close();
}

ErrorNumber OpenForWriting(const Files::Place& place, OpenFile& file) {
  return Files::OpenRegularFile(place, Files::Access::Write, Files::Links::RefuseLast, file);
}

ErrorNumber ReplaceContents(const Files::Place& place, QkDataRef family) {
  OpenFile file;
  ErrorNumber error = OpenForWriting(place, file);
  if (!error) error = Files::ReplaceData(file.descriptor(), family->bytes());
  return error ? error : file.close();
}

}  // namespace

int32_t WriteIconResource(const TString& path, QkDataRef family) {
  const Files::Place place(*path.Held());
  ErrorNumber error = ReplaceResource(place, family);
  // Everything but a missing fork ends here, success included. A fork that cannot be read is
  // therefore never replaced by an empty one.
  if (error != kENOATTR) return StatusOf(error);

  if (error = ResourceFile::create(place, kFork); error) return StatusOf(error);
  error = ReplaceResource(place, family);
  // This call created the fork a moment ago, so removing it whole loses none of the file's other
  // resources.
  if (error) Files::RemoveAttribute(place, Files::kResourceForkName);
  return StatusOf(error);
}

int32_t RemoveIconResource(const TString& path) {
  std::unique_ptr<ResourceFile> fork;
  ErrorNumber error = ResourceFile::open(*path.Held(), kFork, Files::Access::ReadWrite, fork);
  if (!error) error = fork->removeResource(kIconFamilyResourceType, kCustomIconResourceID);
  if (!error) error = fork->close();
  return error == kENOATTR ? kStatusOK : StatusOf(error);
}

IconFile::IconFile(const TFSInfo& folder, Kind kind, IHelper* helper)
    : IconFile(folder, kind, helper,
               kind == Kind::kOfVolume ? kVolumeIconFileName : kFolderIconFileName) {}

// Lets a draft have its own name while it shares the folder and the way of storing.
IconFile::IconFile(const TFSInfo& folder, Kind kind, IHelper* helper, const TString& name)
    : fFolder(folder),
      fKind(kind),
      fHelper(helper),
      fName(name),
      fPath(AppendPath(folder.Path(), name)) {}

TRef<QkDataRef> IconFile::Read() const {
  return fKind == Kind::kOfVolume ? ReadIconFile(*fPath.Held()) : ReadIconResource(*fPath.Held());
}

int32_t IconFile::Write(QkDataRef family) {
  if (MayBeOverwritten()) return Overwrite(family);
  const int32_t status = ReplaceWithDraft(family);
  // The helper is only of use against missing rights. Other failures, such as a full disk, are
  // returned as they are.
  return status == kStatusAccessDenied && fHelper ? ReplaceThroughHelper(family) : status;
}

int32_t IconFile::Remove() {
  TFSInfo file;
  const int32_t status = file.Initialize(&fFolder, fName);
  if (status != kStatusOK) return status == kStatusNotFound ? kStatusOK : status;
  // A folder of that name holds no icon, but it may hold somebody's documents.
  if (file.IsContainer()) return kStatusOK;
  // A locked icon file is not forced, but one that is in use is deleted all the same.
  return file.Delete(fHelper, /*deleteLocked=*/false, /*deleteBusy=*/true);
}

void IconFile::Restore(QkDataRef old) {
  // Null means that there was no icon before, so what was written since is removed. The result is
  // dropped, because the caller already has the error that it will return.
  old ? Write(old) : Remove();
}

// Not when it is missing, damaged or somebody else's, nor through a symlink or a hard link, which
// would change another item as well.
bool IconFile::MayBeOverwritten() const {
  OpenFile file;
  FileStatus status;
  // The file is opened only to learn whether it can be written; nothing is changed. A link count
  // of 2 means that a second name shares these contents.
  if (OpenForWriting(*fPath.Held(), file) || Files::Status(file.descriptor(), status) ||
      status.links > 1)
    return false;
  // A folder's icon file needs a fork that can be read, since one resource in it is replaced. A
  // volume's file is replaced as a whole, so its old contents do not matter.
  std::unique_ptr<ResourceFile> fork;
  return fKind == Kind::kOfVolume ||
         ResourceFile::open(*fPath.Held(), kFork, Files::Access::Read, fork) == kNoError;
}

int32_t IconFile::Overwrite(QkDataRef family) const {
  return fKind == Kind::kOfVolume ? StatusOf(ReplaceContents(*fPath.Held(), family))
                                  : WriteIconResource(fPath, family);
}

int32_t IconFile::ReplaceWithDraft(QkDataRef family) const {
  // Each writer has a name of its own, so that none puts another's unfinished draft in place.
  IconFile draft(fFolder, fKind, /*helper=*/nullptr,
                 TString(kDraftPrefix + QkUUID::random()->description()));
  int32_t status = draft.Create();
  if (status == kStatusOK) status = draft.Overwrite(family);
  // The rename comes last, so the final name never stands for a half-written icon. After it the
  // draft's name is gone, and only a failure leaves something to delete.
  if (status == kStatusOK) status = StatusOf(Files::Rename(*draft.fPath.Held(), *fPath.Held()));
  if (status != kStatusOK) Files::Remove(*draft.fPath.Held());
  return status;
}

// The helper creates the file only under its final name, so the old one has to go first.
int32_t IconFile::ReplaceThroughHelper(QkDataRef family) {
  // Has to be read before Remove, as it is the only copy from which the old icon can be restored.
  const TRef<QkDataRef> old = Read();
  if (const int32_t status = Remove()) return status;
  const int32_t status = WriteNewFile(family);
  if (status != kStatusOK && old) WriteNewFile(old.get());
  return status;
}

int32_t IconFile::Create() {
  VolumeInfoRecord volume;
  const bool isKnown = fFolder.GetVolumeInfoRecord(volume) == kStatusOK;
  const bool canHide = isKnown && (volume.flags & VolumeInfoRecord::kSupportsHiddenFiles);
  const bool isOfVolume = fKind == Kind::kOfVolume;
  // The two kinds differ when the volume's abilities are unknown: its own icon file is then
  // created hidden, a folder's visible. When they are known, both are visible exactly if hiding is
  // not supported.
  const TFSInfo::NewFile file = isOfVolume ? TFSInfo::NewFile{.isVisible = isKnown && !canHide}
                                           : TFSInfo::NewFile{.type = "icon"_4cc,
                                                              .creator = "HLVX"_4cc,
                                                              .isVisible = !canHide,
                                                              .withResourceFork = true};
  TFSInfo::Ptr created;
  const int32_t status = fFolder.CreateFile(fName, /*names=*/nullptr, file, created);
  if (status != kStatusAccessDenied || !fHelper) return status;
  if (const int32_t refusal = fHelper->Connect()) return refusal;
  // The helper gets no file name, which is why a draft has none to turn to.
  return fHelper->CreateIconFile(fFolder.Path(), isOfVolume);
}

int32_t IconFile::WriteNewFile(QkDataRef family) {
  if (const int32_t status = Create()) return status;
  const int32_t status = Overwrite(family);
  // An empty or partly filled icon file must not stay behind.
  if (status != kStatusOK) Remove();
  return status;
}
