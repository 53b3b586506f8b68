// What others do at the destination while a copy runs, and what the copy may take for its own.
#include <sys/mount.h>
#include <sys/syscall.h>

#include <thread>

#include "copyengine/CopyTest.h"
#include "copyengine/SteppedCopy.h"
#include "platform/files/FileDates.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

class DataSafetyTest : public CopyTest {
 protected:
  // With equal dates and sizes a merge takes the file at the destination for a copy of the source.
  void GiveSameDate(const std::string& name, const std::string& other) const {
    for (const std::string& item : {name, other})
      EXPECT_EQ(Files::SetTimes(Files::Place(At(item)), {1'780'000'000, 0}, {1'780'000'000, 0}),
                kNoError);
  }
  // To one file in "from". The answer is in the order in which a copy meets them.
  std::pair<std::string, std::string> MakeTwoLinks() const {
    File("from/a", "text");
    std::filesystem::create_hard_link(At("from/a"), At("from/b"));
    const std::string first = std::filesystem::directory_iterator(At("from"))->path().filename();
    return {first, first == "a" ? "b" : "a"};
  }
  // Deletes a file once that is being written, between two steps of the thread that does so.
  void DeleteUnfinished(
      const std::string& name, const std::function<void()>& then = [] {}) {
    // The thread that calls this is also the one that reads, so the test has to start its copy
    // from the same thread. Calls from there are ignored, and those of the writing thread count.
    cancel = [=, this, reader = std::this_thread::get_id()] {
      // At its full size, 20,971,520 bytes, the file is let alone. This also spares a file of that
      // size which "then" has put in its place.
      if (std::this_thread::get_id() == reader || !Has(name) || StatusOf(name).size == kLarge)
        return false;
      std::filesystem::remove(At(name));
      then();
      // The copy is not cancelled. It has to find out by itself that its file is gone.
      return false;
    };
  }
  static constexpr uint64_t kLarge = 20 << 20;  // a copy takes several steps for it

  // Brings the contents by putting this item there.
  static void Bring(FakeSources& sources, const std::string& item) {
    sources.providers->materializer.Set([=](const tamsket::Path& path, bool, const auto& reply) {
      // A rename cannot put a folder where a file is, so the name is freed first.
      std::filesystem::remove_all(path);
      std::filesystem::rename(item, path);
      reply(tamsket::Done());
      return nullptr;
    });
  }
};

TEST_F(DataSafetyTest, AFileThatIsDeletedWhileItIsCopiedIsNotDone) {
  File("from/file", std::string(kLarge, 'x'));
  File("other", std::string(kLarge, 'y'));
  Folder("to");
  DeleteUnfinished("to/from/file");
  EXPECT_EQ(Copy("from", "to"), kStatusNotFound);
  EXPECT_EQ(Names("to"), "");
  DeleteUnfinished("to/from/file",
                   [&] { std::filesystem::rename(At("other"), At("to/from/file")); });
  EXPECT_EQ(Copy("from", "to"), kStatusNotFound);
  // The name now belongs to somebody else's file. The copy fails as before, but must not clean
  // that file away.
  EXPECT_EQ(TextOf("to/from/file").substr(0, 1), "y");
}

TEST_F(DataSafetyTest, ALinkIsNotMadeToWhatHasTakenThePlaceOfItsFile) {
  const auto [first, second] = MakeTwoLinks();
  File("to/from/" + first, "text");
  GiveSameDate("from/" + first, "to/from/" + first);
  SteppedCopy copy(Item("from"), Item("to"), kResolutionMerge);
  // Everything is read, and the decision about the first file made, before the first write. That
  // leaves room for the exchange in between.
  copy.ReadAll();
  File("draft", "other");
  // The name stays while the inode behind it changes, so a link made by name alone would lead to
  // "other".
  std::filesystem::rename(At("draft"), At("to/from/" + first));
  while (copy.Write()) continue;
  EXPECT_EQ(TextOf("to/from/" + second), "text");
}

TEST_F(DataSafetyTest, TheDataOfALinkIsOnTheDiskBeforeItReplacesAFile) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters";
  const auto [first, second] = MakeTwoLinks();
  const std::string replaced = "to/from/" + second;
  File(replaced, "old text");
  std::string atSync;
  const auto look = [&] {
    // Runs while the writer waits in its call to sync. Each call overwrites the last, so the text
    // is that of the final one.
    atSync = TextOf(replaced);
    return kLetCallPass;
  };
  InterceptCalls({SYS_fsync, SYS_fdatasync, SYS_syncfs}, look, [&] {
    EXPECT_EQ(SteppedCopy(Item("from"), Item("to"), kResolutionMerge).Finish(), 0);
  });
  EXPECT_EQ(StatusOf("to/from/" + first).inode, StatusOf(replaced).inode);
  // The old file still had its name when the data was synced. Had the link replaced it earlier,
  // "text" would be here.
  EXPECT_EQ(atSync, "old text");
}

