/*
 * Runs the calls of Files against real items in a temporary folder and checks both the error
 * returned and what is then on the disk. Most tests set up the folder, make one call through a
 * path or a descriptor, and compare. Two race a second thread against the opening, to show when it
 * must wait and when it must not. One forks, because it has to close standard descriptors that the
 * test runner itself needs.
 */
#include "platform/files/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

#include "platform/files/FileStatus.h"
#include "platform/objects/String.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;

class FilesTest : public testing::Test {
 protected:
  // For tests that want only the error. The descriptor belongs to a local object, so no test can
  // go on to use the file.
  ErrorNumber TryOpen(const std::string& path, const OpenHow& how = {}) {
    OpenFile file;
    return Open(path, how, file);
  }

  // The framework builds a new fixture for each test, so no test sees the items of another.
  TemporaryFolder fFolder;
};

TEST_F(FilesTest, NewFilesNeverReplaceAnything) {
  fFolder.Write("a", "old");
  fFolder.MakeLink("dangling", "nowhere");
  EXPECT_EQ(TryOpen(fFolder.Path("a"), {.access = Access::Write, .creation = Creation::New}),
            kEEXIST);
  // Even with Follow, a link that leads nowhere counts as an item in the way. Creating through it
  // would make "nowhere", which the last check rules out.
  EXPECT_EQ(TryOpen(fFolder.Path("dangling"),
                    {.access = Access::Write, .creation = Creation::New, .links = Links::Follow}),
            kEEXIST);
  EXPECT_EQ(fFolder.Read("a"), "old");
  EXPECT_FALSE(fFolder.Has("nowhere"));
}

TEST_F(FilesTest, LinksAreFollowedAsFarAsAllowed) {
  fFolder.MakeFolder("folder");
  fFolder.Write("folder/file");
  const std::string last = fFolder.MakeLink("last", "folder/file");
  fFolder.MakeLink("middle", "folder");
  const std::string middle = fFolder.Path("middle/file");

  EXPECT_EQ(TryOpen(last, {.links = Links::Follow}), kNoError);
  EXPECT_EQ(TryOpen(last, {.links = Links::RefuseLast}), kELOOP);
  // RefuseLast looks at the last part of the path alone, so the link "middle" on the way there is
  // still followed.
  EXPECT_EQ(TryOpen(middle, {.links = Links::RefuseLast}), kNoError);
  EXPECT_EQ(TryOpen(middle, {.links = Links::RefuseAny}), kELOOP);
  EXPECT_EQ(TryOpen(fFolder.Path("folder/file"), {.links = Links::RefuseAny}), kNoError);
}

TEST_F(FilesTest, APipeThatTakesThePlaceOfAFileIsNotWaitedFor) {
  const std::string path = fFolder.Write("a"), other = fFolder.Path("b");
  ASSERT_EQ(mkfifo(other.c_str(), 0600), 0);
  const std::jthread swapper([&](std::stop_token stop) {
    while (!stop.stop_requested())
      renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, other.c_str(), RENAME_EXCHANGE);
  });
  // The exchange is atomic, so the path always holds one of the two items, and a look before the
  // opening proves nothing about what is then opened. Nobody opens the pipe's other end: an
  // opening that waited for it would hang the test. Many rounds are needed to hit the moment
  // between two calls.
  for (int round = 0; round < 50'000; ++round) {
    OpenFile file;
    if (OpenRegularFile(path, Access::Read, Links::RefuseLast, file) == kEINVAL) continue;
    FileStatus status;
    // Asks the descriptor, since the path may lead to the other item by now. This also fails if
    // the opening ended in any error but EINVAL.
    ASSERT_EQ(Status(file.descriptor(), status), kNoError);
    ASSERT_EQ(status.kind, ItemKind::File);
  }
}

TEST_F(FilesTest, ALeaseOnARegularFileIsWaitedFor) {
  const std::string path = fFolder.Write("a");
  OpenFile held;
  ASSERT_EQ(Open(path, {}, held), kNoError);
  // A broken lease is announced with SIGIO unless another signal is set, and that would end the
  // process. SIGURG is ignored by default.
  fcntl(held.descriptor(), F_SETSIG, SIGURG);
  if (fcntl(held.descriptor(), F_SETLEASE, F_WRLCK) != 0) GTEST_SKIP() << "no leases here";
  // F_GETLEASE tells F_WRLCK until another opening conflicts with the lease. Only then does this
  // thread give it up, so the opening below meets the lease and has to outlast it.
  const std::jthread holder([&] {
    while (fcntl(held.descriptor(), F_GETLEASE) == F_WRLCK) std::this_thread::yield();
    fcntl(held.descriptor(), F_SETLEASE, F_UNLCK);
  });
  OpenFile file;
  EXPECT_EQ(OpenRegularFile(path, Access::Read, Links::RefuseLast, file), kNoError);
}

