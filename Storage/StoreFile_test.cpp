/*
 * Drives TStoreFile against real files in temporary folders. The fixture's Store pairs a
 * TStoreFile with a list of its own, so two of them on one folder behave like two programs that
 * know nothing of each other's edits. Most tests edit a list, flush it and compare what a fresh
 * Store reads back, so the result comes from the disk and not from memory. Many first spoil the
 * file, the draft, the lock or the permissions, and some run or kill the writer in a child
 * process.
 */
#include "Storage/StoreFile.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <random>
#include <thread>

#include "Storage/SampleRecords.h"
#include "platform/files/ItemAttributes.h"
#include "tests/FileSizeLimit.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/Processes.h"
#include "tests/TemporaryFolder.h"

namespace {

constexpr Property kComment = "cmmt"_4cc;

class StoreFileTest : public testing::Test {
 protected:
  // One of several stores of the folder, each with its own records in memory.
  struct Store {
    // The result of Read is ignored, so a Store can also be opened on a file that is missing or
    // cannot be read. Its list then starts empty.
    explicit Store(const std::string& folder) : file(folder) { file.Read(list); }
    void Set(const std::string& name, const std::string& comment) {
      list.Set(TPropertyInfo(name, kComment, TPropertyValue(TString(comment))));
    }
    void Remove(const std::string& name) { list.Remove({name, kComment}); }
    StoreFlush Flush() { return file.Flush(list, TStoreFile::WhenMissing::Create); }
    std::string Comments() const {
      std::string text;
      for (const TPropertyInfoRef& record : list.Records()) {
        text += record->Name().Str() + "=" + record->Value().As<TString>().value.Str() + " ";
      }
      return text;
    }

    TStoreFile file;
    TPropertyInfoList list;
  };

  Store Open() const { return Store(fFolder.Path()); }
  // Reading has effects of its own: ReadRecords removes a foreign store file, and a damaged one is
  // answered from a sound draft beside it.
  std::string Saved() const { return Open().Comments(); }
  void Save(const std::string& name, const std::string& comment) const {
    Store store = Open();
    store.Set(name, comment);
    ASSERT_EQ(store.Flush(), StoreFlush::Written);
  }
  std::string Bytes() const { return fFolder.Read(kStoreFileName); }
  // What a writer leaves who is killed while he overwrites the file with what it holds now.
  void LeaveOverwritingUnfinished() const {
    // The draft gets the whole copy. In the store file the four bytes after the prefix become
    // zero; the prefix itself stays, so that the file counts as damaged and not as foreign, and
    // the draft is consulted.
    std::string bytes = Bytes();
    chmod(fFolder.Write(kStoreDraftName, bytes).c_str(), 0666);
    fFolder.Write(kStoreFileName, bytes.replace(4, 4, 4, '\0'));
  }
  // flock belongs to the open file and not to the process, so this lock also hinders stores of the
  // same process. It lasts until the returned object goes or unlocks it.
  OpenFile LockAsAFlushDoes() const {
    OpenFile file(open(fPath.c_str(), O_RDONLY));
    EXPECT_EQ(flock(file.descriptor(), LOCK_EX), 0);
    return file;
  }
  void KillWriters(int runs, size_t items, size_t step, uid_t user);

  TemporaryFolder fFolder;
  const std::string fPath = fFolder.Path(kStoreFileName);
};

TEST_F(StoreFileTest, HoldsWhatWasFlushed) {
  Store store = Open();
  store.Set("a", "first");
  store.Set("b", "second");
  EXPECT_EQ(Saved(), "");
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "a=first b=second ");
  store.Remove("a");
  store.Remove("b");
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "");
  // An emptied store is not deleted: the prefix of 4 bytes and an image of 6144 remain.
  EXPECT_EQ(Bytes().size(), 6148u);
  EXPECT_FALSE(fFolder.Has(kStoreDraftName));
}

