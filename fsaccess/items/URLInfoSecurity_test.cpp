/*
 * Checks how an item's owner, mode and access lists are worked out for a copy, and how a folder's
 * permissions are spread over its tree. The fixture's helpers prepare files, and the tests compare
 * the security that comes back, or the modes then found on disk. One test works on lists in memory
 * alone. The last one races a deep change against a thread that exchanges a folder for a program.
 */
#include <fcntl.h>
#include <unistd.h>

#include <thread>

#include "fsaccess/items/CopySecurity.h"
#include "fsaccess/items/ItemTest.h"
#include "tests/SampleAccessList.h"

namespace {

using Kind = CopyOperationKind;

class URLInfoSecurityTest : public ItemTest {
 protected:
  // A failure is recorded but does not end the test, so the caller goes on with whatever was
  // filled in. Calls that are meant to fail go to CopySecurityForCopy directly.
  TRef<QkFileSecurityRef> ForCopy(const std::string& name, Kind kind, bool forWriting = false,
                                  bool keepACL = true) {
    TRef<QkFileSecurityRef> security;
    EXPECT_EQ(Item(name)->CopySecurityForCopy(kind, security, forWriting, keepACL, true), 0);
    return security;
  }
  void GiveList(const std::string& name) {
    const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
    security->accessList = ListWithGroupRights(0);
    ASSERT_EQ(Item(name)->SetPermissions(security.get()), 0);
  }
};

TEST_F(URLInfoSecurityTest, APlainCopyBelongsToWhoMakesItAndRunsAsNobody) {
  File("a");
  SetMode("a", 06555);
  // The plain copy loses set-user-ID and set-group-ID, so 06555 becomes 0555. The exact copy keeps
  // them, and asking for writing adds the owner's write bit: 06555 | 0200 = 06755.
  const auto plain = ForCopy("a", Kind::Plain);
  EXPECT_FALSE(plain->owner || plain->group);
  EXPECT_EQ(plain->mode, 0555u);
  const auto exact = ForCopy("a", Kind::ExactPermissions, true);
  EXPECT_TRUE(exact->owner && exact->group);
  EXPECT_EQ(exact->mode, 06755u);

  // Even when the item is missing and a status comes back, the caller gets a usable security with
  // the private mode 0600.
  TRef<QkFileSecurityRef> fallback;
  EXPECT_EQ(Item("missing")->CopySecurityForCopy(Kind::Plain, fallback, false, true, true), -8058);
  EXPECT_EQ(fallback->mode, 0600u);
}

TEST_F(URLInfoSecurityTest, WithoutItsListTheGroupKeepsOnlyItsOwnRights) {
  File("a");
  GiveList("a");
  // With the list the middle digit of the mode is 6. Without it that digit drops to 0, the right
  // that GiveList put in for the group, so losing the list does not open the file to the group.
  EXPECT_EQ(ForCopy("a", Kind::Plain)->mode, 0760u);
  EXPECT_EQ(ForCopy("a", Kind::Plain, false, false)->mode, 0700u);
}

TEST_F(URLInfoSecurityTest, ABackupGuardIsNoObstacleOnADiskThatCannotKeepIt) {
  File("a");
  SetMode("a", 0640);
  const auto guarded = ForCopy("a", Kind::Backup);
  EXPECT_TRUE(TQkURLInfo::IsBackupGuardACE(guarded->orderedList->entries.at(0), false));
  EXPECT_EQ(File("b")->SetPermissions(guarded.get()), 0);
  EXPECT_EQ(ModeOf("b"), 0640u);
}

TEST_F(URLInfoSecurityTest, CopiesAddAndRemoveTheirOwnEntries) {
  const AccessEntry own = {AccessTag::Allow, UserIdentity(1), kMayDelete};
  const auto source = Mode(0755);
  source->orderedList = AccessList{{own, {AccessTag::Allow, UserIdentity(2), kMayDelete, true}}};
  const auto backup =
      SecurityForCopy(*source, {.kind = Kind::Backup, .forWriting = true, .keepACL = true});
  // The three entries are the copy's own at 0, the guard at 1 and the source's entry for user 1.
  // The entry for user 2 is not carried over. Restoring then takes out the guard alone.
  ASSERT_EQ(backup->orderedList->entries.size(), 3u);
  EXPECT_TRUE(TQkURLInfo::MatchesCopyACE(backup.get(), false));
  EXPECT_FALSE(TQkURLInfo::ContainsCopyACE(backup.get(), true));
  EXPECT_TRUE(TQkURLInfo::IsBackupGuardACE(backup->orderedList->entries[1], false));

  const auto restored =
      SecurityForCopy(*backup, {.kind = Kind::Restore, .forWriting = true, .keepACL = true});
  EXPECT_EQ(restored->orderedList, (AccessList{{backup->orderedList->entries[0], own}}));

  const auto special = TQkURLInfo::CreateStrippedSpecialFolderSecurityRef(source.get());
  EXPECT_EQ(SecurityForCopy(*special, {.keepACL = true, .isProtectedFolder = true})->orderedList,
            AccessList{{own}});
  EXPECT_EQ(SecurityForCopy(*special, {.keepACL = true})->orderedList->entries.size(), 2u);
  // Without keepACL the result is a list that is present but empty, which differs from having no
  // list.
  EXPECT_EQ(SecurityForCopy(*special, {})->orderedList, AccessList());
}

TEST_F(URLInfoSecurityTest, ATreeGetsThePermissionsOfItsRootAndNothingOutsideDoes) {
  for (const char* name : {"outside", "tree/folder/locked", "tree/program"}) File(name);
  Folder("tree/a.app/inner.app");
  MakeLink("tree/link", Path("outside"));
  SetMode("outside", 0600);
  SetMode("tree/a.app/inner.app", 0700);
  SetMode("tree/program", 0744);
  GiveList("tree/folder");
  Lock("tree/folder/locked");
  SetMode("tree", 02770);

  ASSERT_EQ(Item("tree")->CopyPermissionsDeep(), 0);
  // Folders take the root's whole mode, set-group-ID included. Files do not get that bit, and they
  // get execute only where they had it: under 0770, a file of 0744 becomes 0760, as its owner
  // could run it and its group could not.
  EXPECT_EQ(ModeOf("tree/folder"), 02770u);
  EXPECT_FALSE(Item("tree/folder")->CopySecurity()->accessList);
  EXPECT_EQ(ModeOf("tree/folder/locked"), 0660u);
  EXPECT_TRUE(IsLocked("tree/folder/locked"));
  EXPECT_EQ(ModeOf("tree/program"), 0760u);
  // The inside of a package keeps its own modes, here 0700.
  EXPECT_EQ(ModeOf("tree/a.app/inner.app"), 0700u);
  EXPECT_EQ(ModeOf("outside"), 0600u);
}

// Both folders are listed at the start. While the first is worked on, the other becomes a program.
TEST_F(URLInfoSecurityTest, AProgramThatTakesAFoldersPlaceDoesNotBecomeSetGroupID) {
  // The many files keep the walk busy in one folder long enough for the other thread to act on the
  // folder that is still waiting.
  for (const std::string folder : {"tree/a/", "tree/b/"}) {
    SetMode(MakeFolder(folder), 0700);
    for (int i = 0; i < 2000; ++i) Write(folder + std::to_string(i));
  }
  SetMode(Write("program"), 0755);
  SetMode("tree", 02777);
  std::string swapped;
  std::jthread intruder([&](std::stop_token stop) {
    // Spins until one folder's mode changes, which shows that the walk has reached it. The folder
    // still at 0700 is then the one to swap. The stop request ends the loop if neither changes.
    while (ModeOf("tree/a") == 0700 && ModeOf("tree/b") == 0700 && !stop.stop_requested()) {
    }
    swapped = ModeOf("tree/a") == 0700 ? "tree/a" : "tree/b";
    // The exchange is atomic, so the name exists throughout and simply turns from a folder into a
    // regular file.
    renameat2(AT_FDCWD, Path("program").c_str(), AT_FDCWD, Path(swapped).c_str(), RENAME_EXCHANGE);
  });
  EXPECT_EQ(Item("tree")->CopyPermissionsDeep(), 0);
  intruder.request_stop();
  intruder.join();
  // On a folder this bit hands its group down to new items, but on a program it lends the group's
  // rights to whoever runs it. The string may be read here because the thread has been joined.
  EXPECT_EQ(ModeOf(swapped) & S_ISGID, 0u);
}

}  // namespace
