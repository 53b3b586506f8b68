#include "platform/system/BaseFolders.h"

#include <cstdlib>

#include "platform/system/HomeDirectory.h"

namespace {

std::string FolderIn(const char* variable, const char* belowHome) {
  const char* const folder = std::getenv(variable);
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
