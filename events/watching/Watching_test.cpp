// A folder that somebody observes ends up equal to the disk, whatever happens there.
#include <sys/mount.h>
#include <sys/stat.h>

#include <random>
#include <set>
#include <thread>

#include "events/tasks/ExternalSources.h"
#include "events/tasks/TaskTest.h"
#include "platform/threads/NotificationCenter.h"

namespace {

namespace fs = std::filesystem;

// Exercises the watching of real folders: a test gets a node observed, changes the disk with plain
// file system calls, and then waits for the client's events or for the graph to match. Making a
// new file and hearing of it serves throughout as proof that a folder's watch is alive where the
// folder is now. Where several changes must look like one, the test holds the folder's queue until
// they are done. The last tests mount a volume of their own and skip themselves where they may
// not.
class WatchingTest : public TaskTest {
 protected:
  // Returns once it is listed.
  TNodePtr ObservedFolder(const std::string& name) {
    const TNodePtr folder = FolderNode(name);
    fClient.Observe(folder);
    Settle();
    return folder;
  }
  void Move(const std::string& from, const std::string& to) const { fs::rename(At(from), At(to)); }

  // Makes a file in the folder, and waits for the client to hear of it.
  bool HearsOfNewFileIn(const std::string& folder) {
    // The counter gives every file of a test another name, so an event for an earlier file cannot
    // satisfy the wait for this one.
    const std::string name = "new" + std::to_string(++fFilesMade);
    File(folder + "/" + name);
    return static_cast<bool>(fClient.WaitFor(kEventChildAdded, name));
  }

  static std::set<std::string> NamesInGraph(const TNodePtr& folder) {
    std::set<std::string> names;
    for (const TNodePtr& child : folder->CopyChildren()) names.insert(child->Name().Str());
    return names;
  }
  std::set<std::string> NamesOnDisk(const std::string& folder) const {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(At(folder)))
      names.insert(entry.path().filename());
    return names;
  }
  static TString WatchOf(const TNodePtr& folder) {
    return folder->GetExternalRegistration().fWatches.Held().folder;
  }

  int fFilesMade = 0;
};

TEST_F(WatchingTest, ItemsThatComeChangeAndGoAreReported) {
  ObservedFolder("a");
  File("a/file");
  const TNodeEventPtr added = fClient.WaitFor(kEventChildAdded, "file");
  ASSERT_TRUE(added);
  const TNodePtr file = added->GetNode();
  Move("a/file", "a/renamed");
  // A rename within the folder must keep the node, so it arrives as a changed name, and the
  // deletion below is expected for that same node.
  EXPECT_TRUE(fClient.WaitFor(kEventChildPropertyChanged, file, prName));
  fs::remove(At("a/renamed"));
  EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, file));
}

TEST_F(WatchingTest, AFileIsKeptCurrentThoughNobodyObservesItsFolder) {
  const TNodePtr file = FileNode("a/file");
  fClient.Observe(file, kNotifySelf);
  fs::remove(At("a/file"));
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, file));
}

TEST_F(WatchingTest, WhatHappenedToAFileBeforeItWasObservedIsFound) {
  const TNodePtr changed = FileNode("a/changed"), deleted = FileNode("b/deleted");
  // Both changes come after the nodes exist but before anybody observes them, so Observe has to
  // lead to a comparison with the disk.
  File("a/changed", "text");
  fs::remove(At("b/deleted"));
  fClient.Observe(changed, kNotifySelf);
  fClient.Observe(deleted, kNotifySelf);
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, changed, prLogicalSize));
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, deleted));
}

TEST_F(WatchingTest, AClientOfAFolderHearsOfItsDateWithoutObservingTheChildren) {
  Folder("a");
  // The clock's epoch is far from the present, so making a file below is sure to give the folder a
  // different date, however coarsely it is read.
  fs::last_write_time(At("a"), {});
  const TNodePtr folder = Node("a");
  fClient.Observe(folder, kNotifySelf);
  Settle();
  File("a/new");
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, folder, prModificationDate));
  fClient.StopObserving(folder, kNotifySelf);
  EXPECT_TRUE(WatchOf(folder).IsEmpty());
}

