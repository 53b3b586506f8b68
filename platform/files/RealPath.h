// Where a path leads. The rules of Files.h hold, but every symlink is followed.
#pragma once

#include <string>

#include "platform/objects/ErrorNumbers.h"

namespace Files {

// The absolute path of the same item without symlinks, "." and "..". The item must exist.
ErrorNumber RealPath(const std::string& path, std::string& real);

}  // namespace Files
