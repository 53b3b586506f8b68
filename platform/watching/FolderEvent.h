// The news that something happened in a folder. What it was, the folder itself has to tell.
#pragma once

#include <compare>
#include <cstdint>
#include <string>

// None of them: an item of the folder came, went or changed.
enum FolderEventFlag : uint32_t {
  kFolderMustBeRescanned = 0x1,  // with all that lies below it: not everything there is reported
  kFolderEventsWereDropped = 0x2,
  kFolderWasMountedOn = 0x40,
  kFolderWasUnmounted = 0x80,
  // A tree that began to be observed has all its watches now. Writes to the files below it were not
  // reported until then.
  kFolderTreeIsWatched = 0x100,
};

struct FolderEvent {
  std::string path;  // as the disk has it, with "/" at its end
  uint32_t flags = 0;
  friend auto operator<=>(const FolderEvent&, const FolderEvent&) = default;
};

inline std::string AsFolderPath(std::string path) {
  if (!path.ends_with('/')) path.push_back('/');
  return path;
}
