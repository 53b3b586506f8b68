// Where the desktop keeps shared data, such as the MIME database and icon themes.
#pragma once

#include <string>
#include <vector>

// $XDG_DATA_HOME, else ".local/share" in the home folder.
std::string UserDataFolder();

// That folder, then those of $XDG_DATA_DIRS. An earlier one overrides a later one.
std::vector<std::string> DataFolders();