TEST_F(StoreFileTest, KeepsWhatOtherStoresWrote) {
  Save("kept", "1");
  Save("removed", "1");
  Save("changed", "1");
  // Both stores are opened before either flushes, so the list of mine still has the old records.
  // Its flush has to take over the addition, the change and the removal from the file, and its own
  // memory must agree afterwards.
  Store mine = Open();
  Store others = Open();
  others.Set("added", "2");
  others.Set("changed", "2");
  others.Remove("removed");
  EXPECT_EQ(others.Flush(), StoreFlush::Written);
  mine.Set("mine", "3");
  EXPECT_EQ(mine.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "added=2 changed=2 kept=1 mine=3 ");
  EXPECT_EQ(mine.Comments(), Saved());
}

TEST_F(StoreFileTest, KeepsWhatOthersWroteIntoAFileThatLooksUnchanged) {
  Save("a", "1");
  Store store = Open();
  const auto modified = std::filesystem::last_write_time(fPath);
  std::string bytes = Bytes();
  // The literal is the four bytes 0, 1, 0 and '1', as an octal escape ends after three digits.
  // Index 3 is thus the comment's digit: a=1 becomes a=2 without a change of size, and the old
  // time is put back below. A flush that trusted the file's version would write the 1 again.
  bytes[bytes.find(std::string("\0\1\0001", 4), 40) + 3] = '2';
  fFolder.Write(kStoreFileName, bytes);
  std::filesystem::last_write_time(fPath, modified);
  store.Set("b", "3");
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "a=2 b=3 ");
}

TEST_F(StoreFileTest, IsReadBeforeItIsWrittenWhenItCouldNotBeReadAtFirst) {
  Save("a", "old");
  chmod(fPath.c_str(), 0);
  Store store = Open();
  EXPECT_EQ(store.Comments(), "");
  store.Set("b", "new");
  // The first reading failed, so the list lacks "a". Had this flush, or the next, written the list
  // as it stands, the old comment would be lost.
  EXPECT_EQ(store.Flush(), StoreFlush::NotWritable);
  chmod(fPath.c_str(), 0600);
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "a=old b=new ");
}

TEST_F(StoreFileTest, IsWrittenAfterTheMainThreadHasEnded) {
  Save("a", "1");
  const pid_t host = StartProcess([&] {
    // /proc/self describes the process by its main thread, whose descriptors vanish from there
    // when it ends. The loop waits for that moment, so that the flush runs in the state under
    // test.
    std::thread([this] {
      while (access("/proc/self/fd/2", F_OK) == 0) std::this_thread::yield();
      Store store = Open();
      store.Set("b", "2");
      _exit(store.Flush() != StoreFlush::Written);
    }).detach();
    syscall(SYS_exit, 0);  // pthread_exit would unwind through the test's frames
  });
  EXPECT_EQ(WaitForProcess(host), 0);
  EXPECT_EQ(Saved(), "a=1 b=2 ");
}

TEST_F(StoreFileTest, SurvivesAFullDisk) {
  Save("a", "old");
  const std::string before = Bytes();
  Store store = Open();
  for (int i = 0; i < 300; ++i) store.Set("file " + std::to_string(i), "new");

  {
    // The limit holds for this block. The failed flush must leave the old bytes and no draft, and
    // keep the edits in the list: the next one writes all 300 beside the first record, which makes
    // 301.
    const FileSizeLimit full(10000);
    EXPECT_EQ(store.Flush(), StoreFlush::Failed);
  }
  EXPECT_EQ(Bytes(), before);
  EXPECT_FALSE(fFolder.Has(kStoreDraftName));
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Open().list.Records().Count(), 301u);
}

TEST_F(StoreFileTest, StaysWhatItWasToOthers) {
  Save("a", "1");
  chmod(fPath.c_str(), 0640);
  // The volume may not take user attributes. Then the test merely expects that there are none
  // afterwards either.
  const bool hasAttributes = setxattr(fPath.c_str(), "user.colour", "red", 3, 0) == 0;
  Save("b", "2");
  struct stat status;
  stat(fPath.c_str(), &status);
  EXPECT_EQ(status.st_mode & 07777, 0640u);
  char colour[3];
  const bool keptThem = getxattr(fPath.c_str(), "user.colour", colour, 3) == 3;
  EXPECT_EQ(keptThem, hasAttributes);
  FileStatus file;
  Files::Status(fPath, file);
  EXPECT_EQ(WayfenType(Files::ReadItemAttributes(fPath, file).wayfenInfo), "    "_4cc);
}

