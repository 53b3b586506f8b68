/*
 * Builds the ordered list of data folders, with the user's own first and without duplicates.
 */
#include "platform/system/DataFolders.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <string_view>

std::vector<std::string> DataFolders() {
  const char* const variable = std::getenv("XDG_DATA_DIRS");
  const std::string_view list = variable && *variable ? variable : "/usr/local/share:/usr/share";
  std::vector<std::string> folders = {UserDataFolder()};
  for (const auto part : std::views::split(list, ':')) {
    std::string folder(part.begin(), part.end());
    // Empty and relative parts are dropped: "/a::b:/a" adds just "/a".
    if (folder.starts_with('/') && std::ranges::find(folders, folder) == folders.end())
      folders.push_back(std::move(folder));
  }
  return folders;
}
