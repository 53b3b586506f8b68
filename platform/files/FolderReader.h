// Lists a folder.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

struct FolderEntry {
  std::string name;  // the bytes on the disk
  uint64_t inode;
  std::optional<ItemKind> kind;  // not every volume tells; Files::Status always does
};

namespace Files {

// The whole level at once, so that items may be removed while the caller walks through it.
ErrorNumber ReadFolder(int folder, std::vector<FolderEntry>& entries);

}  // namespace Files
