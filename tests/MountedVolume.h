// A volume of its own, in an image file, mounted for the time of a test. Needs root: the test that
// has one belongs to a suite whose name ends in "AsRoot", and skips itself when IsMounted is false.
#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "tests/TemporaryFolder.h"

class MountedVolume {
 public:
  // The size is that of the image. Its blocks take space only once they are written.
  MountedVolume(const std::string& makeFileSystem, const std::string& options, uintmax_t size) {
    if (geteuid() != 0) return;
    const std::string image = fFolder.Write("image");
    std::filesystem::resize_file(image, size);
    fPath = fFolder.MakeFolder("volume");
    fIsMounted = Run(makeFileSystem + " " + image) &&
                 Run("mount -o loop," + options + " " + image + " " + fPath);
  }
  ~MountedVolume() {
    if (fIsMounted) Run("umount " + fPath);
  }

  bool IsMounted() const { return fIsMounted; }
  const std::string& Path() const { return fPath; }

 private:
  static bool Run(const std::string& command) {
    return std::system((command + " >/dev/null 2>&1").c_str()) == 0;
  }

  TemporaryFolder fFolder;
  std::string fPath;
  bool fIsMounted = false;
};
