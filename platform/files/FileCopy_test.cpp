/*
 * Checks copying, cloning and moving on real files: what reaches the copy, which error comes back
 * and what is left after a failure. The basic fixture works in a temporary folder. Two others need
 * a mounted volume and skip their tests where the user may not mount one: a tmpfs inside the
 * source tree stands for another volume and a full one, and a btrfs volume shows whether two files
 * share their data.
 */
#include "platform/files/FileCopy.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <random>

#include "platform/files/CopiedItems.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FileData.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/RawAttributes.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;

class FileCopyTest : public testing::Test {
 protected:
  std::string At(const std::string& name) { return fFolder.Path(name); }
  FileStatus StatusOf(const std::string& name) {
    FileStatus status;
    EXPECT_EQ(Status(At(name), status), kNoError) << name;
    return status;
  }

  TemporaryFolder fFolder;
  // Lies before 1970 and has a fraction of a second, so a copy that loses the sign or the
  // nanoseconds is noticed.
  const FileTime fLongAgo = {-1'000'000'000, 123'456'789};
};

TEST_F(FileCopyTest, ACopyHasEverythingOfItsSource) {
  const uint8_t value[] = {1, 2, 3};
  // The byte 0xFF cannot occur in UTF-8, so the name must be passed on as plain bytes.
  const std::string source = fFolder.Write("a \xFF", "text");
  const bool hasAttributes = WriteAttribute(source, "name", value) == kNoError;
  ASSERT_EQ(chmod(source.c_str(), 0640), 0);
  ASSERT_EQ(SetTimes(source, fLongAgo, fLongAgo), kNoError);

  ASSERT_EQ(CopyFile(source, At("copy"), Ownership::Keep), kNoError);
  EXPECT_EQ(fFolder.Read("copy"), "text");
  EXPECT_EQ(StatusOf("copy").permissions, 0640u);
  EXPECT_EQ(StatusOf("copy").modified, fLongAgo);
  std::vector<uint8_t> copied;
  // Where the volume refused the attribute for the source, the copy must lack it as well.
  EXPECT_EQ(ReadAttribute(At("copy"), "name", copied) == kNoError, hasAttributes);
}

TEST_F(FileCopyTest, OnlyAMoveTakesTheItemRecordAlong) {
  const std::string source = fFolder.Write("a");
  const uint8_t record[] = {1};
  if (WriteRawAttribute(source, kItemRecordName, record) == kENOTSUP) GTEST_SKIP();
  // CopyFile defaults to Fidelity::Ordinary and leaves the record out, while CopyTree copies as
  // for a move and takes it along.
  ASSERT_EQ(CopyFile(source, At("copy"), Ownership::Keep), kNoError);
  ASSERT_EQ(CopyTree(source, At("moved")), kNoError);
  size_t size = 0;
  EXPECT_EQ(RawAttributeSize(At("copy"), kItemRecordName, size), kENOATTR);
  EXPECT_EQ(RawAttributeSize(At("moved"), kItemRecordName, size), kNoError);
}

TEST_F(FileCopyTest, NothingIsReplacedAndNoPartIsLeft) {
  fFolder.Write("a", "a");
  fFolder.Write("b", "b");
  EXPECT_EQ(CopyFile(At("a"), At("b"), Ownership::Keep), kEEXIST);
  EXPECT_EQ(CopyTree(At("a"), At("b")), kEEXIST);
  EXPECT_EQ(fFolder.Read("b"), "b");

  // Fails where the volume cannot share data, so both outcomes are accepted: a complete clone or
  // no file at all.
  const ErrorNumber error = CloneFile(At("a"), At("clone"), Ownership::Keep);
  if (error != kNoError)
    EXPECT_FALSE(fFolder.Has("clone"));
  else
    EXPECT_EQ(fFolder.Read("clone"), "a");
}

TEST_F(FileCopyTest, ANewOwnerRunsNoProgramAsItself) {
  const std::string program = fFolder.Write("program");
  // 06755 is 0755 with the set-user-ID and set-group-ID bits, which a copy for a new owner must
  // lose.
  ASSERT_EQ(chmod(program.c_str(), 06755), 0);
  ASSERT_EQ(CopyFile(program, At("copy"), Ownership::New), kNoError);
  EXPECT_EQ(StatusOf("copy").permissions, 0755u);
}

TEST_F(FileCopyTest, TreesAreCopiedWithEveryKindOfItem) {
  fFolder.MakeFolder("tree/locked");
  fFolder.Write("tree/locked/file", "text");
  fFolder.MakeLink("tree/link", "/nowhere");
  ASSERT_EQ(MakePipe(At("tree/pipe"), 0600), kNoError);
  ASSERT_EQ(MakeSocket(At("tree/socket"), 0600), kNoError);
  // 0500 forbids an ordinary user to add items to the folder. The copy can therefore get these
  // permissions only after it has been filled.
  ASSERT_EQ(chmod(At("tree/locked").c_str(), 0500), 0);
  // Set last, because making an item in a folder changes the folder's modification date.
  ASSERT_EQ(SetTimes(At("tree"), fLongAgo, fLongAgo), kNoError);

  ASSERT_EQ(CopyTree(At("tree"), At("copy")), kNoError);
  EXPECT_EQ(fFolder.Read("copy/locked/file"), "text");
  EXPECT_EQ(StatusOf("copy/locked").permissions, 0500u);
  EXPECT_EQ(StatusOf("copy/link").kind, ItemKind::Link);
  EXPECT_EQ(StatusOf("copy/pipe").kind, ItemKind::Pipe);
  EXPECT_EQ(StatusOf("copy/socket").kind, ItemKind::Socket);
  EXPECT_EQ(StatusOf("copy").modified, fLongAgo);
}

TEST_F(FileCopyTest, TellsWhatWasCopied) {
  fFolder.MakeFolder("tree");
  fFolder.Write("tree/same", "text");
  fFolder.Write("tree/changed", "text");
  CopiedItems copied;
  ASSERT_EQ(CopyTree(At("tree"), At("copy"), &copied), kNoError);
  fFolder.Write("tree/new");
  ASSERT_EQ(SetTimes(At("tree/changed"), fLongAgo, fLongAgo), kNoError);
  // The recorded paths begin with a slash at the root of the tree. The status is read at the time
  // of the question, so an item that was altered after the copy no longer matches.
  const auto isCopied = [&](const std::string& name) {
    return copied.has("/" + name, StatusOf("tree/" + name));
  };
  EXPECT_TRUE(isCopied("same"));
  EXPECT_FALSE(isCopied("changed"));
  EXPECT_FALSE(isCopied("new"));
}

TEST_F(FileCopyTest, ATreeThatCannotBeReadLeavesNoCopy) {
  if (geteuid() == 0) GTEST_SKIP() << "root reads everything";
  fFolder.MakeFolder("tree/locked");
  fFolder.Write("tree/locked/file");
  fFolder.Write("tree/secret");
  // The copy may already hold a folder without write permission when the unreadable file stops the
  // work. It must be removed completely all the same.
  ASSERT_EQ(chmod(At("tree/locked").c_str(), 0500), 0);
  ASSERT_EQ(chmod(At("tree/secret").c_str(), 0), 0);
  EXPECT_EQ(CopyTree(At("tree"), At("copy")), kEACCES);
  EXPECT_FALSE(fFolder.Has("copy"));
  EXPECT_TRUE(fFolder.Has("tree/locked/file"));
}

TEST_F(FileCopyTest, AFolderThatTakesThePlaceOfTheCopyIsLeftAlone) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  for (const char* folder : {"tree", "other"}) fFolder.MakeFolder(folder);
  // Both folders hold an item "a". After the swap the copying meets a file that it did not make,
  // and its cleanup must not take that folder for its own.
  fFolder.Write("tree/a");
  fFolder.Write("other/a", "precious");
  // Runs at the openat calls made during the copying. As soon as the copy exists and is still
  // empty, rename can put "other" in its place. Later calls find no "other" to rename and change
  // nothing.
  const auto swapOnceMade = [&] {
    if (fFolder.Has("copy")) rename(At("other").c_str(), At("copy").c_str());
    return kLetCallPass;
  };
  InterceptCalls({SYS_openat}, swapOnceMade,
                 [&] { EXPECT_EQ(CopyTree(At("tree"), At("copy")), kEEXIST); });
  EXPECT_EQ(fFolder.Read("copy/a"), "precious");
}

