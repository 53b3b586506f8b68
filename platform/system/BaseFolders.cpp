/*
 * Works out the base folders from the environment, falling back to fixed places when a variable is
 * of no use.
 */
#include "platform/system/BaseFolders.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <string_view>

#include "platform/system/HomeDirectory.h"

namespace {

std::string FolderIn(const char* variable, const char* belowHome) {
  const char* const folder = std::getenv(variable);
  // An empty or relative value counts as unset.
  if (folder && folder[0] == '/') return folder;
  return std::string(ZvHomeDirectory()->utf8()) + belowHome;
}

}  // namespace

std::string UserConfigurationFolder() {
  return FolderIn("XDG_CONFIG_HOME", "/.config");
}

std::string UserDataFolder() {
  return FolderIn("XDG_DATA_HOME", "/.local/share");
}

std::vector<std::string> DataFolders() {
  const char* const variable = std::getenv("XDG_DATA_DIRS");
  const std::string_view list = variable && *variable ? variable : "/usr/local/share:/usr/share";
  std::vector<std::string> folders = {UserDataFolder()};
  for (const auto part : std::views::split(list, ':')) {
    std::string folder(part.begin(), part.end());
    // Drops empty, relative and repeated parts but keeps the order: "/b::c:/a:/b" adds "/b" and
    // then "/a".
    if (folder.starts_with('/') && std::ranges::find(folders, folder) == folders.end())
      folders.push_back(std::move(folder));
  }
  return folders;
}
