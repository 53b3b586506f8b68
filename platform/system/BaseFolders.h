// Where the user's programs keep their files, by the XDG base directory rules. The paths are the
// bytes on the disk, and the folders need not exist.
#pragma once

#include <string>
#include <vector>

std::string UserConfigurationFolder();  // $XDG_CONFIG_HOME, else ~/.config
std::string UserDataFolder();           // $XDG_DATA_HOME, else ~/.local/share

// Where the desktop keeps shared data, such as the MIME database and icon themes: the user's data
// folder, then those of $XDG_DATA_DIRS. An earlier one overrides a later one.
std::vector<std::string> DataFolders();
