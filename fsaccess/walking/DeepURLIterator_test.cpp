#include "fsaccess/walking/DeepURLIterator.h"

#include <sys/mount.h>

#include "fsaccess/items/ItemTest.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// Tells what was done with it, and refuses the claim of "busy.app".
struct Reservations : IReservationStack {
  int32_t Push(TQkURLInfo::Ptr& folder, Claim claim) override {
    if (folder->Name() == "busy.app") return -8095;
    history += folder->Name().Str() + (claim == Claim::None ? "(" : "!(");
    return 0;
  }
  void Pop() override { history += ")"; }
  void RemoveAll() override {}
  std::string history;
};

class DeepURLIteratorTest : public ItemTest {
 protected:
  // A word for each step: the item's name or the status, then what else the step told.
  std::vector<std::string> Walk(TDeepQkURLIterator::Options options = {}) {
    TDeepQkURLIterator walk(*Item("root"), std::move(options));
    std::vector<std::string> words;
    const Ptr item = Unbound();
    int open = 1;
    for (int32_t status = 0; status != -1417;) {
      TDeepQkURLIterator::Step step;
      status = walk.Next(item, step);
      open += step.pushed - step.popped;
      if (step.unmatchedDestination)
        words.push_back("only " + step.unmatchedDestination->Name().Str());
      if (status != 0) {
        if (status != -1417) words.push_back(std::to_string(status));
        continue;
      }
      words.push_back(item->Name().Str() + (item->IsInPackage() ? " packed" : "") +
                      (walk.IsInsideInvisible() ? " unseen" : "") +
                      (step.isRepeatedHardlink ? " again" : "") +
                      (step.destinationMatch ? " matched" : ""));
    }
    EXPECT_EQ(open, 0);
    return words;
  }
};

TEST_F(DeepURLIteratorTest, KnowsWhereItIs) {
  File("root/a.app/.hidden/folder/file");
  EXPECT_THAT(Walk(),
              ElementsAre("a.app", ".hidden packed", "folder packed unseen", "file packed unseen"));
  File("root/b/plain");
  EXPECT_THAT(Walk(), testing::IsSupersetOf({"b", "plain"}));
}

TEST_F(DeepURLIteratorTest, KnowsAHardLinkThatItHasMet) {
  File("root/a/file");
  File("root/b/other");
  std::filesystem::create_hard_link(Path("root/a/file"), Path("root/b/file"));
  TDeepQkURLIterator::HardLinkSet links;
  EXPECT_THAT(Walk({.hardLinks = &links, .kind = CopyOperationKind::Sizing}),
              UnorderedElementsAre("a", "b", "file", "file again", "other"));
}

TEST_F(DeepURLIteratorTest, LeavesOutTrashFoldersAndWhatBackupsKeepForThemselves) {
  File("root/a/.Trashes/501/thrown");
  File("root/a/.Trash");
  File("root/.com.corvell.tessaryd.mvlist.plist");
  EXPECT_THAT(Walk({.skipTrash = true, .kind = CopyOperationKind::Restore}),
              ElementsAre("a", ".Trash"));
  EXPECT_EQ(Walk().size(), 6u);
}

TEST_F(DeepURLIteratorTest, GoesOnAfterAFolderThatCannotBeRead) {
  for (const char* name : {"root/a", "root/closed/b", "root/z"}) File(name);
  SetMode("root/closed", 0);
  EXPECT_THAT(Walk(), UnorderedElementsAre("a", "closed", "-5000", "z"));
  SetMode("root/closed", 0700);
}

TEST_F(DeepURLIteratorTest, AMergePairsItemsAndTellsWhatIsLeftOver) {
  for (const char* name : {"root/in/a", "root/in/b", "root/p.app/x", "to/root/in/b", "to/root/in/d",
                           "to/root/in/c", "to/root/.hidden", "to/root/p.app/x", "to/root/p.app/y"})
    File(name);
  EXPECT_THAT(
      Walk({.mapToDestination = true, .merge = true, .destination = Item("to")}),
      UnorderedElementsAre("in matched", "a", "b matched", "only c", "p.app matched", "x packed"));
}

TEST_F(DeepURLIteratorTest, ReservesTheFoldersOfPackages) {
  File("root/plain/a.app/inner/file");
  File("root/busy.app/never");
  File("root/z");
  Reservations reservations;
  EXPECT_THAT(Walk({.reservations = &reservations, .coordinatePackages = true}),
              UnorderedElementsAre("plain", "a.app", "inner packed", "file packed", "-8095", "z"));
  EXPECT_EQ(reservations.history, "a.app!(inner!())");
  reservations.history.clear();
  Walk({.reservations = &reservations, .coordinatePackages = true, .claimOnlyDataless = true});
  EXPECT_EQ(reservations.history, "a.app(inner())");
}

using DeepURLIteratorAsRoot = DeepURLIteratorTest;

TEST_F(DeepURLIteratorAsRoot, DoesNotEnterAVolume) {
  const std::string volume = MakeFolder("root/volume");
  if (mount("memory", volume.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "may not mount";
  File("root/volume/file");
  EXPECT_THAT(Walk(), ElementsAre("volume"));
  umount2(volume.c_str(), MNT_DETACH);
}

}  // namespace
