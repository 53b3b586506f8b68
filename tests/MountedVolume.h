// A volume of its own, mounted for the time of a test. Needs root: the test that has one belongs to
// a suite whose name ends in "AsRoot", and skips itself when IsMounted is false.
#pragma once

#include <sys/mount.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "tests/TemporaryFolder.h"

// Whether no other process sees what this one mounts. Only then may a test cover /dev or /run.
inline bool gMountsArePrivate = false;

class MountedVolume {
 public:
  // In memory. The options are those of tmpfs.
  explicit MountedVolume(const std::string& options = "size=4m") {
    fIsMounted = mount("memory", fPath.c_str(), "tmpfs", 0, options.c_str()) == 0;
  }
  // In memory, without extended attributes.
  struct WithoutAttributes {};
  explicit MountedVolume(WithoutAttributes) {
    fIsMounted = mount("memory", fPath.c_str(), "ramfs", 0, "") == 0;
  }
  // In an image file of that size, whose blocks take space only once they are written.
  MountedVolume(const std::string& makeFileSystem, const std::string& options, uintmax_t size) {
    if (geteuid() != 0) return;
    const std::string image = fFolder.Write("image");
    std::filesystem::resize_file(image, size);
    fIsMounted = Run(makeFileSystem + " " + image) &&
                 Run("mount -o loop," + options + " " + image + " " + fPath);
  }
  ~MountedVolume() { Unmount(); }

  bool IsMounted() const { return fIsMounted; }
  const std::string& Path() const { return fPath; }
  std::string Path(const std::string& name) const { return fPath + "/" + name; }

  // As if it were pulled out: whoever has something open there is not asked.
  void Unmount() {
    if (fIsMounted) umount2(fPath.c_str(), MNT_DETACH);
    fIsMounted = false;
  }

  static bool Run(const std::string& command) {
    return std::system((command + " >/dev/null 2>&1").c_str()) == 0;
  }

 private:
  TemporaryFolder fFolder;
  const std::string fPath = fFolder.MakeFolder("volume");
  bool fIsMounted = false;
};
