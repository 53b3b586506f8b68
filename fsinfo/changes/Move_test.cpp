/*
 * Checks moving and renaming against real files, a fake cloud drive and a small mounted volume.
 * Most tests call Move(), which keeps the resulting path in the fixture, so that the status, the
 * path and the files can be compared. Throughout, nothing may be overwritten, a replaced item must
 * not be taken for the record's, and a failed move must leave the source whole.
 */
#include <cerrno>

#include "fsinfo/changes/ChangeTest.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

class MoveTest : public ChangeTest {
 protected:
  int32_t Move(const TFSInfo::Ptr& item, const TFSInfo::Ptr& folder, const char* name = nullptr) {
    const TString text = name;
    return item->MoveAndRenameTo(*folder, name ? &text : nullptr, fPath);
  }

  TString fPath;
};

TEST_F(MoveTest, MovesUnderTheOldNameOrANewOne) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  // The byte 0xFF is not valid UTF-8, and the name must come through the move unchanged.
  EXPECT_EQ(Move(FileRecord("a\xFF", "text"), folder), kStatusOK);
  EXPECT_EQ(fPath, Text(At("folder/a\xFF")));
  EXPECT_EQ(Move(Listed("folder/a\xFF"), Record(), "../b"), kStatusOK);
  EXPECT_EQ(Read("..:b"), "text");
}

TEST_F(MoveTest, ReplacesNothingAndRefusesBadNames) {
  const TFSInfo::Ptr file = FileRecord("a", "a");
  File("b", "b");
  EXPECT_EQ(Move(file, Record(), "b"), kStatusExists);
  for (const char* name : {"", ".."}) EXPECT_EQ(Move(file, Record(), name), kStatusBadName);
  // 1020 characters, a slash and "abc" make 1024, which is over the limit.
  EXPECT_EQ(Move(file, Record(FolderOfLength(1020)), "abc"), kStatusBadName);
  // The path of an earlier call must not linger when the name is refused.
  EXPECT_EQ(fPath, "");
  EXPECT_EQ(Move(file, std::make_shared<TFSInfo>()), kStatusNoItem);
  EXPECT_EQ(Read("a") + Read("b"), "ab");
}

TEST_F(MoveTest, NeitherEndMayHaveBeenReplaced) {
  const TFSInfo::Ptr file = FileRecord("a"), folder = FolderRecord("folder");
  Replace("a");
  EXPECT_EQ(Move(file, folder), kStatusNotFound);
  EXPECT_EQ(file->Rename("b", /*acceptSameName=*/false).error, kStatusNotFound);
  // Replace() moves the former item to "old", so that name has to be free before the next call.
  std::filesystem::remove(At("old"));
  Replace("folder");
  // The record of "a" is new here, so only the replaced folder can be the cause.
  EXPECT_EQ(Move(Record("a"), folder), kStatusNotFound);
  EXPECT_EQ(Read("a"), "new");
}

TEST_F(MoveTest, AnItemThatHasMovedIsNoFailureThoughItCannotBeRead) {
  const TFSInfo::Ptr file = FileRecord("a"), folder = FolderRecord("folder");
  // The status call starts to fail once the item is in the folder, so the move itself is done and
  // only the reading afterwards goes wrong.
  if (!InterceptCalls(
          {SYS_statx}, [&] { return Has("folder/a") ? EIO : kLetCallPass; },
          [&] { EXPECT_EQ(Move(file, folder), kStatusOK); }))
    GTEST_SKIP() << "no calls can be intercepted";
}

TEST_F(MoveTest, RenamesInPlace) {
  const TFSInfo::Ptr file = FileRecord("a");
  EXPECT_EQ(file->Rename("a", /*acceptSameName=*/true).error, kStatusOK);
  EXPECT_EQ(file->Rename("a", /*acceptSameName=*/false).error, kStatusNothingChanged);
  const auto [path, status] = file->Rename("b", /*acceptSameName=*/false);
  EXPECT_EQ(status, kStatusOK);
  EXPECT_EQ(path, Text(At("b")));
  EXPECT_TRUE(Has("b") && !Has("a"));
  // The root has no parent, so this takes the way through the name property, which is refused.
  EXPECT_EQ(Record("/")->Rename("volume", /*acceptSameName=*/false).error, kStatusNotSupported);
}