TEST_F(FilesTest, ALockedFileIsRefusedAtOnce) {
  const std::string path = fFolder.Write("a");
  OpenFile holder;
  ASSERT_EQ(Open(path, {.lock = Lock::Exclusive}, holder), kNoError);
  EXPECT_EQ(TryOpen(path, {.lock = Lock::Exclusive}), kEAGAIN);
  // The lock is advisory: an opening that asks for none is not hindered.
  EXPECT_EQ(TryOpen(path), kNoError);
  holder.close();
  EXPECT_EQ(TryOpen(path, {.lock = Lock::Exclusive}), kNoError);
}

TEST_F(FilesTest, WhatTheHostPrintsNeverEndsUpInOurFile) {
  const std::string path = fFolder.Write("a");
  const pid_t child = fork();
  // With 0 and 2 closed, a plain open would return 0. The child therefore checks that the file got
  // a number above 2 and, with dup, that 0 was left free again. Its exit code carries the result,
  // as a failed expectation in the child would not reach the parent.
  if (child == 0) {
    close(0);
    close(2);
    OpenFile file;
    _exit(Open(path, {}, file) == kNoError && file.descriptor() > 2 && dup(1) == 0 ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST_F(FilesTest, NamesKeepTheirBytes) {
  // The byte FF occurs in no UTF-8 text, so a path that was converted with replacement would miss
  // the file.
  const std::string name = "not \xFF utf-8";
  fFolder.Write(name, "text");
  const TRef<ZvString*> path = ZvString::withFileName(fFolder.Path(name));
  FileStatus status;
  ASSERT_EQ(Status(*path, status), kNoError);
  EXPECT_EQ(status.size, 4u);
}

TEST_F(FilesTest, ANameThatIsNoneLeadsNowhere) {
  fFolder.Write("a");
  OpenFile folder;
  ASSERT_EQ(OpenFolder(fFolder.Path(), Links::RefuseLast, folder), kNoError);
  FileStatus status;
  EXPECT_EQ(Status({folder.descriptor(), "a"}, status), kNoError);
  // Each of these would reach something if passed on: "." the folder itself, ".." the one around
  // it, "/etc" a place outside, since an absolute path ignores the descriptor. "a\0b" would be cut
  // to "a", which exists.
  for (const std::string& name : {std::string(), std::string("."), std::string(".."),
                                  std::string("/etc"), std::string("a\0b", 3)}) {
    EXPECT_EQ(Status({folder.descriptor(), name}, status), kENOENT) << name;
  }
  EXPECT_EQ(Status(fFolder.Path(std::string("a\0b", 3)), status), kENOENT);
}

TEST_F(FilesTest, StatusIsOfTheItemItself) {
  fFolder.Write("file", "text");
  const std::string link = fFolder.MakeLink("link", "file");
  FileStatus status;
  ASSERT_EQ(Status(link, status), kNoError);
  EXPECT_EQ(status.kind, ItemKind::Link);
  ASSERT_EQ(TargetStatus(link, status), kNoError);
  EXPECT_EQ(status.kind, ItemKind::File);
  ASSERT_EQ(Status("/proc", status), kNoError);
  EXPECT_TRUE(status.isMountPoint);
}

TEST_F(FilesTest, ReadsAndWritesWhereAsked) {
  OpenFile file;
  ASSERT_EQ(Open(fFolder.Path("a"), {.access = Access::ReadWrite, .creation = Creation::New}, file),
            kNoError);
  const uint8_t bytes[] = {'a', 'b', 'c'};
  // Writing three bytes at offset 2 of an empty file leaves a gap that reads as two zero bytes,
  // five in all. Reading from 3 then finds two bytes, although the buffer has room for eight.
  ASSERT_EQ(Write(file.descriptor(), 2, bytes), kNoError);
  EXPECT_EQ(fFolder.Read("a"), std::string("\0\0abc", 5));

  uint8_t buffer[8];
  size_t count = 0;
  ASSERT_EQ(Read(file.descriptor(), 3, buffer, count), kNoError);
  EXPECT_EQ(std::string(buffer, buffer + count), "bc");

  ASSERT_EQ(SetSize(file.descriptor(), 1), kNoError);
  EXPECT_EQ(fFolder.Read("a"), std::string(1, '\0'));
  EXPECT_EQ(Sync(file.descriptor()), kNoError);
}

TEST_F(FilesTest, AFullDiskIsReported) {
  OpenFile full;
  // This device answers each write with ENOSPC, so no disk has to be filled.
  ASSERT_EQ(Open("/dev/full", {.access = Access::Write}, full), kNoError);
  const uint8_t byte[] = {1};
  EXPECT_EQ(Write(full.descriptor(), 0, byte), kENOSPC);
}

}  // namespace
