/*
 * Checks extents, kept space, holes and copying, once in /tmp and once in the shared memory of
 * /dev/shm. The fixture keeps its files open until the test ends, so the tests can work with plain
 * descriptors. Its helper for reading extents also verifies that the list has no gaps and ends at
 * the file's size.
 */
#include "platform/files/FileData.h"

#include <gtest/gtest.h>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;

constexpr uint64_t kMiB = 1024 * 1024;

// Runs on a disk and in memory, where the machine tells less of a file.
class FileDataTest : public testing::TestWithParam<const char*> {
 protected:
  // The descriptor belongs to fFiles and stays valid when the vector grows, since the elements are
  // moved.
  int Make(const std::string& name) {
    fFiles.emplace_back();
    EXPECT_EQ(Open(fFolder.Path(name), {.access = Access::ReadWrite, .creation = Creation::New},
                   fFiles.back()),
              kNoError);
    return fFiles.back().descriptor();
  }

  void Put(int file, uint64_t offset, const std::string& text) {
    EXPECT_EQ(Write(file, offset, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}),
              kNoError);
  }

  // Data in the fourth and in the last MiB of ten, the end unaligned.
  int MakeSparse(const std::string& name) {
    const int file = Make(name);
    Put(file, 3 * kMiB, std::string(kMiB, 'a'));
    Put(file, 9 * kMiB, std::string(kMiB - 7, 'b'));
    return file;
  }

  std::vector<FileExtent> Extents(int file) {
    std::vector<FileExtent> extents;
    EXPECT_EQ(ReadExtents(file, extents), kNoError);
    uint64_t end = 0;
    for (const FileExtent& extent : extents) {
      EXPECT_EQ(extent.fileOffset, end);
      EXPECT_GT(extent.length, 0u);
      end += extent.length;
    }
    FileStatus status;
    EXPECT_EQ(Status(file, status), kNoError);
    EXPECT_EQ(end, status.size);
    return extents;
  }

  uint64_t AllocatedSize(int file) {
    FileStatus status;
    EXPECT_EQ(Status(file, status), kNoError);
    return status.allocatedSize;
  }

  TemporaryFolder fFolder{GetParam()};
  std::vector<OpenFile> fFiles;
};
INSTANTIATE_TEST_SUITE_P(On, FileDataTest, testing::Values("/tmp", "/dev/shm"),
                         [](const auto& test) { return test.index == 0 ? "Disk" : "Memory"; });

TEST_P(FileDataTest, ExtentsCoverTheFileWithDataAndHoles) {
  const int file = MakeSparse("a");
  uint64_t data = 0;
  for (const FileExtent& extent : Extents(file)) {
    if (!extent.isHole()) data += extent.length;
  }
  // One full MiB and one that is 7 bytes short. Extents end at the file's size, even where the
  // device stores whole blocks.
  EXPECT_EQ(data, 2 * kMiB - 7);
  EXPECT_TRUE(Extents(Make("empty")).empty());
}

TEST_P(FileDataTest, SpaceThatWasOnlyKeptIsAHole) {
  const int file = Make("a");
  if (Preallocate(file, 2 * kMiB) == kENOTSUP) GTEST_SKIP() << "no space can be kept here";
  EXPECT_GE(AllocatedSize(file), 2 * kMiB);
  // The file now ends at 1 MiB + 4 bytes. The kept space before the text is unwritten and must be
  // listed as a hole, and what is kept behind the end must not be listed.
  Put(file, kMiB, "text");
  EXPECT_TRUE(Extents(file).front().isHole());
  EXPECT_FALSE(Extents(file).back().isHole());
}

TEST_P(FileDataTest, ManyExtentsAreAllListed) {
  const int file = Make("a");
  // One byte every 16 KiB gives 700 pieces of data with 699 holes between them, 1399 extents in
  // all. That is more than the 256 that ReadExtents asks for at a time.
  for (uint64_t i = 0; i < 700; ++i) Put(file, i * 16384, "x");
  EXPECT_GE(Extents(file).size(), 2 * 700u - 1);
}

TEST_P(FileDataTest, DifferentFilesShareNoPlace) {
  const int a = Make("a");
  const int b = Make("b");
  Put(a, 0, "same");
  Put(b, 0, "same");
  EXPECT_NE(Extents(a)[0].deviceOffset, Extents(b)[0].deviceOffset);
}

TEST_P(FileDataTest, CopiesKeepDataAndHoles) {
  const int copy = Make("copy");
  ASSERT_EQ(CopyData(MakeSparse("a"), copy), kNoError);
  EXPECT_TRUE(fFolder.Read("copy") == fFolder.Read("a"));
  // The source has about 2 MiB of data in a length of 10 MiB, so less than 3 MiB means that the
  // holes were kept.
  EXPECT_LT(AllocatedSize(copy), 3 * kMiB);

  const int end = Make("end");
  // Nothing but a hole, so no data is written and the copy gets its length from SetSize alone.
  ASSERT_EQ(SetSize(end, kMiB), kNoError);
  const int copyOfEnd = Make("copyOfEnd");
  ASSERT_EQ(CopyData(end, copyOfEnd), kNoError);
  EXPECT_EQ(fFolder.Read("copyOfEnd").size(), kMiB);
}

TEST_P(FileDataTest, CopiesFilesThatSeemEmpty) {
  // The kernel makes up the contents as they are read and reports a size of 0, so the copying
  // cannot go by the size.
  OpenFile version;
  ASSERT_EQ(Open("/proc/version", {}, version), kNoError);
  ASSERT_EQ(CopyData(version.descriptor(), Make("copy")), kNoError);
  EXPECT_NE(fFolder.Read("copy"), "");
}

TEST_P(FileDataTest, APunchedRangeReadsAsZeros) {
  const int file = MakeSparse("a");
  const uint64_t before = AllocatedSize(file);
  ASSERT_EQ(PunchHole(file, 3 * kMiB, kMiB), kNoError);
  EXPECT_EQ(fFolder.Read("a").find('a'), std::string::npos);
  EXPECT_LT(AllocatedSize(file), before);
}

}  // namespace