TEST_F(StoreFileTest, LeavesAloneWhatIsNoStoreOfItsOwn) {
  const std::string target = fFolder.Write("target", "text");
  fFolder.MakeLink(kStoreFileName, target);
  Store store = Open();
  store.Set("a", "1");
  EXPECT_EQ(store.Flush(), StoreFlush::NotWritable);
  EXPECT_EQ(fFolder.Read("target"), "text");

  unlink(fPath.c_str());
  // Opening a pipe for reading normally blocks until somebody opens it for writing, so a careless
  // open would hang here.
  mkfifo(fPath.c_str(), 0600);
  EXPECT_EQ(Saved(), "");
  EXPECT_EQ(store.Flush(), StoreFlush::NotWritable);

  unlink(fPath.c_str());
  // Refusing to create the file does not use up the edit: the flush with Create below still writes
  // it.
  EXPECT_EQ(store.file.Flush(store.list, TStoreFile::WhenMissing::LeaveMissing),
            StoreFlush::NotWritable);
  EXPECT_FALSE(fFolder.Has(kStoreFileName));
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Saved(), "a=1 ");
}

TEST_F(StoreFileTest, IsWrittenInPlaceWhereTheFolderTakesNoFiles) {
  Save("a", "1");
  Store store = Open();
  struct stat before, after;
  stat(fPath.c_str(), &before);
  // Without the right to write in the folder no draft can be made. The unchanged inode below
  // proves that the old file was overwritten, since a rename would have brought another.
  chmod(fFolder.Path().c_str(), 0500);
  store.Set("b", "2");
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  chmod(fFolder.Path().c_str(), 0700);
  stat(fPath.c_str(), &after);
  EXPECT_EQ(after.st_ino, before.st_ino);
  EXPECT_EQ(Saved(), "a=1 b=2 ");
}

TEST_F(StoreFileTest, IsNeverWrittenIntoAnotherFolder) {
  const std::string folder = fFolder.MakeFolder("folder");
  Store store(folder);
  store.Set("a", "1");
  // Renamed and not deleted: the old folder keeps its inode, so the new one made under its path
  // below cannot receive the same number and pass for it.
  std::filesystem::rename(folder, fFolder.Path("moved"));
  EXPECT_EQ(store.Flush(), StoreFlush::FolderMoved);
  fFolder.MakeFolder("folder");
  EXPECT_EQ(store.Flush(), StoreFlush::FolderMoved);
  EXPECT_FALSE(store.file.MovedTo(folder));
  store.file = store.file.MovedTo(fFolder.Path("moved")).value();
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  EXPECT_EQ(Store(fFolder.Path("moved")).Comments(), "a=1 ");
}

TEST_F(StoreFileTest, RemovesForeignFilesAndKeepsShortOnes) {
  // The right prefix with nothing after it is too short for a store but not foreign, so it stays.
  // The second file starts with 2 instead of 1 and is removed by the mere reading.
  fFolder.Write(kStoreFileName, std::string("\0\0\0\1", 4));
  EXPECT_EQ(Saved(), "");
  EXPECT_TRUE(fFolder.Has(kStoreFileName));
  fFolder.Write(kStoreFileName, std::string("\0\0\0\2 and more", 13));
  EXPECT_EQ(Saved(), "");
  EXPECT_FALSE(fFolder.Has(kStoreFileName));
}

