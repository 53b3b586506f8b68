// Opening a record's item: its data, its resources, and a folder that mounts a volume.
#include "foundation/StatusTranslation.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/RecordRoute.h"

namespace {

// Opening a pipe would wait for its other end, perhaps for ever.
bool LeadsToPipe(const ReachedItem& item) {
  FileStatus target;
  // The status is that of a symlink's target, so a link to a pipe counts as well. If it cannot be
  // read the answer is no, and the opening that follows reports the error.
  return Files::TargetStatus(item.place(), target) == kNoError && target.kind == ItemKind::Pipe;
}

}  // namespace

int32_t TFSInfo::Open(OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security, bool noCache,
                      bool applySecurity, bool refuseHardLinked) {
  if (refuseHardLinked && Has(RecordFlag::kHardLinked)) return kStatusHardLinked;
  const TString path = Path();
  if (path.IsEmpty()) return kStatusNoItem;

  // A file still to be created cannot be reached, so the checks before and after the opening are
  // left out for it.
  const bool exists = flags != OpenFlags::Create;
  ReachedItem item;
  if (exists) {
    if (const int32_t status = ReachItemOf(*this, item)) return status;
    // The file may have got another name since the record read it. Folders always have several.
    if (refuseHardLinked && item.status.kind != ItemKind::Folder && item.status.links > 1)
      return kStatusHardLinked;
    if (LeadsToPipe(item)) return kStatusNotSupported;
  }

  std::shared_ptr<TFileDescriptor> file;
  {
    // The lock covers only the making of the descriptor object. The opening, which may take long,
    // runs without it, on a shared pointer of its own. Later calls get the same object, so a
    // record that is already open refuses a second opening.
    const std::lock_guard guard(fLock);
    if (!fOverflow) fOverflow = std::make_unique<TFSInfoOverflow>();
    if (!fOverflow->file) fOverflow->file = std::make_shared<TFileDescriptor>();
    file = fOverflow->file;
  }
  if (const int32_t status = file->Open(*path.Held(), flags, symlinks, security, noCache,
                                        /*exclusiveLock=*/false, applySecurity))
    return status;
  // The opening went by path, so another file may have come there since the item was reached. A
  // symlink is exempt: the status is that of the link, while the descriptor is that of its target.
  if (exists && item.status.kind != ItemKind::Link && !IsOpenItem(file->fDescriptor, item)) {
    file->Close();
    return kStatusNotFound;
  }
  FetchProperties(/*withXjProperties=*/true);
  return kStatusOK;
}

int32_t TFSInfo::Close() {
  // Closing a record that was never opened is no error.
  const std::shared_ptr<TFileDescriptor> file = GetFileDescriptor();
  return file ? file->Close() : kStatusOK;
}

int32_t TFSInfo::CreateResourceFile() const {
  ReachedItem item;
  if (const int32_t status = ReachItemOf(*this, item)) return status;
  return TranslatePOSIXError(ResourceFile::create(item.place(), ResourceFile::Fork::Resource),
                             nullptr);
}

int32_t TFSInfo::OpenResourceFork(Files::Access access, std::unique_ptr<ResourceFile>& file,
                                  ResourceFile::Fork fork) const {
  ReachedItem item;
  // Each failure to reach the item becomes this one status, while an item without the fork gets
  // kStatusNoResource below.
  if (ReachItemOf(*this, item) != kStatusOK) return kStatusNoPath;
  const ErrorNumber error = ResourceFile::open(item.place(), fork, access, file);
  return error == kENOATTR ? kStatusNoResource : TranslatePOSIXError(error, nullptr);
}

int32_t TFSInfo::TriggerMount() const {
  // Folders without the flag are not touched. For the others the opening itself is what starts the
  // mount.
  if (!Has(RecordFlag::kMountTrigger)) return kStatusOK;
  const std::string path = Path().Str();
  if (path.empty()) return kStatusNoItem;
  OpenFile folder;
  return TranslatePOSIXError(Files::OpenFolder(path, Files::Links::Follow, folder), path.c_str());
}