TEST_F(DataSafetyTest, AMergeEntersAFolderThatItsSourceHasOnlyJustBecome) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    File("from/b");
    // A file without its data when the copy first looks at it. Asking for the data turns it into
    // the folder "new", by way of Bring.
    MakeDataless(At("from/b"));
    File("new/file", "new");
    File("to/from/b/mine", "mine");
    Bring(sources, At("new"));
    EXPECT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
    EXPECT_EQ(Names("to/from"), "b b/file b/mine");
    std::filesystem::remove_all(Path());
  });
}

TEST_F(DataSafetyTest, WhatTheClientHasForAFolderDoesNotPassForMerged) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    sources.providers->materializer.Set([](const auto&, bool, const auto& reply) {
      reply(tamsket::Failure{.code = EIO});
      return nullptr;
    });
    Folder("from/b");
    MakeDataless(At("from/b"));
    File("given", "given");
    File("to/from/b/mine", "mine");
    coordinate = [&](QkURLRef* url) {
      *url = Item("given")->CreateQkURLRef().detach();
      return kStatusOK;
    };
    // What the client supplied is a file, and cannot be merged into the folder "b". That is
    // reported, and "mine" stays.
    EXPECT_EQ(Copy("from", "to", kFSMerge), kStatusExists);
    EXPECT_EQ(Names("to/from"), "b b/mine");
    std::filesystem::remove_all(Path());
  });
}

TEST_F(DataSafetyTest, ACopyThatMadeNothingHasNoTarget) {
  File("file", "new");
  MakeDataless(At("file"));
  File("to/file", "old");
  // The error about the missing data is waved through, so the copy succeeds without having made
  // anything.
  answer = [](const std::string&, VKStatus) { return kStatusOK; };
  EXPECT_EQ(Copy("file", "to", kFSReplace | kFSAskAboutDataless), kStatusOK);
  EXPECT_EQ(TextOf("to/file"), "old");
  // There is an item of this name, but it is the old one, so it must not be handed out as the
  // result.
  EXPECT_FALSE(target);
}

class DataSafetyAsRoot : public DataSafetyTest {};

TEST_F(DataSafetyAsRoot, AMoveKeepsTheSourceOfAFileThatIsDeletedMeanwhile) {
  const MountedVolume volume("size=64m");
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File("from/file", std::string(kLarge, 'x'));
  DeleteUnfinished(volume.Path("from/file"));
  // With kStatusOK the client accepts the error and the move goes on. The source is then the only
  // copy left and has to survive that as well.
  for (const VKStatus reply : {kStatusNotFound, kStatusOK}) {
    answer = [&](const std::string&, VKStatus) { return reply; };
    EXPECT_EQ(Move("from", volume.Path()), reply);
    EXPECT_TRUE(Has("from/file"));
    // The next round has to find the destination empty.
    std::filesystem::remove_all(volume.Path("from"));
  }
}

// Where inode numbers tell nothing.
TEST_F(DataSafetyAsRoot, ACancelledCopyToASimpleVolumeTakesOnlyItsOwnItems) {
  const MountedVolume layer("size=16m");
  for (const char* const name : {"lower", "merged"}) Folder(name);
  // An overlay wants these two on one file system, so both are in the mounted layer.
  for (const char* const name : {"upper", "work"}) Folder(layer.Path(name));
  const std::string layers = "lowerdir=" + At("lower") + ",upperdir=" + layer.Path("upper") +
                             ",workdir=" + layer.Path("work");
  if (!layer.IsMounted() || mount("overlay", At("merged").c_str(), "overlay", 0, layers.c_str()))
    GTEST_SKIP() << "may not mount an overlay";
  File("from/folder/a", "text");
  File("from/folder/item", "text");
  File("merged/given", "precious");
  Folder("merged/to");
  resolve = [&](const std::string& path, QkURLRef* url, QkURLRef*) {
    if (!path.ends_with("/item")) return kPreProcCopy;
    const Ptr given = Item("merged/given");
    // The caller gets a reference of its own, since "given" lets go of its item at the end of this
    // function.
    QkRetain(*url = given->URL());
    return kPreProcMove;
  };
  const std::string folder = "merged/to/from/folder/";
  cancel = [&] {
    if (!Has(folder + "item") || !Has(folder + "a") || Item(folder + "a")->IsLockFile())
      return false;
    File(folder + "mine", "mine");
    return true;
  };
  EXPECT_EQ(Copy("from", "merged/to"), kStatusCancelled);
  // The client's file was moved in and not copied, so there is no other one. Cancelling must not
  // delete it.
  EXPECT_EQ(TextOf(folder + "item"), "precious");
  EXPECT_EQ(TextOf(folder + "mine"), "mine");
  EXPECT_FALSE(Has(folder + "a"));
  // Before the layer goes, which the overlay is built on.
  umount2(At("merged").c_str(), MNT_DETACH);
}

}  // namespace
