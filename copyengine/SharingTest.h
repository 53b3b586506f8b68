// A fixture for copies on a volume whose files can share their data. Its suites need root.
#pragma once

#include <random>
#include <string>
#include <thread>
#include <vector>

#include "copyengine/CopyTest.h"
#include "copyengine/clones/Extents.h"
#include "platform/files/FileData.h"
#include "tests/MountedVolume.h"

class SharingTest : public CopyTest {
 protected:
  void SetUp() override {
    if (!fVolume.IsMounted()) GTEST_SKIP() << "this user may not mount anything";
  }

  std::string Noise(size_t length) {
    std::string noise(length, 0);
    for (char& byte : noise) byte = static_cast<char>(fRandom() >> 8);
    return noise;
  }
  void Overwrite(int file, uint64_t offset, size_t length) {
    const std::string noise = Noise(length);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(noise.data());
    EXPECT_EQ(Files::Write(file, offset, {bytes, length}), kNoError);
  }
  // Makes a file that shares the data of another, and leaves it open.
  static OpenFile Clone(const std::string& from, const std::string& to) {
    constexpr Files::OpenHow kHow = {.access = Files::Access::ReadWrite,
                                     .creation = Files::Creation::New};
    OpenFile source, copy;
    EXPECT_EQ(Files::Open(from, {}, source), kNoError) << from;
    EXPECT_EQ(Files::Open(to, kHow, copy), kNoError) << to;
    EXPECT_EQ(Files::ShareData(source.descriptor(), copy.descriptor()), kNoError);
    return copy;
  }

  static std::vector<TExtent> ExtentsOf(const std::string& path) {
    OpenFile file;
    std::vector<TExtent> extents;
    EXPECT_EQ(Files::Open(path, {}, file), kNoError) << path;
    EXPECT_EQ(Files::ReadExtents(file.descriptor(), extents), kNoError);
    return extents;
  }
  // How many bytes two files share.
  static uint64_t Shared(const std::string& a, const std::string& b) {
    return SizeOfExtents(SharedData(ExtentsOf(a), ExtentsOf(b)));
  }

  // Runs `look` on the thread that writes the copy, again and again between its steps.
  void Meanwhile(std::function<void()> look) {
    cancel = [look = std::move(look), reader = std::this_thread::get_id()] {
      if (std::this_thread::get_id() != reader) look();
      return false;
    };
  }

  std::minstd_rand fRandom;
  MountedVolume fVolume{"mkfs.btrfs -q", "noatime", 512 * 1024 * 1024};
};
