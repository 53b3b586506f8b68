#include "platform/system/DataFolders.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <string_view>

#include "platform/system/HomeDirectory.h"

std::string UserDataFolder() {
  const char* const folder = std::getenv("XDG_DATA_HOME");
  if (folder && *folder == '/') return folder;
  return std::string(ZvHomeDirectory()->utf8()) + "/.local/share";
}

std::vector<std::string> DataFolders() {
  const char* const variable = std::getenv("XDG_DATA_DIRS");
  const std::string_view list = variable && *variable ? variable : "/usr/local/share:/usr/share";
  std::vector<std::string> folders = {UserDataFolder()};
  for (const auto part : std::views::split(list, ':')) {
    std::string folder(part.begin(), part.end());
    if (folder.starts_with('/') && std::ranges::find(folders, folder) == folders.end())
      folders.push_back(std::move(folder));
  }
  return folders;
}
