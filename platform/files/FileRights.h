// What the user of this process may do with an item, whoever it belongs to.
#pragma once

#include <sys/types.h>

#include <optional>

#include "platform/files/Files.h"

struct FileStatus;
struct Mount;

struct ItemRights {
  bool read = false;
  bool write = false;
  bool execute = false;  // search, for a folder
  friend bool operator==(const ItemRights&, const ItemRights&) = default;
};

namespace Files {

// Asks the machine, in three calls.
ItemRights AskRights(const Place& place);

// Whether the folder's sticky bit lets only others take the item away.
bool IsKeptForOwner(const FileStatus& folder, const FileStatus& item, uid_t user);

// The same as AskRights without any call, where the permissions alone decide: nearly always for the
// user's own items. Nothing when the machine must be asked.
std::optional<ItemRights> KnownRights(const FileStatus& item, bool hasAccessList,
                                      const Mount& mount, uid_t user);

}  // namespace Files
