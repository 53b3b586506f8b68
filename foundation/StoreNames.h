// The files in which a folder keeps its property store. They are no items of the user's.
#pragma once

#include <string_view>

inline constexpr char kStoreFileName[] = ".VK_Store";
// Stands in the folder while the store is written, or after its writer was killed. Listings for
// clients leave it out, and changes of it are no news.
inline constexpr char kStoreDraftName[] = ".VK_Store.draft";

inline bool IsStoreFile(std::string_view name) {
  return name == kStoreFileName || name == kStoreDraftName;
}
