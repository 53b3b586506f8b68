// Where the desktop keeps shared data, such as the MIME database and icon themes.
#pragma once

#include <string>
#include <vector>

#include "platform/system/BaseFolders.h"

// The user's data folder, then those of $XDG_DATA_DIRS. An earlier one overrides a later one.
std::vector<std::string> DataFolders();