// A copy inside its own source would become part of what is still to be copied.
TEST_F(FileCopyTest, AFolderIsNotCopiedIntoItself) {
  fFolder.MakeFolder("tree");
  EXPECT_EQ(CopyTree(At("tree"), At("tree/copy")), kEINVAL);
  EXPECT_FALSE(fFolder.Has("tree/copy"));
}

// A file system of its own, mounted for the time of a test.
class FileCopyAsRoot : public FileCopyTest {
 protected:
  void SetUp() override {
    fFolder.MakeFolder("tree/mounted");
    if (mount("none", At("tree/mounted").c_str(), "tmpfs", 0, "size=1m") != 0)
      GTEST_SKIP() << "this user may not mount anything";
    fIsMounted = true;
  }
  void TearDown() override {
    if (fIsMounted) umount(At("tree/mounted").c_str());
  }

  // TearDown runs even when SetUp skipped the test, so it has to know whether there is anything to
  // unmount.
  bool fIsMounted = false;
};

TEST_F(FileCopyAsRoot, AVolumeInsideATreeIsAnError) {
  EXPECT_EQ(CopyTree(At("tree"), At("copy")), kEXDEV);
  EXPECT_FALSE(fFolder.Has("copy"));
}

TEST_F(FileCopyAsRoot, AFullVolumeKeepsNoPartOfACopy) {
  // These 2,000,000 bytes exceed the 1,048,576 of the tmpfs, so space runs out while the copy is
  // being written.
  fFolder.Write("large", std::string(2'000'000, 'x'));
  EXPECT_EQ(CopyFile(At("large"), At("tree/mounted/copy"), Ownership::Keep), kENOSPC);
  EXPECT_FALSE(fFolder.Has("tree/mounted/copy"));
}

