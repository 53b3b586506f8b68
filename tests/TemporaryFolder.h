// A folder of its own for a test that works on real files. It goes with its contents.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// Makes a uniquely named folder when constructed and removes the whole tree when destroyed. The
// helpers take names relative to it, and those that create something return the full path, ready
// to be handed to the code under test.
class TemporaryFolder {
 public:
  explicit TemporaryFolder(const std::string& parent = testing::TempDir()) {
    std::string path = parent + (parent.ends_with('/') ? "" : "/") + "tamsket.XXXXXX";
    // mkdtemp fills in the six X's in place. A failure marks the test as failed but does not stop
    // it.
    if (!mkdtemp(path.data())) ADD_FAILURE() << "no folder can be made in " << parent;
    fPath = path;
  }
  ~TemporaryFolder() {
    // With an error code remove_all reports failure there instead of throwing out of a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(fPath, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::string& Path() const { return fPath; }
  std::string Path(const std::string& name) const { return fPath + "/" + name; }
  bool Has(const std::string& name) const {
    // The link itself is looked at, not its target, so a dangling link counts as present.
    return std::filesystem::exists(std::filesystem::symlink_status(Path(name)));
  }

  // Writes a file and returns its path.
  std::string Write(const std::string& name, const std::string& text = "") const {
    // The stream is a temporary and closes at the end of this statement, so the text is written
    // out before the path is returned.
    std::ofstream(Path(name), std::ios::binary | std::ios::trunc) << text;
    return Path(name);
  }
  std::string Read(const std::string& name) const {
    std::ifstream file(Path(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  std::string MakeFolder(const std::string& name) const {
    std::filesystem::create_directories(Path(name));
    return Path(name);
  }
  std::string MakeLink(const std::string& name, const std::string& target) const {
    std::filesystem::create_symlink(target, Path(name));
    return Path(name);
  }

 private:
  std::string fPath;
};
