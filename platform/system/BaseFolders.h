// Where the user's programs keep their files, by the XDG base directory rules. The paths are the
// bytes on the disk, and the folders need not exist.
#pragma once

#include <string>

std::string UserConfigurationFolder();  // $XDG_CONFIG_HOME, else ~/.config
std::string UserDataFolder();           // $XDG_DATA_HOME, else ~/.local/share
