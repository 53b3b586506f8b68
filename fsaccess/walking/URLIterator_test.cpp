/*
 * Checks the flat, the recursive and the record-filling walk on real folders. Children and Tree
 * run a walk to its end and flatten it into a list of names, with the status as last entry unless
 * it is -1417, so one comparison covers both items and outcome. Tests that change the tree during
 * the walk step by hand instead.
 */
#include "fsaccess/walking/URLIterator.h"

#include <sys/mount.h>

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/walking/FSIterator.h"
#include "fsaccess/walking/RecursiveIterator.h"
#include "platform/files/FolderChanges.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class URLIteratorTest : public ItemTest {
 protected:
  using Names = std::vector<std::string>;

  // Ends with the status, unless that is the end.
  Names Children(const std::string& folder = "") {
    TQkURLIterator walk(*Item(folder), TQkURLInfo::GetBasicInfoPropertyKeys(), false);
    Names names;
    int32_t status;
    while ((status = walk.Next(fItem)) == 0) names.push_back(fItem->Name().Str());
    if (status != -1417) names.push_back(std::to_string(status));
    return names;
  }

  // "/name" for the end of a folder, "name*" inside a package.
  Names Tree(const std::string& root, bool filter = true) {
    TFSRecursiveIterator walk(Item(root)->URL(), nullptr, filter);
    Names names;
    int32_t status;
    // A finished folder answers -8099, which is not an end, so the loop has to accept it beside 0.
    while ((status = walk.Next(fItem)) == 0 || status == -8099)
      names.push_back((status ? "/" : "") + fItem->Name().Str() +
                      (walk.IsInsidePackage() ? "*" : ""));
    if (status != -1417) names.push_back(std::to_string(status));
    return names;
  }

  // Each step binds this one record anew, so the helpers take the name out before the next step.
  const Ptr fItem = Unbound();
};

TEST_F(URLIteratorTest, ListsFilesFoldersAndLinks) {
  // The byte FF never occurs in UTF-8; the name has to come back unchanged all the same.
  File("not \xFF UTF-8");
  Folder("folder");
  MakeLink("link", "folder");
  Files::MakePipe(Path("pipe"), 0600);
  EXPECT_THAT(Children(), UnorderedElementsAre("not \xFF UTF-8", "folder", "link"));
  EXPECT_THAT(Children("folder"), ElementsAre());
}

TEST_F(URLIteratorTest, AFolderThatCannotBeReadDoesNotSeemEmpty) {
  File("closed/a");
  SetMode("closed", 0);
  MakeLink("link", ".");
  EXPECT_THAT(Children("closed"), ElementsAre("-5000"));
  EXPECT_THAT(Children("missing"), ElementsAre("-43"));
  EXPECT_THAT(Children("link"), ElementsAre("-1407"));
  EXPECT_THAT(Tree("missing"), ElementsAre("-43"));
  // Inside a tree the same unreadable folder is no error: it is told before and after, with
  // nothing from within.
  EXPECT_THAT(Tree(""), testing::IsSupersetOf({"closed", "/closed", "link"}));
  // Reading without searching gives the names but no way to reach the items, and must not look
  // like an empty folder either.
  SetMode("closed", 0400);
  EXPECT_THAT(Children("closed"), ElementsAre("-5000"));
  SetMode("closed", 0700);
}

TEST_F(URLIteratorTest, ALargeFolderComesWholeButForWhatVanishes) {
  constexpr int kCount = 5000;
  // Sizes run from 0 to 6, so each size can be checked against the number in the name.
  for (int i = 0; i < kCount; ++i) Write(std::to_string(i), std::string(i % 7, 'x'));
  TQkURLIterator walk(*Item(), nullptr, true);
  std::set<int> seen;
  while (walk.Next(fItem) == 0) {
    const int number = std::stoi(fItem->Name().Str());
    EXPECT_EQ(fItem->GetNumericalProperty(kQkURLFileSizeKey), number % 7);
    EXPECT_TRUE(seen.insert(number).second);
    // Runs only after the first item, when one number has been seen, and removes the 2500 odd
    // files while the walk is under way.
    for (int i = 1; seen.size() == 1 && i < kCount; i += 2)
      std::filesystem::remove(Path(std::to_string(i)));
  }
  // All 2500 even files must come. Odd ones may still come if they were read before their removal,
  // so the next check only asks that some are missing.
  EXPECT_EQ(std::ranges::count_if(seen, [](int number) { return number % 2 == 0; }), kCount / 2);
  EXPECT_LT(seen.size(), size_t{kCount});
}