TEST_F(WatchingTest, AFolderWhoseNameIsNoTextIsWatchedToo) {
  // The byte E9 begins a sequence of three in UTF-8, and nothing follows it here, so the name is
  // not valid text.
  ObservedFolder("caf\xE9");
  EXPECT_TRUE(HearsOfNewFileIn("caf\xE9"));
}

TEST_F(WatchingTest, FoldersInBusyTreesAreWatchedToo) {
  const TemporaryFolder inMemory("/dev/shm");
  for (const std::string& path : {fHome.Path("Library/a"), inMemory.Path()}) {
    ObservedFolder(path);
    EXPECT_TRUE(HearsOfNewFileIn(path)) << path;
  }
}

TEST_F(WatchingTest, AFolderIsFollowedWhenAnotherProgramRenamesOneAboveIt) {
  const TNodePtr folder = ObservedFolder("a/b/c");
  const TNodePtr file = FileNode("a/other/file");
  fClient.Observe(file, kNotifySelf);
  // This changes no entry of a/b/c itself: the rename is two levels above the observed folder.
  Move("a", "z");
  EXPECT_TRUE(HearsOfNewFileIn("z/b/c"));
  EXPECT_EQ(folder->Path(), Text(At("z/b/c")));
  // The first file may have been found by a listing that the rename caused. This one is made after
  // that, and shows that the watch goes on.
  EXPECT_TRUE(HearsOfNewFileIn("z/b/c"));
  // Must come before the removal: a node lost in the rename would also be reported as deleted, and
  // the test would pass for the wrong reason.
  EXPECT_EQ(file->Validate(), kStatusOK);
  fs::remove(At("z/other/file"));
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, file));
}

TEST_F(WatchingTest, AFolderIsFollowedWhenTheClientRenamesOneAboveIt) {
  ObservedFolder("a/b");
  ASSERT_EQ(Put(Node("a"), prName, TString("z")), kStatusOK);
  EXPECT_TRUE(HearsOfNewFileIn("z/b"));
  EXPECT_TRUE(HearsOfNewFileIn("z/b"));
}

TEST_F(WatchingTest, AnObserverHearsThatItsFolderIsGone) {
  const TNodePtr folder = ObservedFolder("a/b/c");
  fs::remove_all(At("a"));
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, folder));
  Settle();
  EXPECT_TRUE(WatchOf(folder).IsEmpty());
}

TEST_F(WatchingTest, AFolderThatTakesThePlaceOfTheObservedOneIsListedAndWatched) {
  File("a/old");
  File("b/fresh");
  const TNodePtr folder = ObservedFolder("a");
  {
    // Both moves happen while the queue is held, so work waiting there finds the other folder
    // already at the old path, not a gap.
    const HeldQueue held(SyncQueue(folder));
    Move("a", "gone");
    Move("b", "a");
  }
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, "fresh"));
  EXPECT_TRUE(HearsOfNewFileIn("a"));
  // With the first file named "new1", both sides must be "fresh" and "new1"; a leftover "old" in
  // the graph fails the test.
  EXPECT_EQ(NamesInGraph(folder), NamesOnDisk("a"));
}

TEST_F(WatchingTest, AFolderIsFollowedThoughAFileOrASymlinkTakesAPlaceOnItsWay) {
  const TNodePtr first = ObservedFolder("a");
  const TNodePtr second = ObservedFolder("b/c");
  Folder("other/c");
  {
    const HeldQueue held(SyncQueue(first));
    Move("a", "y");
    File("a");
    Move("b", "z");
    // The path b/c still leads to a folder, now other/c through the link, so finding a folder at
    // the old path does not prove that it is the observed one.
    fs::create_directory_symlink("other", At("b"));
  }
  EXPECT_TRUE(fClient.WaitUntil(
      [&] { return first->Path() == Text(At("y")) && second->Path() == Text(At("z/c")); }));
  EXPECT_TRUE(HearsOfNewFileIn("y"));
  EXPECT_TRUE(HearsOfNewFileIn("z/c"));
}

