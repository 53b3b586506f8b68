// A partial path leads from a folder to an item inside it.
#pragma once

#include <string_view>

#include "platform/files/Files.h"

// False for a path that could lead out of the folder again, such as "a/../../b". Such paths come
// from attributes that anybody may have written.
inline bool IsPartialPath(std::string_view path) {
  for (size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1)) {
    if (!Files::IsItemName(path.substr(0, slash))) return false;
  }
  return Files::IsItemName(path);
}
