/*
 * Pins down the rules by name: a table gives the kinds of copy that take each attribute, and two
 * shorter tests cover what backups hold and what comparison leaves out. A change to a list in the
 * rules should show here as a changed string of letters.
 */
#include "fsaccess/items/XattrRules.h"

#include <gtest/gtest.h>

#include "fsaccess/items/XattrNames.h"

namespace {

using enum CopyOperationKind;

TEST(XattrRules, EachKindOfCopyTakesItsOwn) {
  // The order has to match the letters "PBSRM" below, which are picked by the same index.
  constexpr CopyOperationKind kKinds[] = {Plain, Backup, BackupSet, Restore, MobileBackupMigration};
  struct Case {
    std::string name;
    const char* kinds;  // a letter for each that takes the attribute along
  };
  const Case cases[] = {
      {"com.example.any", "PBSRM"},
      {"com.example.any#N", ""},
      {"com.corvell.ResourceFork", "PBSRM"},
      {"com.corvell.metadata:kPwItemIsShared", "BSR"},
      {"com.corvell.favorite-rank.number#PS", "BSR"},
      {CheckPointXattrName(), ""},
      {PreservedPerfectCloneXattrName(), "S"},
      {PreservedCloneExtentsXattrName(), "S"},
      {PreservedCloneFamilyXattrName(), "S"},
      {ChecksumXattrName(), "S"},
      {SourceInodeXattrName(false), "PBSM"},
      {SourceVolumeUUIDXattrName(false), "PBSM"},
      {"com.corvell.tessary.private.x", "PSM"},
      {"com.corvell.metadata:_kTessaryOldestSnapshot", "PBSM"},
      {"com.corvell.metadata:_kPwItemTessaryPath", "PBSM"},
      {"com.corvell.tessarydelta", "PBS"},
      {"com.corvell.kxk.IsFromKXK", "PBS"},
  };
  for (const auto& [name, expected] : cases) {
    std::string kinds;
    for (size_t i = 0; i < std::size(kKinds); ++i) {
      if (IsXattrCopied(name, kKinds[i], false)) kinds += "PBSRM"[i];
    }
    // For "com.corvell.tessarydelta" the loop gathers "PBS", as Restore and MobileBackupMigration
    // refuse it.
    EXPECT_EQ(kinds, expected) << name;
  }
}

TEST(XattrRules, BackupsKeepWhatIsMarkedForThem) {
  // The "#N" at the end keeps the attribute out of copies, so only the prefix together with
  // `intoBackup` can let it in.
  const char* const name = "com.corvell.wayfen.copy.preserveinbackups.x#N";
  EXPECT_TRUE(IsXattrCopied(name, Backup, true));
  EXPECT_FALSE(IsXattrCopied(name, Backup, false));
}

TEST(XattrRules, WhatBackupsAndSharingWriteIsNotCompared) {
  // The owner's name and "any#N" drop out because a copy would not take them, the others because
  // comparison lists them.
  for (const char* const name :
       {"com.corvell.quarantine", "com.corvell.metadata:_kTessaryNewestSnapshot",
        "com.corvell.metadata:_kPwItemTessaryPath", "com.corvell.kxk.x", "com.corvell.acl.text.x",
        "com.corvell.tessary.private.x", "com.corvell.metadata:kPwItemOwnerName", "any#N"})
    EXPECT_FALSE(IsXattrCompared(name)) << name;
  EXPECT_TRUE(IsXattrCompared("com.corvell.ResourceFork"));
}

}  // namespace