TEST_F(StoreFileTest, FindsTheRecordsOfAFlushThatWasKilled) {
  Save("a", "1");
  // Killed while it overwrote the file in place: the draft is whole.
  const std::string whole = Bytes();
  fFolder.Write(kStoreDraftName, whole);
  fFolder.Write(kStoreFileName, whole.substr(0, 100));
  EXPECT_EQ(Saved(), "a=1 ");
  // This flush finds a sound draft beside a damaged file. It must save the draft's records before
  // it makes a draft of its own, or "a" would be gone.
  Save("b", "2");
  EXPECT_EQ(Saved(), "a=1 b=2 ");

  // Killed before: the draft is not.
  fFolder.Write(kStoreDraftName, whole.substr(0, 100));
  Save("c", "3");
  EXPECT_EQ(Saved(), "a=1 b=2 c=3 ");
  EXPECT_FALSE(fFolder.Has(kStoreDraftName));
}

TEST_F(StoreFileTest, RemovesASymlinkOrPipeUnderTheNameOfTheDraft) {
  fFolder.MakeLink(kStoreDraftName, fFolder.Write("target", "text"));
  Save("a", "1");
  // The link itself has to be removed. Writing through it would have replaced the target's text.
  EXPECT_EQ(fFolder.Read("target"), "text");
  mkfifo(fFolder.Path(kStoreDraftName).c_str(), 0600);
  Save("b", "2");
  EXPECT_EQ(Saved(), "a=1 b=2 ");
  EXPECT_FALSE(fFolder.Has(kStoreDraftName));
}

TEST_F(StoreFileTest, IsWrittenInPlaceOrLaterWhileTheNameOfTheDraftStaysTaken) {
  const std::string draft = fFolder.Path(kStoreDraftName);
  for (const bool isFolder : {true, false}) {
    const auto takeName = [&] {
      // The regular file has no permission bits, so an ordinary user cannot open it to see whether
      // its writer is still at work. Like the folder, it blocks the name.
      ASSERT_EQ(isFolder ? mkdir(draft.c_str(), 0700) : mknod(draft.c_str(), S_IFREG, 0), 0);
    };
    takeName();
    Store store = Open();
    store.Set("a", "1");
    // There is no store file yet that could be overwritten in place, so the edit has to wait.
    // After takeName is called again there is one, and Save succeeds despite the taken name.
    EXPECT_EQ(store.Flush(), StoreFlush::Failed);
    remove(draft.c_str());
    EXPECT_EQ(store.Flush(), StoreFlush::Written);
    takeName();
    Save("b", "2");
    EXPECT_EQ(Saved(), "a=1 b=2 ");
    EXPECT_EQ(remove(draft.c_str()) | remove(fPath.c_str()), 0);
  }
}

TEST_F(StoreFileTest, IsReadOnlyWhenItsWriterHasFinished) {
  Save("a", "new");
  const std::string whole = Bytes();
  Save("a", "mixed");
  const std::string mixture = Bytes();
  // Whether the unfinished file looks sound or damaged.
  for (const std::string& unfinished : {mixture, mixture.substr(0, 100)}) {
    OpenFile lock = LockAsAFlushDoes();
    fFolder.Write(kStoreFileName, unfinished);
    // The writer holds the lock for at least 40 milliseconds, well within the 250 that
    // WaitUntilAtRest allows, and keeps changing the time of modification. Being declared after
    // the lock, the thread is joined before the lock is destroyed.
    const std::jthread writer([&] {
      for (int step = 0; step < 20; ++step) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        utimensat(AT_FDCWD, fPath.c_str(), nullptr, 0);
      }
      fFolder.Write(kStoreFileName, whole);
      flock(lock.descriptor(), LOCK_UN);
    });
    EXPECT_EQ(Saved(), "a=new ");
  }
}

TEST_F(StoreFileTest, IsReadThoughSomebodyKeepsItsLock) {
  Save("a", "1");
  const OpenFile lock = LockAsAFlushDoes();
  // The wait for the lock runs out, but the file has not changed during it, so it is read all the
  // same.
  EXPECT_EQ(Saved(), "a=1 ");
}

