// Reads facts about items. A reader is for one piece of work, on one thread: it asks once which
// volumes there are and who the user is, and then reads any number of items.
#pragma once

#include <memory>

#include "platform/files/Files.h"
#include "platform/items/ItemFacts.h"
#include "platform/volumes/Mounts.h"

class ItemReader {
 public:
  ItemReader();

  // Adds the groups that the facts lack, but those about the folder. After an error the facts are
  // worth nothing.
  ErrorNumber read(const Files::Place& place, uint8_t groups, ItemFacts& facts);
  // The same for a caller that has just read the status.
  ErrorNumber read(const Files::Place& place, const FileStatus& status, uint8_t groups,
                   ItemFacts& facts);
  // Adds those about the folder.
  ErrorNumber readFolder(const Files::Place& folder, ItemFacts& facts);

 private:
  const Mount& mountOf(const FileStatus& status);
  void takeStatus(const FileStatus& status, const Mount& mount, ItemFacts& facts) const;

  std::shared_ptr<const MountTable> fMounts;
  const uid_t fUser;
};

// The identifier of an item: its inode, mixed with the birth time, because a new item may get the
// inode of a deleted one, and with the device where a volume consists of several.
uint64_t ItemIdentifier(const FileStatus& status, const Mount& mount);
