// Taking attributes from an item that the client knows only by its numbers.
//
// Linux opens nothing by its inode number, so the item is looked for: first in the user's home
// folder, then on its whole volume.
#include "foundation/StatusTranslation.h"
#include "helper/Requests.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FolderReader.h"
#include "platform/files/TreePath.h"
#include "platform/system/HomeDirectory.h"
#include "platform/volumes/Mounts.h"

using namespace HelperProtocol;

namespace {

class TSearch {
 public:
  explicit TSearch(const TJob& job)
      : fClient(job.client),
        fDevice(static_cast<int32_t>(job.Get(kDeviceID))),
        fInode(job.Get(kFileID)) {}

  // Calls `change` when the item is there, and tells whether it was.
  bool In(const std::string& folder, const std::function<void(const Files::Place&)>& change) {
    OpenFile opened;
    return !Files::OpenFolder(folder, Files::Links::Follow, opened) &&
           In(opened.descriptor(), change);
  }

  // A btrfs volume has more devices than the machine's list of mounts tells.
  bool MayLieOn(const Mount& mount) const {
    return static_cast<int32_t>(mount.device) == fDevice || mount.type == "btrfs";
  }

 private:
  bool In(int folder, const std::function<void(const Files::Place&)>& change) {
    std::vector<FolderEntry> entries;
    if (fPath.isTooDeep() || fClient.IsCancelled() || Files::ReadFolder(folder, entries))
      return false;
    for (const FolderEntry& entry : entries) {
      const Files::Place place(folder, entry.name);
      if (entry.inode == fInode && IsIt(place)) {
        change(place);
        return true;
      }
      const TreePath::Step step(fPath, entry.name);
      OpenFile inner;
      FileStatus status;
      if (entry.kind.value_or(ItemKind::Folder) == ItemKind::Folder &&
          !Files::OpenFolder(place, Files::Links::RefuseLast, inner) &&
          !Files::Status(inner.descriptor(), status) && !status.isMountPoint &&
          In(inner.descriptor(), change))
        return true;
    }
    return false;
  }

  bool IsIt(const Files::Place& place) const {
    FileStatus status;
    return Files::Status(place, status) == kNoError && status.inode == fInode &&
           static_cast<int32_t>(status.device) == fDevice;
  }

  const TClient& fClient;
  const int32_t fDevice;  // the client has no more of it
  const uint64_t fInode;
  TreePath fPath;
};

}  // namespace

int32_t RemoveSharedAttributes(TJob& job) {
  ErrorNumber error = kNoError;
  const auto remove = [&](const Files::Place& item) {
    for (const VrelData& name : job.Get(kAttributeNames)) {
      const ErrorNumber each = Files::RemoveAttribute(item, TString(NameFrom(name)).Str());
      if (each != kENOATTR && !error) error = each;
    }
  };
  TSearch search(job);
  if (search.In(std::string(ZvHomeDirectory()->utf8()), remove))
    return TranslatePOSIXError(error, nullptr);
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  for (const Mount& mount : mounts->mounts()) {
    const bool isVolume = mount.isVolume || mount.id == mounts->root().id;
    if (isVolume && search.MayLieOn(mount) && search.In(mount.path, remove))
      return TranslatePOSIXError(error, nullptr);
  }
  return kStatusNotFound;
}
