/*
 * Works out from rights, status and locks what the user may do with a folder. Deleting the folder
 * is decided mostly by its parent, adding by the folder itself, and deleting children by the same
 * tests as adding and two more. The answer is cut down to the caller's mask at the end, and the
 * caller's variable is written only on success.
 */
#include "platform/items/ExtendedAccess.h"

#include <unistd.h>

#include <filesystem>

#include "platform/files/FileRights.h"
#include "platform/files/FileStatus.h"
#include "platform/files/UserLocks.h"
#include "platform/items/URLFacts.h"
#include "platform/objects/Error.h"

namespace {

bool MayWriteInto(const std::string& folder) {
  const ItemRights rights = Files::AskRights(folder);
  return rights.write && rights.execute;
}

bool MayDelete(const std::string& path, const FileStatus& item) {
  // Not by "..", which takes the right to enter the item.
  const std::string around = std::filesystem::path(path).replace_filename(".");
  FileStatus folder;
  if (item.isMountPoint || item.isImmutable || item.isAppendOnly ||
      Files::Status(around, folder) != kNoError || folder.isAppendOnly)
    return false;
  // The rights that count are those of the parent, since deleting an item removes an entry there.
  return !Files::IsKeptForOwner(folder, item, geteuid()) && MayWriteInto(around) &&
         Files::CheckMayTake(path) == kNoError;
}

}  // namespace

TRef<QkErrorRef> _URLGetExtendedUserAccess(QkURLRef folder, uint32_t mask, uint32_t& access) {
  if (!_QkURLIsFileURL(folder)) return ErrorAbout(folder, kEINVAL);
  const std::string path(folder->path()->utf8());
  FileStatus status;
  if (const ErrorNumber error = Files::Status(path, status)) return ErrorAbout(folder, error);
  if (status.kind != ItemKind::Folder) return ErrorAbout(folder, kENOTDIR);

  uint32_t found = MayDelete(path, status) ? uint32_t{kMayDeleteFolder} : 0;
  if (MayWriteInto(path) && Files::CheckMayAdd(path + "/") == kNoError) {
    found |= kMayAddFiles | kMayAddFolders;
    // An append-only folder takes new entries but gives none up.
    if (!status.isAppendOnly && Files::CheckMayChange(path) == kNoError)
      found |= kMayAddAndDeleteChildren;
  }
  access = found & mask;
  return nullptr;
}
