/*
 * Exercises the favourites list through its public calls, against files in a temporary home that
 * ListTest provides. A test changes fList or the file beneath it, then reads names, properties,
 * seeds and notices back. A second list object on the same file plays the other process, so
 * whatever passes between the two has gone through the disk. Error codes are checked together with
 * what the list still holds afterwards, because a refused change must leave no trace.
 */
#include "platform/lists/SharedFileList.h"

#include <cmath>
#include <filesystem>

#include "platform/lists/ListFile.h"
#include "platform/lists/ListTest.h"
#include "tests/FileSizeLimit.h"

namespace {

class SharedFileListTest : public ListTest {
 protected:
  // Relative to the test's home. It must be the very file that the favourites list uses, since
  // tests delete it, damage it and open it a second time.
  static constexpr const char* kFile = ".config/tamsket/FavoriteItems.plist";

  SharedFileListTest() { fList = XjSharedFileListCreate(kXjSharedFileListFavoriteItems).get(); }

  // The list as another process has it.
  XjSharedFileListRef OtherList() { return ListOn(std::make_unique<ListFile>(fHome.Path(kFile))); }

  // Without a name the item takes that of its target, and the null place puts it last. A path that
  // does not exist gives null. URLs that are not files pass through here too.
  TRef<XjSharedFileListItemRef> InsertFile(const std::string& path) {
    return XjSharedFileListInsertItemURL(fList, nullptr, nullptr, URL(path).get(), nullptr);
  }
};

// Creating and reading a list must not even make the folder. An empty list without a file still
// has a seed other than 0.
TEST_F(SharedFileListTest, StartsEmptyAndWritesNothing) {
  EXPECT_EQ(Names(), "");
  EXPECT_NE(Snapshot().seed, 0u);
  EXPECT_FALSE(fHome.Has(".config"));
}

TEST_F(SharedFileListTest, InsertsMovesAndRemoves) {
  const auto b = Insert("b");
  const auto d = Insert("d", kXjSharedFileListItemLast);
  const auto a = Insert("a", kXjSharedFileListItemBeforeFirst);
  Insert("c", b.get());
  EXPECT_EQ(Names(), "a b c d");

  // From "a b c d", moving a to the end gives "b c d a", and moving d to the front gives "d b c
  // a". Moving b behind itself succeeds and changes nothing.
  EXPECT_EQ(XjSharedFileListItemMove(fList, a.get(), nullptr), kNoError);
  EXPECT_EQ(XjSharedFileListItemMove(fList, d.get(), kXjSharedFileListItemBeforeFirst), kNoError);
  EXPECT_EQ(XjSharedFileListItemMove(fList, b.get(), b.get()), kNoError);
  EXPECT_EQ(Names(), "d b c a");
  EXPECT_EQ(XjSharedFileListItemMove(fList, d.get(), b.get()), kNoError);
  EXPECT_EQ(XjSharedFileListItemRemove(fList, a.get()), kNoError);
  EXPECT_EQ(Names(), "b d c");
  EXPECT_EQ(XjSharedFileListRemoveAllItems(fList), kNoError);
  EXPECT_EQ(Names(), "");
}

TEST_F(SharedFileListTest, RefusesAnItemThatHasLeft) {
  const auto gone = Insert("gone");
  const auto kept = Insert("kept");
  XjSharedFileListItemRemove(fList, gone.get());

  // The departed item is refused in each role: as the one to remove, as the place to move or
  // insert behind, and as the owner of a property. Its name can still be read, because that asks
  // no disk.
  EXPECT_EQ(XjSharedFileListItemRemove(fList, gone.get()), kENOENT);
  EXPECT_EQ(XjSharedFileListItemMove(fList, kept.get(), gone.get()), kENOENT);
  EXPECT_EQ(XjSharedFileListItemSetProperty(gone.get(), "key"_qk, kQkBooleanTrue), kENOENT);
  EXPECT_FALSE(Insert("new", gone.get()));
  EXPECT_EQ(Names(), "kept");
  EXPECT_EQ(NameOf(gone), "gone");
}

TEST_F(SharedFileListTest, PropertiesReachOtherProcessesWithTheirTypes) {
  const auto item = Insert("a");
  // The number 1 must not pass for a boolean, so the flag counts as set only once it holds
  // kQkBooleanTrue.
  XjSharedFileListItemSetProperty(item.get(), "flag"_qk, ZvNumber::with(int16_t{1}).get());
  EXPECT_FALSE(Has(item, "flag"_qk));
  XjSharedFileListItemSetProperty(item.get(), "flag"_qk, kQkBooleanTrue);
  XjSharedFileListSetProperty(fList, kXjSharedFileListVersion, ZvNumber::with(int64_t{4}).get());

  // From here on the answers come from a new list object that has only the file to go by, which
  // shows that types and IDs were written and not just remembered.
  fList = OtherList();
  EXPECT_TRUE(Has(Item("a"), "flag"_qk));
  EXPECT_EQ(XjSharedFileListItemGetID(Item("a").get()), XjSharedFileListItemGetID(item.get()));
  EXPECT_EQ(XjSharedFileListCopyProperty(fList, kXjSharedFileListVersion)->description(), "4");
}

TEST_F(SharedFileListTest, FollowsAFileThatIsRenamed) {
  // The byte E9 alone is not valid UTF-8, yet such a file name must come through unchanged.
  const auto item = InsertFile(fHome.MakeFolder("caf\xE9"));
  EXPECT_EQ(NameOf(item), "caf\xE9");
  EXPECT_TRUE(Has(item, kXjSharedFileListItemTargetIsDirectory));
  EXPECT_FALSE(Has(item, kXjSharedFileListItemTargetIsVolume));

  std::filesystem::rename(fHome.Path("caf\xE9"), fHome.Path("b:r"));
  // The bookmark finds the folder under its new name before any update. The update then notes that
  // name, in which the colon on the disk is shown as a slash.
  EXPECT_EQ(TargetOf(item), fHome.Path("b:r"));
  EXPECT_EQ(XjSharedFileListItemUpdate(item.get()), kNoError);
  EXPECT_EQ(NameOf(item), "b/r");

  std::filesystem::remove(fHome.Path("b:r"));
  EXPECT_EQ(TargetOf(item), "none");
  EXPECT_EQ(XjSharedFileListItemUpdate(item.get()), kENOENT);
  EXPECT_FALSE(InsertFile(fHome.Path("b:r")));
  EXPECT_TRUE(Has(InsertFile("/"), kXjSharedFileListItemTargetIsVolume));
}

TEST_F(SharedFileListTest, AnswersOtherURLsAsTheyAre) {
  // Escapes such as %20 and the capital in a scheme must come back exactly as given.
  for (const char* const url : {"x-corvell-wayfentag:To%20do", "x-wayfen-provider:a.b",
                                "x-wayfen-Chorvia:17", "x-corvell-wayfen:ostrel"})
    EXPECT_EQ(TargetOf(InsertFile(url)), url);
}

TEST_F(SharedFileListTest, TheSeedChangesWithTheListOnly) {
  const auto item = Insert("a");
  const uint32_t seed = Snapshot().seed;
  // The only item is already last, so this move changes nothing and must keep the seed.
  XjSharedFileListItemMove(fList, item.get(), kXjSharedFileListItemLast);
  EXPECT_EQ(Snapshot().seed, seed);

  // The new file will hold one item after one insertion, just as the old one did. A seed that
  // merely counted changes within the file would come out the same again.
  std::filesystem::remove(fHome.Path(kFile));
  Insert("b");
  EXPECT_NE(Snapshot().seed, seed);
}

// Observers take a snapshot at each notice, so a change at every reading would never end.
TEST_F(SharedFileListTest, ADateThatIsNoNumberDoesNotChangeAtEveryReading) {
  // NaN is not equal even to itself, so comparing the values just read with the earlier ones would
  // find a difference each time.
  XjSharedFileListSetProperty(fList, "date"_qk, ZvDate::with(NAN).get());
  EXPECT_EQ(Snapshot().seed, Snapshot().seed);
}

TEST_F(SharedFileListTest, TellsOfItsOwnChangesUntilTheObserverIsRemoved) {
  Observe();
  EXPECT_FALSE(HasNotice());
  Insert("a");
  EXPECT_TRUE(HasNotice());
  StopObserving();
  Insert("b");
  EXPECT_FALSE(HasNotice());
}

TEST_F(SharedFileListTest, TellsOfTheFirstFileThatAnotherProcessWrites) {
  // Neither the file nor its folder exists yet, so watching must also work for a place that
  // appears later.
  Observe();
  XjSharedFileListInsertItemURL(OtherList(), nullptr, "a"_qk, URL("x-test:a").get(), nullptr);
  AwaitNotice();
  EXPECT_EQ(Names(), "a");
}

TEST_F(SharedFileListTest, ItemsSurviveChangesByAnotherProcess) {
  const auto item = Insert("a");
  Observe();
  // The twin is the other list's object for the same entry. Changing it must show in the item held
  // here, which has to remain the same object.
  const auto twin = XjSharedFileListCopySnapshot(OtherList())->items.at(0);
  XjSharedFileListItemSetProperty(twin.get(), kXjSharedFileListItemHidden, kQkBooleanTrue);
  AwaitNotice();
  EXPECT_TRUE(Has(item, kXjSharedFileListItemHidden));
  EXPECT_EQ(Item("a"), item);
}

TEST_F(SharedFileListTest, AFailedWriteChangesNothing) {
  const auto item = Insert("a");
  // A URL object is not something that a property list can hold, so it is refused before the disk
  // matters.
  EXPECT_EQ(XjSharedFileListItemSetProperty(item.get(), "url"_qk, URL("/").get()), kEINVAL);
  {
    // The limit makes the write fail midway. It ends with this block, so the checks below run
    // under normal conditions.
    const FileSizeLimit fullDisk(10);
    EXPECT_EQ(XjSharedFileListItemSetProperty(item.get(), "flag"_qk, kQkBooleanTrue), kEFBIG);
  }
  EXPECT_FALSE(Has(Item("a"), "flag"_qk));
  EXPECT_FALSE(fHome.Has(std::string(kFile) + ".new"));
}

TEST_F(SharedFileListTest, ADamagedFileGivesNoListAndIsKept) {
  Insert("a");
  fHome.Write(kFile, "rubbish");
  EXPECT_FALSE(XjSharedFileListCreate(kXjSharedFileListFavoriteItems));
  EXPECT_FALSE(XjSharedFileListCopySnapshot(fList));
  // Even emptying the list is refused, as it would overwrite contents that could not be read. The
  // list of tags has a file of its own and still opens.
  EXPECT_EQ(XjSharedFileListRemoveAllItems(fList), kEIO);
  EXPECT_EQ(fHome.Read(kFile), "rubbish");
  EXPECT_TRUE(XjSharedFileListCreate(kXjSharedFileListWayfenProjectsItems));

  // Callers pass on the list that they did not get.
  EXPECT_FALSE(XjSharedFileListCopyProperty(nullptr, kXjSharedFileListVersion));
  EXPECT_EQ(XjSharedFileListSetProperty(nullptr, kXjSharedFileListVersion, nullptr), kEINVAL);
  EXPECT_EQ(XjSharedFileListRemoveAllItems(nullptr), kEINVAL);
}

TEST_F(SharedFileListTest, TellsOfAFileThatCanBeReadAgain) {
  Insert("a");
  const uint32_t seed = Snapshot().seed;
  const std::string sound = fHome.Read(kFile);
  Observe();
  fHome.Write(kFile, "rubbish");
  // This reading lets the list see the damage. The file then gets back its earlier bytes, and the
  // seed must differ all the same, with a notice to observers.
  EXPECT_FALSE(XjSharedFileListCopySnapshot(fList));
  fHome.Write(kFile, sound);
  EXPECT_NE(Snapshot().seed, seed);
  EXPECT_TRUE(HasNotice());
}

}  // namespace
