/*
 * Checks renaming, linking, removing and listing on real items in a temporary folder. Most of the
 * removal tests concern RemoveUnlessOpen: a file is held open, made unreadable or opened by
 * another thread, and the answer must be EBUSY as long as it is in use. The last test fills a
 * folder and lists it twice through one descriptor.
 */
#include "platform/files/FolderChanges.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <thread>

#include "platform/files/FolderReader.h"
#include "platform/files/OpenFileList.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;

class FolderChangesTest : public testing::Test {
 protected:
  std::string At(const std::string& name) { return fFolder.Path(name); }

  TemporaryFolder fFolder;
};

TEST_F(FolderChangesTest, RenamingNeverReplaces) {
  fFolder.Write("a", "a");
  fFolder.Write("b", "b");
  EXPECT_EQ(RenameWithoutReplacing(At("a"), At("b")), kEEXIST);
  EXPECT_EQ(fFolder.Read("b"), "b");

  // Two names of one file are two items: the plain call would succeed and leave both.
  ASSERT_EQ(MakeHardLink(At("a"), At("link")), kNoError);
  // Where the volume can rename without replacing, the first answer is EEXIST. IsOneEntry then
  // finds the same item but two links, so the error stands.
  EXPECT_EQ(RenameWithoutReplacing(At("a"), At("link")), kEEXIST);

  EXPECT_EQ(RenameWithoutReplacing(At("a"), At("c")), kNoError);
  EXPECT_FALSE(fFolder.Has("a"));
  EXPECT_EQ(fFolder.Read("c"), "a");
}

TEST_F(FolderChangesTest, LongLinksAreReadWhole) {
  // ReadLink starts with 256 bytes and takes a full buffer for a cut target. It grows to 1024 and
  // then to 4096, where 4000 bytes leave room to spare.
  const std::string target(4000, 'x');
  ASSERT_EQ(MakeLink(At("link"), target), kNoError);
  std::string read;
  ASSERT_EQ(ReadLink(At("link"), read), kNoError);
  EXPECT_EQ(read, target);
  // A target with a NUL becomes an empty text, which the machine refuses, instead of a link to
  // "a".
  EXPECT_EQ(MakeLink(At("cut"), std::string("a\0b", 3)), kENOENT);
}

TEST_F(FolderChangesTest, RemovesLinksAndNotWhatTheyLeadTo) {
  fFolder.MakeFolder("folder");
  fFolder.Write("folder/file");
  fFolder.MakeLink("link", "folder");
  EXPECT_EQ(RemoveFolder(At("link")), kENOTDIR);
  EXPECT_EQ(RemoveFolder(At("folder")), kENOTEMPTY);
  EXPECT_EQ(Remove(At("link")), kNoError);
  EXPECT_TRUE(fFolder.Has("folder/file"));
}

TEST_F(FolderChangesTest, AnOpenFileIsNotRemoved) {
  const std::string path = fFolder.Write("a");
  {
    OpenFile file;
    ASSERT_EQ(Open(path, {}, file), kNoError);
    EXPECT_EQ(RemoveUnlessOpen(path), kEBUSY);
  }
  EXPECT_EQ(RemoveUnlessOpen(path), kNoError);
  EXPECT_FALSE(fFolder.Has("a"));
}

TEST_F(FolderChangesTest, AnOpenFileThatGivesNoLeaseIsNotRemovedEither) {
  const std::string path = fFolder.Write("a");
  OpenFile file;
  ASSERT_EQ(Open(path, {}, file), kNoError);
  // The descriptor stays open, but an ordinary user can no longer open the path. That the file is
  // in use must be learned without opening it.
  chmod(path.c_str(), 0);
  EXPECT_EQ(RemoveUnlessOpen(path), kEBUSY);
  // Whoever removes an item may watch it.
  ASSERT_EQ(Open(path, {.access = Access::Watch}, file), kNoError);
  EXPECT_EQ(RemoveUnlessOpen(path), kNoError);
}

TEST_F(FolderChangesTest, ALongRemovalLearnsOfFilesThatWereOpenedSinceItBegan) {
  const std::string first = fFolder.Write("a"), second = fFolder.Write("b");
  OpenFileList openFiles;
  chmod(first.c_str(), 0);
  ASSERT_EQ(RemoveUnlessOpen(first, UserLock::Respect, openFiles), kNoError);
  OpenFile file;
  // The list has already served the removal of "a", so a reading from then cannot show this
  // opening. EBUSY one second later requires a newer reading.
  ASSERT_EQ(Open(second, {}, file), kNoError);
  chmod(second.c_str(), 0);
  AdvanceClock(std::chrono::seconds(1));
  EXPECT_EQ(RemoveUnlessOpen(second, UserLock::Respect, openFiles), kEBUSY);
}

// The machine signals the remover, and the usual signal would end this process.
TEST_F(FolderChangesTest, AFileMayBeOpenedWhileItIsRemoved) {
  const std::string path = At("a");
  std::atomic<bool> done = false;
  std::thread opener([&] {
    while (!done) {
      OpenFile file;
      // The error is of no interest, as the file is missing between two rounds.
      Open(path, {}, file);
    }
  });
  for (int round = 0; round < 2000; ++round) {
    fFolder.Write("a");
    const ErrorNumber error = RemoveUnlessOpen(path);
    // Who comes first decides between the two answers. After EBUSY the file stays, and the next
    // round writes over it.
    EXPECT_TRUE(error == kNoError || error == kEBUSY) << error;
  }
  done = true;
  opener.join();
}

TEST_F(FolderChangesTest, PipesAndLinksAreRemovedAtOnce) {
  ASSERT_EQ(mkfifo(At("pipe").c_str(), 0600), 0);
  EXPECT_EQ(RemoveUnlessOpen(At("pipe")), kNoError);
  const std::string target = fFolder.Write("target");
  OpenFile file;
  ASSERT_EQ(Open(target, {}, file), kNoError);
  // The link's target is open, but it is the link that is removed, so that does not matter.
  EXPECT_EQ(RemoveUnlessOpen(fFolder.MakeLink("link", target)), kNoError);
  EXPECT_TRUE(fFolder.Has("target"));
}

TEST_F(FolderChangesTest, ListsAWholeFolder) {
  // Each entry takes 32 bytes in the machine's format, 96,032 for all 3001, so one buffer of 64 KB
  // cannot hold them and the reader must ask again.
  for (int i = 0; i < 3000; ++i) fFolder.Write("file " + std::to_string(i));
  fFolder.MakeFolder("folder \xFF");
  OpenFile folder;
  ASSERT_EQ(OpenFolder(fFolder.Path(), Links::RefuseLast, folder), kNoError);
  std::vector<FolderEntry> entries;
  // The first round leaves the descriptor at the end of the folder. The second finds 3001 entries
  // only if reading starts over and replaces the old list, not 6002.
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(ReadFolder(folder.descriptor(), entries), kNoError);
    EXPECT_EQ(entries.size(), 3001u);
  }
  const auto found = std::find_if(entries.begin(), entries.end(),
                                  [](const auto& entry) { return entry.name == "folder \xFF"; });
  ASSERT_NE(found, entries.end());
  // A volume may not tell the kind, and a missing one passes.
  EXPECT_EQ(found->kind.value_or(ItemKind::Folder), ItemKind::Folder);
}

}  // namespace
