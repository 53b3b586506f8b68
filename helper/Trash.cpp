// The trash of the user that the client runs for, and no other folder.
#include <algorithm>

#include "foundation/StatusTranslation.h"
#include "foundation/StoreNames.h"
#include "fsaccess/items/URLInfo.h"
#include "helper/Deletion.h"
#include "helper/Requests.h"
#include "platform/files/FileDates.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/system/TrashFolder.h"
#include "platform/volumes/Mounts.h"

using namespace HelperProtocol;

namespace {

constexpr DeletionMessages kMessages = {
    .progress = kTrashStatus,
    .visibleItems = kUserVisibleItemsCompleted,
    .question = kTrashError,
    .goesOn = [](int64_t answer) { return answer != kStatusCancelled; },
};

int16_t VolumeOf(const std::string& path) {
  TQkURLInfo item;
  return item.Initialize(path.c_str()) == kStatusOK ? item.GetVRefNum() : int16_t{0};
}

struct Trash {
  std::string path;
  OpenFile folder;
  std::vector<FolderEntry> entries;  // what it holds at the start
};

int32_t Open(const TJob& job, Trash& trash) {
  trash.path = job.Get(kSourcePath);
  if (OpenTrashFolder(VolumeOf(trash.path), trash.path, trash.folder)) return kStatusNoItem;
  return TranslatePOSIXError(Files::ReadFolder(trash.folder.descriptor(), trash.entries),
                             trash.path.c_str());
}

// The store tells where the items came from. So it stays for as long as any of them does, also one
// that has come meanwhile.
void RemoveStore(int folder) {
  std::vector<FolderEntry> left;
  if (Files::ReadFolder(folder, left) ||
      !std::ranges::all_of(left, IsStoreFile, &FolderEntry::name))
    return;
  for (const FolderEntry& entry : left) Files::Remove({folder, entry.name});
}

// FAT and FUSE do not note when an item was moved, and by its other dates an old one that was
// thrown away a minute ago would go.
bool NotesMoves(const FileStatus& status) {
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(status);
  return mount && (mount->keepsIdentities() || mount->type == "overlay");
}

}  // namespace

int32_t EmptyTrash(TJob& job) {
  Trash trash;
  if (const int32_t status = Open(job, trash)) return status;
  // The elevated copy begins where the user's own helper has got to, which the client did not know.
  HelperState& state = job.state;
  state.visibleItemsCompleted =
      std::max(state.visibleItemsCompleted, job.Get(kUserVisibleItemsCompleted));
  state.itemsCompleted = std::max(state.itemsCompleted, job.Get(kItemsCompleted));
  TDeletion deletion(job, &kMessages);
  for (const auto& [name, inode, kind] : trash.entries) {
    if (!IsStoreFile(name) &&
        !deletion.Delete({trash.folder.descriptor(), name}, trash.path + "/" + name,
                         {.clearLocks = job.Get(kDeleteLocked)}))
      break;
  }
  RemoveStore(trash.folder.descriptor());
  const int32_t status = deletion.Status();
  return status == kStatusNotDeleted ? kStatusOK : status;  // the user has agreed to what stays
}

int32_t RemoveOldTrash(TJob& job) {
  Trash trash;
  if (const int32_t status = Open(job, trash)) return status;
  TDeletion deletion(job, /*messages=*/nullptr);
  for (const auto& [name, inode, kind] : trash.entries) {
    const Files::Place place(trash.folder.descriptor(), name);
    FileStatus item;
    const bool isOld = Files::Status(place, item) == kNoError && NotesMoves(item) &&
                       AbsoluteTimeOf(item.changed) < job.Get(kDate);
    if (isOld && !IsStoreFile(name) && !deletion.Delete(place, trash.path + "/" + name, {})) break;
  }
  return deletion.Status();
}

int32_t RepairTrash(TJob& job) {
  const std::string path = job.Get(kSourcePath);
  const ErrorNumber error = RepairTrashFolder(VolumeOf(path), path);
  return error == kENOENT ? kStatusNoItem : TranslatePOSIXError(error, path.c_str());
}
