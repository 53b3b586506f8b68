/*
 * Moves real files to the trash of a home folder or of a mounted volume, then looks at the disk,
 * at the item that comes back and at the saved properties. The cases cover where an item came
 * from, names that are taken, several threads at once, refusals, and a process that ends before
 * the stores are closed. A refusal must leave both the item and the caller's target as they were.
 */
#include "copyengine/TrashMove.h"

#include "nodes/properties/PropertyTest.h"
#include "nodes/volumes/VolumeTest.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Leaves out entries that start with ".VK_", so that the counts below are of trashed items alone.
std::vector<std::string> NamesIn(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (!entry.path().filename().string().starts_with(".VK_"))
      names.push_back(entry.path().filename());
  }
  return names;
}

class TrashMove : public PropertyTest {
 protected:
  // Gives the path in the trash.
  std::string Trash(const std::string& name) const {
    Ptr target;
    EXPECT_EQ(MoveToTrash(Item(name), target), kStatusOK) << name;
    return target ? target->Path().Str() : "";
  }
  // For moves that must fail: gives the status, and checks that the target was not set on the way.
  int32_t Refusal(const Ptr& item) const {
    Ptr target;
    const int32_t status = MoveToTrash(item, target);
    EXPECT_FALSE(target);
    return status;
  }

  const std::string fTrash = fHome.Path(".Trash");
};

TEST_F(TrashMove, TheTrashKnowsWhereItsItemsCameFrom) {
  Comment(FileNode("f/a.txt", "content"), "text");
  const std::string path = Trash("f/a.txt");
  EXPECT_EQ(path, fTrash + "/a.txt");
  EXPECT_EQ(fHome.Read(".Trash/a.txt"), "content");

  const TNodePtr node = Node(path);
  const std::string location = ValueOf<TString>(node, prTrashItemOriginalLocation).Str();
  EXPECT_TRUE(At("f/").ends_with(location) && location.ends_with("f/")) << location;
  EXPECT_EQ(ValueOf<TString>(node, prTrashItemOriginalName), "a.txt");
  EXPECT_EQ(CommentOf(node), "text");
  // The comment has moved along with the file and the two notes of its origin have joined it,
  // while the old folder keeps no record.
  EXPECT_EQ(Saved(fTrash), "a.txt:cmmt a.txt:ptbL a.txt:ptbN");
  EXPECT_EQ(Saved("f"), "");
}

TEST_F(TrashMove, AnItemWhoseNameIsTakenGetsTheTime) {
  File("f/a.txt", "first");
  File("g/a.txt", "second");
  Trash("f/a.txt");
  // The name in the trash gets the time, but the recorded original name stays "a.txt", or putting
  // it back would give it the wrong one.
  const std::string path = Trash("g/a.txt");
  EXPECT_TRUE(path.starts_with(fTrash + "/a ") && path.ends_with(".txt")) << path;
  EXPECT_EQ(fHome.Read(".Trash/a.txt"), "first");
  EXPECT_EQ(fHome.Read(path.substr(fHome.Path().size() + 1)), "second");
  EXPECT_EQ(ValueOf<TString>(Node(path), prTrashItemOriginalName), "a.txt");
}

// A hundred items named "a" compete for one name. Two threads may also arrive at the same
// millisecond, and then the name with the time is taken too and the move has to try again.
TEST_F(TrashMove, ThreadsThatTrashTheSameNameLoseNothing) {
  constexpr int kThreads = 4;
  constexpr int kItems = 25;
  for (int i = 0; i < kThreads * kItems; ++i) File(std::to_string(i) + "/a");
  {
    // The threads are joined at the end of this block, so the counts after it see only finished
    // moves.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
      threads.emplace_back([this, thread] {
        for (int i = 0; i < kItems; ++i) Trash(std::to_string(thread * kItems + i) + "/a");
      });
    }
  }
  EXPECT_EQ(NamesIn(fTrash).size(), kThreads * kItems);
  const std::string saved = Saved(fTrash);
  // Each saved location has one "L", in its code ptbL, and names made of "a" and a time have none.
  EXPECT_EQ(std::ranges::count(saved, 'L'), kThreads * kItems);
}

