// The processes of this machine, as far as this user may look into them.
#pragma once

#include <string>
#include <vector>

#include "platform/files/Files.h"

namespace Files {

// The folder that the machine shows for each process, "/proc/123".
std::vector<std::string> ProcessFolders();

// What a link of the machine's own says, such as "/proc/123/exe". Empty when it may not be read.
std::string TargetOf(const std::string& link);

// The path of an item without any link in it, as those links spell it.
ErrorNumber ReadRealPath(const Place& place, std::string& path);

}  // namespace Files

// Whether a program runs that is this file, or that stands in this folder.
bool IsApplicationRunning(const Files::Place& application);
