/*
 * Runs CreateDirectory and CreateFile on a temporary folder and checks both the status and what is
 * on the disk afterwards. The parameterised cases send files and folders through one Create
 * function, with the new record in fOut. The others cover what only files have: type, flags, fork,
 * and removal after a failure. Two of them step in during system calls, and they are skipped where
 * that is impossible.
 */
#include <cerrno>

#include "fsinfo/changes/ChangeTest.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

// Each case runs for a new file and for a new folder.
class CreateTest : public ChangeTest, public testing::WithParamInterface<ItemKind> {
 protected:
  int32_t Create(const TFSInfo& folder, const TString& name, INameSource* names = nullptr) {
    return GetParam() == ItemKind::Folder ? folder.CreateDirectory(name, names, fOut)
                                          : folder.CreateFile(name, names, {}, fOut);
  }
};
INSTANTIATE_TEST_SUITE_P(Changes, CreateTest, testing::Values(ItemKind::File, ItemKind::Folder));

TEST_P(CreateTest, ATakenNameIsRefusedOrGivesWayToTheNext) {
  File("a:b", "mine");
  // A symlink that leads nowhere still takes its name, so the first free one is "a:b 3".
  MakeLink("a:b 2", "nowhere");
  EXPECT_EQ(Create(*Record(), "a/b"), kStatusExists);
  EXPECT_EQ(fOut, nullptr);

  NumberedNames names, again;
  ASSERT_EQ(Create(*Record(), "a/b", &names), kStatusOK);
  EXPECT_EQ(fOut->Name(), "a:b 3");
  EXPECT_EQ(StatusOf("a:b 3").kind, GetParam());
  // A fresh source finds "a:b", "a:b 2" and "a:b 3" all taken, and the attempt ends there.
  EXPECT_EQ(Create(*Record(), "a/b", &again), kStatusCancelled);
  EXPECT_EQ(Read("a:b"), "mine");
  // It would exist if the symlink had been followed.
  EXPECT_FALSE(Has("nowhere"));
}

TEST_P(CreateTest, RefusesNamesThatAreNoneAndPathsThatAreTooLong) {
  for (const char* name : {"", ".", ".."}) EXPECT_EQ(Create(*Record(), name), kStatusNoPath);
  const TFSInfo::Ptr deep = Record(FolderOfLength(1020));
  // With the separator, 1020 + 1 + 3 makes 1024, one too many; "ab" gives 1023 and fits.
  EXPECT_EQ(Create(*deep, "abc"), kStatusNoPath);
  EXPECT_EQ(Create(*deep, "ab"), kStatusOK);
  EXPECT_EQ(Create(TFSInfo(), "a"), GetParam() == ItemKind::Folder ? kStatusNoPath : kStatusNoItem);
}

TEST_P(CreateTest, MakesNothingInAFolderThatHasTakenThePlaceOfTheRecords) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  // The record still stands for the earlier folder, so the one now at its path must stay empty.
  Replace("folder");
  EXPECT_EQ(Create(*folder, "a"), kStatusNotFound);
  EXPECT_FALSE(Has("folder/a"));
}

using CreateFileTest = ChangeTest;

TEST_F(CreateFileTest, GivesTheFileItsTypeFlagsAndFork) {
  const TFSInfo::NewFile icon = {"icon"_4cc, "HLVX"_4cc, /*isVisible=*/false,
                                 /*withResourceFork=*/true};
  ASSERT_EQ(Record()->CreateFile("a", nullptr, icon, fOut), kStatusOK);
  EXPECT_EQ(fOut->GetType(), icon.type);
  EXPECT_EQ(fOut->GetCreator(), icon.creator);
  // The 0x0010 of every new file, together with the invisible flag, 0x4000.
  EXPECT_EQ(fOut->GetWayfenFlags(), 0x4010);
  EXPECT_FALSE(fOut->Has(RecordFlag::kVisible));
  // A second fork is refused, which shows that the first was made. For "b" below the same call
  // succeeds, as none was asked for.
  EXPECT_EQ(fOut->CreateResourceFile(), kStatusExists);

  ASSERT_EQ(Record()->CreateFile("b", nullptr, {}, fOut), kStatusOK);
  EXPECT_EQ(fOut->GetWayfenFlags(), 0x0010);
  EXPECT_EQ(fOut->CreateResourceFile(), kStatusOK);
}

TEST_F(CreateFileTest, AFileThatCannotBeFinishedDoesNotStay) {
  const TFSInfo::Ptr folder = Record();
  int32_t status = kStatusOK;
  if (!InterceptCalls(
          {SYS_setxattr, SYS_lsetxattr, SYS_fsetxattr}, [] { return ENOSPC; },
          [&] { status = folder->CreateFile("a", nullptr, {}, fOut); }))
    GTEST_SKIP() << "no calls can be intercepted";
  EXPECT_EQ(status, kStatusDiskFull);
  EXPECT_FALSE(Has("a") || fOut);
}

TEST_F(CreateFileTest, SparesAFileThatTakesTheNewOnesPath) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  File("elsewhere/a", "precious");
  const auto swapOnceMade = [&] {
    // Swaps the folders at the first status call after the file exists. The check for "old" keeps
    // it from happening twice.
    if (!Has("old") && Has("folder/a")) {
      std::filesystem::rename(At("folder"), At("old"));
      MakeLink("folder", "elsewhere");
    }
    return kLetCallPass;
  };
  int32_t status = kStatusOK;
  if (!InterceptCalls({SYS_statx}, swapOnceMade, [&] {
        status = folder->CreateFile("a", nullptr, {.type = "clpt"_4cc}, fOut);
      }))
    GTEST_SKIP() << "no calls can be intercepted";
  EXPECT_EQ(status, kStatusNotFound);
  // The file that the path now leads to was not given the type "clpt".
  EXPECT_EQ(Record("elsewhere/a")->GetType(), 0u);
  // The new file was discarded through the open folder, which is called "old" by now.
  EXPECT_FALSE(Has("old/a"));
}

using CreateFileTestAsRoot = ChangeTest;

TEST_F(CreateFileTestAsRoot, ALocationCanBeMadeOnAVolumeWithoutForks) {
  const MountedVolume volume{MountedVolume::WithoutAttributes()};
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing can be mounted";
  // The fork is asked for and cannot be made, yet the file counts as finished.
  ASSERT_EQ(
      Record(volume.Path())->CreateFile("a.webloc", nullptr, {.withResourceFork = true}, fOut),
      kStatusOK);
  EXPECT_EQ(fOut->AddURLData(ZvURL::withString("news:a"_qk).get()), kStatusOK);
  TRef<QkURLRef> url;
  EXPECT_EQ(fOut->CopyLocationDataFromFile(url), kStatusOK);
  EXPECT_TRUE(url);
}

}  // namespace
