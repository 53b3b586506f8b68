// Copies into folders that are there already.
#include <fcntl.h>
#include <sys/stat.h>

#include "copyengine/CopyTest.h"
#include "copyengine/MovedSources.h"
#include "copyengine/SteppedCopy.h"
#include "fsaccess/items/SpecialDates.h"
#include "platform/files/ItemAttributes.h"

namespace {

class MergeTest : public CopyTest {
 protected:
  // The folder given is the parent, so "from" is merged with "to/from". A test hands in its
  // MovedSources through the rules.
  int32_t Merge(const CopyRules& rules = {}) {
    return SteppedCopy(Item("from"), Item("to"), kResolutionMerge, rules).Finish();
  }
  // A merge takes them for the same file.
  void GiveDateOf(const std::string& from, const std::string& to) const {
    const FileTime date = StatusOf(from).modified;
    const timespec time = {date.seconds, static_cast<long>(date.nanoseconds)};
    const timespec times[] = {time, time};
    // The date goes to a link itself, not to its target. One test dates a link whose target does
    // not exist, and following it would fail.
    EXPECT_EQ(utimensat(AT_FDCWD, At(to).c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
  }
  // The package has changed since the first copy, but most of its files have not.
  void MakeUpdatedPackage() {
    File("from/Some.app/program", "text");
    File("from/Some.app/.hidden", "text");
    File("from/Some.app/folder/inner", "text");
    Folder("to");
    ASSERT_EQ(Copy("from", "to"), kStatusOK);
    // Only this file is missing from "to/from" now.
    File("from/Some.app/new", "text");
  }
  static constexpr char kAll[] =
      "Some.app Some.app/.hidden Some.app/folder Some.app/folder/inner Some.app/new "
      "Some.app/program";
};

TEST_F(MergeTest, AReplacedPackageHasAllItsFiles) {
  MakeUpdatedPackage();
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(Names("to/from"), kAll);
}

TEST_F(MergeTest, APackageIsAlsoReplacedForAChangeDeepInIt) {
  File("from/Some.app/folder/inner", "text");
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // The inode tells whether the package's folder is still the same one. A merge that finds no
  // change must leave it in place.
  const uint64_t before = StatusOf("to/from/Some.app").inode;
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(StatusOf("to/from/Some.app").inode, before);
  // "other" is a byte longer than "text", so the two files differ in size whatever their dates
  // are.
  File("from/Some.app/folder/inner", "other");
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(TextOf("to/from/Some.app/folder/inner"), "other");
}

TEST_F(MergeTest, AMoveRemovesNoFileOfAPackageThatItHasNotCopied) {
  MakeUpdatedPackage();
  // MovedSources keeps only the descriptor's number, so this must stay open until Remove is done.
  OpenFile folder;
  ASSERT_EQ(Item("to")->ReachAsFolder(folder), 0);
  MovedSources moved(folder.descriptor());
  ASSERT_EQ(Merge({.moved = &moved}), kStatusOK);
  // The sources on the list go now. What was in the old package only must have reached the new
  // one, or it would be lost.
  moved.Remove(*Item("from"));
  EXPECT_EQ(Names("to/from"), kAll);
}

TEST_F(MergeTest, AFolderBehindALinkIsNoPlaceForItems) {
  File("from/folder/file", "text");
  File("elsewhere/file", "text");
  // With equal size and date, a merge that looked through the link would find the file there
  // already and copy nothing into "to/from".
  GiveDateOf("from/folder/file", "elsewhere/file");
  Folder("to/from");
  std::filesystem::create_symlink(At("elsewhere"), At("to/from/folder"));
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(Names("to/from"), "folder folder/file");
}

TEST_F(MergeTest, ALinkIsNeverTheSameAsAFile) {
  File("from/file", "text");
  Folder("to/from");
  std::filesystem::create_symlink("gone", At("to/from/file"));
  // The link now has the file's date, so its kind has to tell them apart.
  GiveDateOf("from/file", "to/from/file");
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(StatusOf("to/from/file").kind, ItemKind::File);
}

TEST_F(MergeTest, AHardLinkToAFileThatIsThereIsMadeToo) {
  File("from/a", "text");
  std::filesystem::create_hard_link(At("from/a"), At("from/b"));
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // The one that the copy meets last, as after an interrupted copy.
  const bool beginsWithA =
      std::filesystem::directory_iterator(At("from"))->path().filename() == "a";
  // If the iterator gives "a" first, "to/from/b" goes. The copy then finds the first name in place
  // and has to link the second to it. A fresh copy would have an inode of its own.
  std::filesystem::remove(At(beginsWithA ? "to/from/b" : "to/from/a"));
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(StatusOf("to/from/a").inode, StatusOf("to/from/b").inode);
}

TEST_F(MergeTest, WhatACopyHasLeftUnfinishedIsReplacedHoweverItLooks) {
  for (const char* const name : {"file", ".hidden"}) {
    File(std::string("from/") + name, "text");
    const std::string left = std::string("to/from/") + name;
    File(left, "t\0\0t");
    Files::WriteItemMarks(At(left), StatusOf(left), {.created = kBusyFolderDate});
    // This comes after the contents are written, since writing changes the date. The busy mark is
    // then what gives the leftover away.
    GiveDateOf(std::string("from/") + name, left);
  }
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(TextOf("to/from/file") + TextOf("to/from/.hidden"), "texttext");
  EXPECT_EQ(Names("to/from"), ".hidden file");
}

TEST_F(MergeTest, AFolderKeepsTheDateThatItHasInCommonWithItsSource) {
  File("from/folder/file", "text");
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // New contents in the folder can change its own date, which the merge then has to set again.
  File("from/folder/file", "other");
  ASSERT_EQ(Merge(), kStatusOK);
  EXPECT_EQ(TextOf("to/from/folder/file"), "other");
  EXPECT_EQ(StatusOf("to/from/folder").modified, StatusOf("from/folder").modified);
}

}  // namespace