TEST_F(WatchingTest, AnObserverHearsThatItsFolderHasLeftOneThatCannotBeListed) {
  const TNodePtr folder = ObservedFolder("a/b");
  // Write and search permission without read: entries can still be renamed, but the folder cannot
  // be listed to find out where b went.
  ASSERT_EQ(chmod(At("a").c_str(), 0300), 0);
  Move("a/b", "a/c");
  EXPECT_TRUE(fClient.WaitFor(kEventDeleted, folder));
  chmod(At("a").c_str(), 0700);
}

TEST_F(WatchingTest, LeavingADeletedFolderEndsNobodyElsesWatch) {
  const std::string kept = fHome.Path("Library/kept");
  const std::string deleted = fHome.Path("Library/deleted");
  ObservedFolder(kept);
  const TNodePtr folder = FolderNode(deleted);
  fClient.Observe(folder, kNotifyDeepChildren);
  fs::remove(deleted);
  ASSERT_TRUE(fClient.WaitFor(kEventDeleted, folder));
  // Stopping comes after the deletion on purpose: giving up what is left of this observation must
  // not touch the watch of its sibling.
  fClient.StopObserving(folder, kNotifyDeepChildren);
  EXPECT_TRUE(HearsOfNewFileIn(kept));
}

TEST_F(WatchingTest, WhatChangesBetweenTwoObserversIsFound) {
  const TNodePtr folder = ObservedFolder("a");
  {
    const HeldQueue held(SyncQueue(folder));
    fClient.StopObserving(folder);
    EXPECT_TRUE(WatchOf(folder).IsEmpty());
    // Made while the folder has no watch, as the line above checks, so only a new look at the
    // folder can find it.
    File("a/unseen");
    fClient.Observe(folder);
  }
  EXPECT_TRUE(folder->FindChildButDontSynchronize("unseen"));
}

TEST_F(WatchingTest, WhatChangesWhileTheLibraryIsClosedIsFound) {
  ObservedFolder(fHome.Path());
  Close();
  fHome.Write("unseen");
  Open();
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, "unseen"));
  EXPECT_TRUE(HearsOfNewFileIn(fHome.Path()));
}

TEST_F(WatchingTest, FoldersEqualTheDiskAfterAStormOfChangesAndRenamesAboveThem) {
  constexpr size_t kFolders = 20;
  TNodePtrs folders;
  std::vector<OpenFile> descriptors(kFolders);
  for (size_t i = 0; i < kFolders; ++i) {
    const std::string name = "top0/" + std::to_string(i);
    folders.push_back(ObservedFolder(name));
    // A descriptor stays with its folder when one above it is renamed, so the writers can go on
    // without knowing the current path.
    ASSERT_EQ(Files::OpenFolder(At(name), Files::Links::Follow, descriptors[i]), kNoError);
  }

  // Declared after the descriptors, and so destroyed before them: if an assertion leaves the test
  // early, the threads are joined while the descriptors are still open.
  std::vector<std::jthread> writers;
  for (unsigned seed = 0; seed < 4; ++seed) {
    writers.emplace_back([&, seed] {
      // This generator turns a seed of 0 into 1, so without the addition the first two writers
      // would make the same choices.
      std::minstd_rand random(seed + 1);
      for (int change = 0; change < 5'000; ++change) {
        const int folder = descriptors[random() % kFolders].descriptor();
        const std::string name = std::to_string(random() % 50);
        const auto choice = random() % 3;
        // Results are ignored, since many calls must fail: the name may exist already or be
        // missing. A rename turns "7" into "7'", which later renames replace but no unlink
        // removes.
        if (choice == 0) mknodat(folder, name.c_str(), S_IFREG | 0600, 0);
        if (choice == 1) unlinkat(folder, name.c_str(), 0);
        if (choice == 2) renameat(folder, name.c_str(), folder, (name + "'").c_str());
      }
    });
  }
  for (int i = 0; i < 5; ++i) {
    // Goes from top0 to top1 and so on up to top5, the name used below, while the writers keep
    // changing the folders.
    Move("top" + std::to_string(i), "top" + std::to_string(i + 1));
    Settle();
  }
  // Joins the writers. From here on only the test itself changes the folders, so the graph has a
  // fixed state to reach.
  writers.clear();

  for (size_t i = 0; i < kFolders; ++i) {
    const std::string name = "top5/" + std::to_string(i);
    ASSERT_TRUE(HearsOfNewFileIn(name)) << name;
    // Needs a wait, since hearing of the new file does not mean that the events of the storm have
    // all been dealt with.
    EXPECT_TRUE(fClient.WaitUntil([&] { return NamesInGraph(folders[i]) == NamesOnDisk(name); }));
  }
}