TEST_F(FileCopyAsRoot, AnItemIsNotRenamedToAnotherVolume) {
  fFolder.Write("a");
  EXPECT_EQ(RenameWithoutReplacing(At("a"), At("tree/mounted/a")), kEXDEV);
  EXPECT_TRUE(fFolder.Has("a"));
}

// btrfs, where files can share their data.
class CloneAsRoot : public testing::Test {
 protected:
  void SetUp() override {
    if (!fVolume.IsMounted()) GTEST_SKIP() << "this user may not mount anything";
  }

  std::vector<FileExtent> Extents(const std::string& path) {
    OpenFile file;
    EXPECT_EQ(Open(path, {}, file), kNoError);
    std::vector<FileExtent> extents;
    EXPECT_EQ(ReadExtents(file.descriptor(), extents), kNoError);
    return extents;
  }

  // Compression is on, so the contents that a test writes decide whether its extents have a device
  // offset that can be compared.
  MountedVolume fVolume{"mkfs.btrfs", "compress=zstd", 150'000'000};
};

TEST_F(CloneAsRoot, SharesItsDataUntilItChanges) {
  const TemporaryFolder folder(fVolume.Path());
  std::string noise(1'000'000, 0);  // which cannot be compressed
  // The default seed gives the same bytes in each run.
  std::minstd_rand random;
  for (char& byte : noise) byte = static_cast<char>(random() >> 8);
  const std::string source = folder.Write("a", noise);
  const std::string clone = folder.Path("clone");
  ASSERT_EQ(CloneFile(source, clone, Ownership::Keep), kNoError);
  EXPECT_TRUE(folder.Read("clone") == noise);
  EXPECT_EQ(Extents(clone)[0].deviceOffset, Extents(source)[0].deviceOffset);

  OpenFile file;
  ASSERT_EQ(Open(clone, {.access = Access::Write}, file), kNoError);
  const uint8_t byte[] = {0};
  ASSERT_EQ(Write(file.descriptor(), 0, byte), kNoError);
  // Writing one byte made btrfs store that part of the clone at a new place, while the source
  // keeps the old one.
  EXPECT_NE(Extents(clone)[0].deviceOffset, Extents(source)[0].deviceOffset);
  EXPECT_TRUE(folder.Read("a") == noise);
}

TEST_F(CloneAsRoot, CompressedDataHasNoPlaceToCompare) {
  const TemporaryFolder folder(fVolume.Path());
  const std::string source = folder.Write("a", std::string(1'000'000, 'a'));
  const std::string clone = folder.Path("clone");
  ASSERT_EQ(CloneFile(source, clone, Ownership::Keep), kNoError);
  // The data is shared here too, but compressed extents get a fresh number whenever they are read,
  // so the offsets differ nonetheless.
  EXPECT_NE(Extents(clone)[0].deviceOffset, Extents(source)[0].deviceOffset);

  // It takes less space than it is long, like a file with holes.
  ASSERT_EQ(CopyFile(source, folder.Path("copy"), Ownership::Keep), kNoError);
  EXPECT_TRUE(folder.Read("copy") == folder.Read("a"));
}

}  // namespace
