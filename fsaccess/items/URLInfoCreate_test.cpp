/*
 * Checks what creating files and folders does with taken names, unusable names, paths at the
 * length limit and security that grants too much. The tests make children through a folder's
 * record and compare the exact status, then look at the disk to see that a refused call left
 * nothing behind and an accepted one got the right mode.
 */
#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/NameSource.h"
#include "tests/SampleAccessList.h"

namespace {

// "a2", "a3", then no more.
class CountingNames : public INameSource {
  void SetSeed(const TString& seed, const TString&) override { fSeed = seed; }
  int32_t NextUniqueName(TString& name) override {
    name = fSeed + std::to_string(++fCount);
    return fCount <= 3 ? 0 : -128;
  }
  TString fSeed;
  // Raised before use, so 2 and 3 succeed and the third request returns -128, which the creating
  // call passes on.
  int fCount = 1;
};

class URLInfoCreateTest : public ItemTest {
 protected:
  Ptr fOut;
  const TRef<QkFileSecurityRef> fSecurity = Mode(0700);
};

TEST_F(URLInfoCreateTest, ANameThatIsTakenGivesWayToTheNext) {
  File("a", "mine");
  // The link leads to nothing, yet its name is taken and it must not be followed to create its
  // target.
  MakeLink("a2", Path("elsewhere"));
  EXPECT_EQ(Item()->CreateFile("a", nullptr, fSecurity.get(), false, fOut), -48);
  EXPECT_EQ(fOut, nullptr);
  CountingNames first, second;
  ASSERT_EQ(Item()->CreateFile("a", &first, fSecurity.get(), false, fOut), 0);
  EXPECT_EQ(fOut->Name(), "a3");
  // By now "a", "a2" and "a3" are all taken, the last by the call above.
  EXPECT_EQ(Item()->CreateDirectory("a", &second, fSecurity.get(), false, fOut), -128);
  EXPECT_EQ(Read("a"), "mine");
  EXPECT_FALSE(Has("elsewhere"));
}

TEST_F(URLInfoCreateTest, NothingIsMadeOutsideTheFolder) {
  const Ptr folder = Folder("folder");
  Folder("folder/a");
  for (const TString& name : NamesThatAreNone()) {
    EXPECT_EQ(folder->CreateFile(name, nullptr, fSecurity.get(), false, fOut), -8060);
    EXPECT_EQ(folder->CreateDirectory(name, nullptr, fSecurity.get(), false, fOut), -8060);
    EXPECT_FALSE(TQkURLInfo::CreateURLAppendingNameToDirectoryURL(folder->URL(), name, false));
    EXPECT_FALSE(folder->ItemExists(name, fOut));
  }
  EXPECT_TRUE(folder->ItemExists("a", fOut));
  EXPECT_EQ(folder->CreateFile("b", nullptr, nullptr, false, fOut), -8072);
}

TEST_F(URLInfoCreateTest, NothingIsMadeThatNoRecordCouldName) {
  // The slash counts too: 1020 + 1 + 2 bytes still fit, a third letter reaches the limit exactly,
  // and a fourth goes beyond it.
  const std::string path = FolderOfLength(1020);
  const Ptr folder = Item(path);
  EXPECT_EQ(folder->CreateFile("ab", nullptr, fSecurity.get(), false, fOut), 0);
  EXPECT_EQ(folder->CreateFile("abc", nullptr, fSecurity.get(), false, fOut), -1410);
  EXPECT_EQ(folder->CreateFile("abcd", nullptr, fSecurity.get(), false, fOut), -8060);
  EXPECT_EQ(folder->CreateDirectory("abc", nullptr, fSecurity.get(), false, fOut), -8060);
  EXPECT_FALSE(std::filesystem::exists(path + "/abc"));
}

TEST_F(URLInfoCreateTest, NewItemsGetNoRightsThatTheirSecurityOnlySeemsToGive) {
  // Without a mask, the modes checked below come from the creating code alone.
  const mode_t mask = umask(0);
  ASSERT_EQ(Item()->CreateFile("plain", nullptr, Mode(06700).get(), false, fOut), 0);
  ASSERT_EQ(Item()->CreateFile("program", nullptr, Mode(06500).get(), true, fOut), 0);
  const TRef<QkFileSecurityRef> masked = Mode(02760);
  masked->accessList = ListWithGroupRights(0);
  ASSERT_EQ(Item()->CreateDirectory("folder", nullptr, masked.get(), false, fOut), 0);
  umask(mask);
  EXPECT_EQ(ModeOf("plain"), 0644u);
  // Of 06500 the set-ID bits go, and the owner can write all the same.
  EXPECT_EQ(ModeOf("program"), 0700u);
  EXPECT_EQ(ModeOf("folder"), 0700u);
}

}  // namespace