TEST_F(StoreFileTest, IsWrittenOnAVolumeWithoutLocks) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  const auto saveTwice = [&] {
    Save("a", "1");
    Save("b", "2");
    EXPECT_EQ(Saved(), "a=1 b=2 ");
  };
  // The draft is created before its lock fails, so CreateLocked has to open the existing file
  // again without one. The second save also reads and replaces a file under these conditions.
  InterceptCalls(
      {SYS_flock}, [] { return ENOLCK; }, saveTwice);
}

TEST_F(StoreFileTest, ReadsOnlyWhatIsNewer) {
  Save("a", "1");
  struct stat status;
  stat(fPath.c_str(), &status);
  const FileTime modified{status.st_mtim.tv_sec, static_cast<uint32_t>(status.st_mtim.tv_nsec)};
  TStoreFile file(fFolder.Path());
  TPropertyInfoList list;
  // The comparison is strict: a file modified at exactly the given time is not newer, and the list
  // stays untouched. One second earlier is enough.
  EXPECT_FALSE(file.Read(list, modified));
  EXPECT_TRUE(list.Records().IsEmpty());
  EXPECT_TRUE(file.Read(list, FileTime{modified.seconds - 1, 0}));
  EXPECT_EQ(list.Records().Count(), 1u);
}

// Kills a process again and again that keeps commenting on every so many of a folder's items.
void StoreFileTest::KillWriters(int runs, size_t items, size_t step, uid_t user) {
  // All comments tell the same number, so that a mixture of two files would show.
  const auto comment = [&](Store& store, size_t each, int number) {
    for (size_t i = 0; i < items; i += each) store.Set(SampleName(i).Str(), std::to_string(number));
    return store.Flush() == StoreFlush::Written;
  };
  Store first = Open();
  ASSERT_TRUE(comment(first, 1, 0));

  std::mt19937 random(7);
  int progress[2];
  ASSERT_EQ(pipe(progress), 0);
  int last = 0;
  for (; runs > 0; --runs) {
    // A draft that has saved the records makes its writer the owner.
    ASSERT_EQ(chown(fPath.c_str(), geteuid(), getegid()) | chmod(fPath.c_str(), 0666), 0);
    const pid_t writer = StartProcess([&] {
      if (setuid(user) != 0) _exit(1);
      Store store = Open();
      for (int next = last + 1;; ++next) {
        if (!comment(store, step, next)) _exit(1);
        // The number is reported after its flush, so whatever arrives in the pipe must already be
        // in the store.
        if (write(progress[1], &next, sizeof next) != sizeof next) _exit(1);
      }
    });
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    kill(writer, SIGKILL);
    ASSERT_EQ(WaitForProcess(writer), SIGKILL);

    int flushed = last;
    int unread;
    // The parent holds the writing end too, so reading an empty pipe would block instead of
    // ending. FIONREAD tells how much can be read, and the last number read is the newest
    // reported.
    ioctl(progress[0], FIONREAD, &unread);
    for (; unread > 0; unread -= sizeof flushed) {
      ASSERT_EQ(read(progress[0], &flushed, sizeof flushed), ssize_t{sizeof flushed});
    }
    const TPropertyRecords records = Open().list.Records();
    ASSERT_EQ(records.Count(), items);
    const TString number = records.begin()->Value().As<TString>().value;
    last = std::stoi(number.Str());
    // The store may be ahead of the report when the writer died between flushing and writing to
    // the pipe. It must never be behind.
    ASSERT_GE(last, flushed);
    size_t item = 0;
    for (const TPropertyInfoRef& record : records) {
      // With 3000 items and a step of 300, items 0, 300 and so on to 2700 carry the newest number
      // and the others still 0. With a step of 1 all carry it.
      ASSERT_EQ(record->Value().As<TString>().value, item++ % step ? TString("0") : number);
    }
  }
}

TEST_F(StoreFileTest, IsSoundWheneverItsWriterIsKilled) {
  KillWriters(Runs(30) / 2, 100, 1, geteuid());
  KillWriters(Runs(30) / 2, 3000, 300, geteuid());  // few edits of many records take another way
}