TEST_F(URLIteratorTest, ATreeTellsItsFoldersTwiceAndKnowsItsPackages) {
  File("tree/folder/a.app/inner/file");
  // The package has no star when it is entered but has one when it is finished; folder, around it,
  // has none at either end.
  EXPECT_THAT(Tree("tree"),
              ElementsAre("folder", "a.app", "inner*", "file*", "/inner*", "/a.app*", "/folder"));
  EXPECT_THAT(Tree("tree/folder/a.app"), ElementsAre("inner*", "file*", "/inner*"));
  Files::MakePipe(MakeFolder("special") + "/pipe", 0600);
  EXPECT_THAT(Tree("special"), ElementsAre());
  EXPECT_THAT(Tree("special", false), ElementsAre("pipe"));
  // The "/a" adds two to the 1022 asked for, which makes 1024. The walk must say so rather than
  // leave the file out.
  File(FolderOfLength(1022) + "/a");
  EXPECT_THAT(Tree(FolderOfLength(1022)), ElementsAre("-1410"));
}

TEST_F(URLIteratorTest, ATreeDoesNotFollowALinkThatTakesAFoldersPlace) {
  File("outside/file");
  // The enumerator is opened by the first step, so the folder made on the next line is still
  // found.
  TFSRecursiveIterator walk(Folder("tree")->URL(), nullptr, true);
  Folder("tree/folder");
  ASSERT_EQ(walk.Next(fItem), 0);
  std::filesystem::remove(Path("tree/folder"));
  MakeLink("tree/folder", Path("outside"));
  // The folder was told already, so its end comes too, but outside/file never does.
  EXPECT_EQ(walk.Next(fItem), -8099);
  EXPECT_EQ(walk.Next(fItem), -1417);
}

TEST_F(URLIteratorTest, RecordsThatCannotBeFilledArePassedOver) {
  struct Record : IChildRecord, TQkURLInfo {
    int32_t InitializeAsChild(QkURLRef url, XjProperties) override {
      Initialize(url, true, true);
      return Name() == "bad" ? -36 : 0;
    }
    bool IsOrdinaryItem() const override { return Name() != "special"; }
  } record;
  for (const char* name : {"bad", "good", "special"}) File(name);
  TFSIterator walk(Item()->URL(), nullptr, XjProperties::Skip, false);
  // The second round shows that First begins anew after a walk has reached its end.
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(walk.First(record), 0);
    EXPECT_EQ(record.Name(), "good");
    EXPECT_EQ(walk.Next(record), -1417);
  }
  EXPECT_EQ(TFSIterator(nullptr, nullptr, XjProperties::Skip, false).First(record), -1417);
  EXPECT_EQ(TFSIterator(Item("missing")->URL(), nullptr, XjProperties::Skip, false).First(record),
            -43);
}

using URLIteratorAsRoot = URLIteratorTest;

TEST_F(URLIteratorAsRoot, AVolumeInsideATreeIsLeftAlone) {
  const std::string volume = MakeFolder("tree/volume");
  if (mount("memory", volume.c_str(), "tmpfs", 0, "mode=755") != 0) GTEST_SKIP() << "may not mount";
  // Written after the mount, so the file lies on the mounted volume and must not appear in the
  // walk.
  File("tree/volume/file");
  EXPECT_THAT(Tree("tree"), ElementsAre("volume", "/volume"));
  SetMode("tree", 0777);
  EXPECT_EQ(Item("tree")->CopyPermissionsDeep(), 0);
  // The root of the volume keeps the 0755 that it was mounted with, although the tree around it
  // has 0777.
  EXPECT_EQ(ModeOf("tree/volume"), 0755u);
  umount2(volume.c_str(), MNT_DETACH);
}

}  // namespace
