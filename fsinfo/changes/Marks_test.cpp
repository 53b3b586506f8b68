/*
 * Checks that the two marks reach the item on disk, and only the one that the record saw. Each
 * test changes the mark through a record and then looks at the item afresh.
 */
#include "fsinfo/changes/ChangeTest.h"

namespace {

using MarksTest = ChangeTest;

TEST_F(MarksTest, HidesOnlyAnExtensionThatMayBeHidden) {
  EXPECT_EQ(FileRecord("a.txt")->SetIsExtensionHidden(true), kStatusOK);
  EXPECT_TRUE(Item("a.txt")->HasHiddenExtension());
  EXPECT_EQ(FileRecord("plain")->SetIsExtensionHidden(true), kStatusOK);
  // Only with an extension in its name would the file show a mark that had been set by mistake.
  std::filesystem::rename(At("plain"), At("plain.txt"));
  EXPECT_FALSE(Item("plain.txt")->HasHiddenExtension());
}

TEST_F(MarksTest, HidesNoExtensionOfAFileThatHasTakenThePlaceOfTheRecords) {
  const TFSInfo::Ptr file = FileRecord("a.txt");
  Replace("a.txt");
  EXPECT_EQ(file->SetIsExtensionHidden(true), kStatusNotFound);
  EXPECT_FALSE(Item("a.txt")->HasHiddenExtension());
}

TEST_F(MarksTest, LockingChangesTheItemAndTheFlagButNoOtherValueOfTheRecord) {
  File("a", "old");
  const TFSInfo::Ptr file = Listed("a");
  // The file grows from 3 bytes to 6 behind the record's back, and locking must not make the
  // record read the new size.
  File("a", "longer");
  for (const bool locked : {true, false}) {
    EXPECT_EQ(file->SetIsUserLocked(locked), kStatusOK);
    EXPECT_EQ(file->IsLocked(), locked);
    EXPECT_EQ(IsLocked("a"), locked);
  }
  EXPECT_EQ(file->GetDataLogicalSize(), 3);
  EXPECT_EQ(TFSInfo().SetIsUserLocked(true), kStatusNoItem);
}

}  // namespace