TEST_F(MoveTest, RenamingChangesOnlySomeVirtualRecords) {
  using enum FSInfoVirtualType;
  for (const FSInfoVirtualType kind : {Computer, Tag, RecentDocuments, Trash}) {
    TFSInfo record(kind, "old", nullptr, TCatalogInfo());
    EXPECT_EQ(record.Rename("new", /*acceptSameName=*/false).error, kStatusOK);
    // Trash is virtual too, but is not among the kinds that take a new name.
    EXPECT_EQ(record.Name(), kind == Trash ? "old" : "new");
  }
}

TEST_F(MoveTest, TheCloudDriveMovesItsPlaceholdersAndTheyHoldTheirNames) {
  WithSources(SourceMode::Legacy, [&](FakeSources& sources) {
    const std::string documents = MakeFolder("cloud/library/Documents");
    sources.cloudDrive->SetAccounts(
        {{.identifier = "me",
          .root = At("cloud"),
          .containers = {{.identifier = "library", .documentsPath = documents}}}});
    // This file stands for "a" in the cloud drive, though no file "a" exists in the folder.
    WriteList(documents + "/.a.wyrf", ZvDictionary::with({{kQkURLNameKey, "a"_qk}}));
    const TFSInfo::Ptr placeholder = Record(documents + "/.a.wyrf");
    const TFSInfo::Ptr folder = FolderRecord(documents + "/folder");

    EXPECT_EQ(Move(FileRecord("a"), Record(documents)), kStatusNameHeldByPlaceholder);
    // A placeholder is laid at the new place beforehand, so that its path can be found after the
    // move.
    WriteList(documents + "/folder/.a.wyrf", ZvDictionary::with({{kQkURLNameKey, "a"_qk}}));
    EXPECT_EQ(Move(placeholder, folder), kStatusOK);
    // The cloud drive is given the logical paths, while the caller gets the path of the
    // placeholder file.
    EXPECT_EQ(sources.cloudDrive->moves.Find(documents + "/a"), documents + "/folder/a");
    EXPECT_EQ(fPath, Text(documents + "/folder/.a.wyrf"));

    sources.cloudDrive->moveFailure.Set(tamsket::Failure{.code = EACCES});
    EXPECT_EQ(Move(placeholder, folder), kStatusAccessDenied);
    std::filesystem::remove_all(Path());  // this process ends without destroying the fixture
  });
}

using MoveTestAsRoot = MoveTest;

TEST_F(MoveTestAsRoot, ATreeMovesToAnotherVolumeWholeOrNotAtAll) {
  const MountedVolume volume("size=64k");
  if (!volume.IsMounted()) GTEST_SKIP() << "nothing can be mounted";
  File("tree/small", "text");
  File("tree/large", std::string(100'000, 'x'));
  // The large file of 100,000 bytes cannot fit into 64 KiB, or 65,536 bytes. Whatever was copied
  // before the space ran out must be gone again.
  EXPECT_EQ(Move(Record("tree"), Record(volume.Path())), kStatusDiskFull);
  EXPECT_TRUE(std::filesystem::is_empty(volume.Path()));

  // Removing it shows as well that the failed move left the source in place. The 4 bytes that
  // remain do fit.
  EXPECT_TRUE(std::filesystem::remove(At("tree/large")));
  EXPECT_EQ(Move(Record("tree"), Record(volume.Path())), kStatusOK);
  EXPECT_EQ(std::filesystem::file_size(volume.Path("tree/small")), 4u);
  EXPECT_FALSE(Has("tree"));
}

}  // namespace