class StoreFileAsRoot : public StoreFileTest {
  void SetUp() override {
    if (geteuid() != 0) GTEST_SKIP() << "needs root";
  }
};

TEST_F(StoreFileAsRoot, KeepsItsRecordsWithoutProc) {
  if (!gMountsArePrivate) GTEST_SKIP() << "needs mounts of its own";
  Save("a", "1");
  Store store = Open();
  // Saved after the other store was opened, so its flush has to read the file again, now with an
  // empty /proc.
  Save("b", "2");
  store.Set("c", "3");
  ASSERT_EQ(mount("none", "/proc", "tmpfs", 0, nullptr), 0);
  EXPECT_EQ(store.Flush(), StoreFlush::Written);
  ASSERT_EQ(umount("/proc"), 0);
  EXPECT_EQ(Saved(), "a=1 b=2 c=3 ");
}

// Its birth time changes when something in it is changed for the first time.
TEST_F(StoreFileAsRoot, KnowsItsFolderOnAnOverlay) {
  const MountedVolume volume;
  for (const char* name : {"lower/d", "upper", "work", "all"})
    std::filesystem::create_directories(volume.Path(name));
  std::ofstream(volume.Path("lower/d/a")) << "text";
  const std::string options = "lowerdir=" + volume.Path("lower") +
                              ",upperdir=" + volume.Path("upper") +
                              ",workdir=" + volume.Path("work");
  if (mount("overlay", volume.Path("all").c_str(), "overlay", 0, options.c_str()) != 0)
    GTEST_SKIP() << "may not mount an overlay";
  Store store(volume.Path("all/d"));
  // Changing the file's mode makes the overlay copy it, and the folder around it, to the upper
  // layer. The store has already noted the folder's identity and must still recognize it.
  ASSERT_EQ(chmod(volume.Path("all/d/a").c_str(), 0600), 0);
  store.Set("a", "1");
  EXPECT_EQ(store.Flush(), StoreFlush::Written);

  std::filesystem::remove_all(volume.Path("all/d"));
  std::filesystem::create_directory(volume.Path("all/d"));
  // The folder at this path is now really another one. Tolerance for changed birth times must not
  // go so far as to accept it.
  store.Set("a", "2");
  EXPECT_EQ(store.Flush(), StoreFlush::FolderMoved);
  umount2(volume.Path("all").c_str(), MNT_DETACH);
}

TEST_F(StoreFileAsRoot, KeepsWhatAKilledWriterSavedInAStickyFolder) {
  constexpr uid_t kOwner = 65534;
  Save("a", "1");
  ASSERT_EQ(chmod(fFolder.Path().c_str(), 01777) | chmod(fPath.c_str(), 0666), 0);
  // Opened before "b" is saved, this store knows "a" alone. After the damage, "b" survives just in
  // the draft, from which the flush must fetch it.
  Store store = Open();
  Save("b", "2");
  LeaveOverwritingUnfinished();
  ASSERT_EQ(chown(fPath.c_str(), kOwner, kOwner), 0);
  const pid_t owner = StartProcess([&] {
    store.Set("c", "3");
    // The user is changed first, so the flush runs as the owner of the store file. In the sticky
    // folder he may neither remove nor rename root's draft, but its mode of 0666 lets him empty
    // it.
    _exit(setuid(kOwner) != 0 || store.Flush() != StoreFlush::Written);
  });
  EXPECT_EQ(WaitForProcess(owner), 0);
  EXPECT_EQ(Saved(), "a=1 b=2 c=3 ");
  EXPECT_EQ(fFolder.Read(kStoreDraftName).size(), 0u) << "would undo this flush after a damage";
}

TEST_F(StoreFileAsRoot, IsSoundWheneverAnotherUserIsKilledWhoOverwritesIt) {
  chmod(fFolder.Path().c_str(), 0777);
  // KillWriters gives the file back to root before each run. The other user cannot create a file
  // with that owner, so he overwrites in place, and a kill may strike halfway through.
  KillWriters(Runs(30), 3000, 300, 65534);
}

}  // namespace
