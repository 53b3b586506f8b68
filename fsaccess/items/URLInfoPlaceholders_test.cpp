/*
 * Creates placeholder files and folders, looks them up again by name, and checks which files the
 * lookup deletes. A placeholder that has been written to counts as stale and goes, unless it is
 * open or lies in a drop box. Files without the placeholder type must survive every lookup. The
 * source lies in a folder of its own, so its name is free in the test's folder.
 */
#include "fsaccess/items/ItemTest.h"
#include "tests/MountedVolume.h"

namespace {

class URLInfoPlaceholdersTest : public ItemTest {
 protected:
  // Returns the status of CreateLockFile, which sets fOut only if it succeeds.
  int32_t MakeLockFile(const TString& name, const std::string& folder = "") {
    return Item(folder)->CreateLockFile(fSource, &name, Mode(0644).get(), false, fOut, true);
  }
  Ptr fSource = File("sources/a.txt");
  Ptr fOut;
};

TEST_F(URLInfoPlaceholdersTest, PlaceholdersAreKnownByTheirTypeOrDate) {
  Set("sources/a.txt", kQkURLHasHiddenExtensionKey);
  // Made anew, because the first object was created before the extension was hidden.
  fSource = Item("sources/a.txt");
  ASSERT_EQ(Item()->CreateLockFile(fSource, nullptr, Mode(0644).get(), false, fOut, true), 0);
  EXPECT_TRUE(fOut->IsLockFile() && fOut->HasHiddenExtension());
  EXPECT_EQ(Item("a.txt")->GetType(), 0x62726F6Bu);
  EXPECT_EQ(Item("a.txt")->GetCreator(), "HLVX"_4cc);
  EXPECT_EQ(Item("a.txt")->GetCreationDate(), -3061152000.0);
  // The name is now held by the first placeholder, so a second one cannot be made.
  EXPECT_EQ(MakeLockFile("a.txt"), -48);

  const TString name = "folder";
  ASSERT_EQ(Item()->CreateLockDirectory(fSource, &name, Mode(0755).get(), false, fOut, true, true),
            0);
  EXPECT_TRUE(Item("folder")->IsLockFile());
  EXPECT_FALSE(fSource->IsLockFile() || Item("sources")->IsLockFile());
}

TEST_F(URLInfoPlaceholdersTest, OnlyAPlaceholderIsEverDeletedOrTakenForOne) {
  File("empty");
  File("users", "text");
  MakeLink("link", "unused");
  for (const char* name : {"unused", "stale", "open"}) ASSERT_EQ(MakeLockFile(name), 0);
  Write("stale", "half");
  // The stream stays open until the test ends. Content makes the file stale like the other one,
  // and only being open protects it from deletion.
  const std::ifstream open(Write("open", "half"));

  // "sources" is an ordinary folder, and folders are accepted without a look at their date.
  for (const char* name : {"unused", "sources"}) EXPECT_TRUE(Item()->LockItemExists(name, fOut));
  for (const char* name : {"empty", "users", "link", "open"}) {
    EXPECT_FALSE(Item()->LockItemExists(name, fOut)) << name;
    EXPECT_TRUE(Has(name)) << name;
  }
  // The lookup reports false even though it has just cleared the name.
  EXPECT_FALSE(Item()->LockItemExists("stale", fOut) || Has("stale"));
  EXPECT_FALSE(Item()->LockItemExists("", fOut));
}

TEST_F(URLInfoPlaceholdersTest, NothingIsDeletedInADropBox) {
  Folder("box");
  ASSERT_EQ(MakeLockFile("stale", "box"), 0);
  Write("box/stale", "half");
  // Writing and searching without reading is what makes the folder a drop box.
  SetMode("box", 0300);
  EXPECT_FALSE(Item("box")->LockItemExists("stale", fOut));
  EXPECT_TRUE(Has("box/stale"));
  SetMode("box", 0700);
}

using URLInfoPlaceholdersAsRoot = URLInfoPlaceholdersTest;

TEST_F(URLInfoPlaceholdersAsRoot, AVolumeWithoutAttributesHasPlaceholdersAndLocks) {
  const MountedVolume plain(MountedVolume::WithoutAttributes{});
  if (!plain.IsMounted()) GTEST_SKIP() << "may not mount";
  ASSERT_EQ(MakeLockFile("a", plain.Path()), 0);
  EXPECT_TRUE(Item(plain.Path("a"))->IsLockFile());
  Lock(plain.Path("a"));
  // forceUnlink is set in both calls, so the lock alone decides: the file goes only when
  // clearLocks is set too.
  EXPECT_EQ(fOut->Delete(false, true), -5000);
  EXPECT_EQ(fOut->Delete(true, true), 0);
}

}  // namespace