TEST_F(TrashMove, AnItemInTheTrashStaysAndCanStillBePutBack) {
  File("f/a");
  const std::string path = Trash("f/a");
  // The second move finds the item's parent to be the trash and returns the same item, without
  // noting the trash as its origin.
  EXPECT_EQ(Trash(path), path);
  EXPECT_THAT(NamesIn(fTrash), ElementsAre("a"));
  EXPECT_TRUE(ValueOf<TString>(Node(path), prTrashItemOriginalLocation).EndsWith("f/"));
}

TEST_F(TrashMove, WhatCannotMoveStaysWhereItIs) {
  EXPECT_EQ(Refusal(Unbound()), kStatusNoItem);
  EXPECT_EQ(Refusal(Item("none")), kStatusNotFound);

  // The item was read before another file took its path. The move must not fall back on the path,
  // or it would trash the new file.
  const Ptr replaced = File("a", "old");
  RenameOnDisk("a", "kept");
  File("a", "new");
  EXPECT_EQ(Refusal(replaced), kStatusNotFound);
  EXPECT_EQ(Read("a"), "new");

  File("f/b");
  // Without write permission on the folder, the entry cannot be taken out of it. The mode is
  // restored below, since the next move needs it.
  SetMode("f", 0500);
  EXPECT_EQ(Refusal(Item("f/b")), kStatusAccessDenied);
  EXPECT_TRUE(Has("f/b"));
  SetMode("f", 0700);

  Trash("f/b");
  // Neither the trash itself nor the home folder around it can go into the trash, which still
  // holds just "b" afterwards.
  EXPECT_NE(Refusal(Item(fTrash)), kStatusOK);
  EXPECT_NE(Refusal(Item(fHome.Path())), kStatusOK);
  EXPECT_THAT(NamesIn(fTrash), ElementsAre("b"));
}

// A program may end without closing the library, while the stores wait for their next flush.
TEST(TrashMoveAtExit, TheTrashIsWritten) {
  constexpr char kIsSecondRun[] = "TAMSKET_TEST_TRASHES";
  std::optional<HomeFolder> home;  // the process that the test starts has the same
  // Only the first run makes a home. The second inherits HOME and this variable, and so works in
  // the same folder, where the first can look afterwards.
  if (!std::getenv(kIsSecondRun)) home.emplace();
  const std::string path = std::getenv("HOME");
  setenv(kIsSecondRun, "", 1);
  // In this style the child starts the program anew and runs this test up to the EXPECT_EXIT,
  // instead of going on from a fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&] {
    OpenGraph();
    for (const char* name : {"a", "b", "c"}) {
      std::ofstream(path + "/" + name);
      const auto item = std::make_shared<TQkURLInfo>();
      item->Initialize((path + "/" + name).c_str());
      TQkURLInfo::Ptr target;
      if (MoveToTrash(item, target) != kStatusOK) std::exit(1);
    }
    // Exit handlers still run here, but no destructors of locals, and nothing closes the library
    // explicitly.
    std::exit(0);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
  unsetenv(kIsSecondRun);

  const auto trash = std::make_shared<TQkURLInfo>();
  trash->Initialize((path + "/.Trash").c_str());
  // Read from the disk by the parent, which has moved nothing itself, so the records can only come
  // from the child.
  const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(trash);
  EXPECT_THAT(store->UniqueNameList(prTrashItemOriginalLocation),
              UnorderedElementsAre("a", "b", "c"));
}

using TrashMoveAsRoot = VolumeTest;

TEST_F(TrashMoveAsRoot, EachVolumeHasItsOwnTrash) {
  Mount("disk");
  File("disk/f/a");
  Ptr target;
  ASSERT_EQ(MoveToTrash(Item("disk/f/a"), target), kStatusOK);
  EXPECT_EQ(target->Path(), Text(At("disk/.Trashes/0/a")));
  // The location counts from the root of the volume, not from where it is mounted.
  EXPECT_EQ(ValueOf<TString>(Node(target->Path().Str()), prTrashItemOriginalLocation), "/f/");

  target = nullptr;
  // The root of a mounted volume is refused. The target was cleared first, so that nothing of the
  // earlier move is left in it.
  EXPECT_EQ(MoveToTrash(Item("disk"), target), kStatusBusy);
  File("disk/f/b");
  // From here on the volume is read-only, so the refusal comes before any search for a trash
  // folder.
  ASSERT_EQ(mount(nullptr, At("disk").c_str(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
  EXPECT_EQ(MoveToTrash(Item("disk/f/b"), target), kStatusNoTrash);
  EXPECT_TRUE(Has("disk/f/b"));
}

}  // namespace