TEST_F(WatchingTest, TheUnmountAssistantsNoticesChangeTheVolumesProperty) {
  Settle();
  const TNodePtr volume = Node()->GetVolume(/*byNumber=*/false);
  fClient.Observe(volume, kNotifySelf);
  const auto eventsOfNotice = [&](QkStringRef name) {
    const auto number = ZvNumber::with(int64_t{volume->GetVRefNum()});
    QkNotificationCenter::distributed().post(
        name, nullptr, ZvDictionary::with({{kVolumeRefNumKey, number.get()}}).get());
    return std::ranges::count(fClient.Take(),
                              SeenEvent{kEventPropertyChanged, volume, prIsAboutToUnmount});
  };
  EXPECT_EQ(eventsOfNotice(kUnmountAssistantStarted), 1);
  EXPECT_TRUE(ValueOf<bool>(volume, prIsAboutToUnmount));
  // The property is true already, so a second notice changes nothing and must send no event.
  EXPECT_EQ(eventsOfNotice(kUnmountAssistantStarted), 0);
  // Either the assistant's notice or this flag keeps the property true. With the flag set, the end
  // of the assistant changes nothing to report; once it is cleared, the property reads false.
  volume->GetVolumeInfo()->fUnmountAnnounced = true;
  EXPECT_EQ(eventsOfNotice(kUnmountAssistantEnded), 0);
  volume->GetVolumeInfo()->fUnmountAnnounced = false;
  EXPECT_FALSE(ValueOf<bool>(volume, prIsAboutToUnmount));
}

using WatchingAsRoot = WatchingTest;

TEST_F(WatchingAsRoot, AVolumeIsFollowedWhenAFolderAboveItsMountPointIsRenamed) {
  Folder("a/point");
  // Mounting needs privileges that an ordinary test run lacks.
  if (mount("memory", At("a/point").c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP();
  const TNodePtr folder = ObservedFolder("a/point/b");
  Move("a", "z");
  EXPECT_TRUE(fClient.WaitUntil([&] { return folder->Path() == Text(At("z/point/b")); }));
  EXPECT_TRUE(HearsOfNewFileIn("z/point/b"));
  // Detaching takes the volume out of the tree at once, even if something still has it open.
  umount2(At("z/point").c_str(), MNT_DETACH);
}

TEST_F(WatchingAsRoot, AnObservedFolderShowsTheVolumeThatIsMountedOnIt) {
  const TNodePtr parent = ObservedFolder("a");
  File("a/point/covered");
  ASSERT_TRUE(fClient.WaitFor(kEventChildAdded, "point"));
  const TNodePtr point = ObservedFolder("a/point");
  if (mount("memory", At("a/point").c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP();
  // The observer follows its node to the volume, or hears that the node has gone.
  File("a/point/mounted");
  // The volume hides "covered", so a node that stays must show "mounted" alone.
  EXPECT_TRUE(fClient.WaitUntil(
      [&] { return point->IsRemoved() || NamesInGraph(point) == NamesOnDisk("a/point"); }));

  // Asks for the node anew, since the earlier one may have been removed when the volume was
  // mounted.
  const TNodePtr volume = ObservedFolder("a/point");
  EXPECT_TRUE(HearsOfNewFileIn("a/point"));
  umount2(At("a/point").c_str(), MNT_DETACH);
  EXPECT_TRUE(fClient.WaitUntil([&] {
    // After the unmount the disk shows "covered" again, and the files made on the volume must be
    // gone from a node that stays.
    const bool isCurrent = volume->IsRemoved() || NamesInGraph(volume) == NamesOnDisk("a/point");
    return isCurrent && parent->FindChildButDontSynchronize("point");
  }));
}

}  // namespace
