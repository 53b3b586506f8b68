/*
 * Holds DecideOnMerge against a table whose rows give the facts and the answers for a plain merge
 * and for a resumed one. The loop changes one set of facts step by step and asks four times, so
 * the order of the steps matters.
 */
#include "copyengine/MergeDecision.h"

#include <gtest/gtest.h>

namespace {

using enum MergeDecision;

// All of them are about an item that is there already.
TEST(MergeDecision, FollowsTheTable) {
  const struct {
    const char* what;
    MergeFacts facts;
    MergeDecision merge;
    MergeDecision resume;  // of a copy of this source
  } kCases[] = {
      {"a folder", {.isFolder = true, .isOtherFolder = true}, Enter, Enter},
      {"a folder over a file", {.isFolder = true, .isOtherFile = true}, Replace, Replace},
      {"a hidden folder",
       {.isFolder = true, .isVisible = false, .isOtherFolder = true},
       Enter,
       Enter},
      {"a file over a folder", {.isOtherFolder = true}, Replace, Replace},
      {"an equal file", {.isOtherFile = true, .isSame = true}, Skip, Skip},
      {"an equal file after the checkpoint",
       {.isOtherFile = true, .isSame = true, .changedAfterCheckpoint = true},
       Skip,
       Replace},
      {"a newer source", {.isOtherFile = true}, Replace, Replace},
      {"an older source", {.isOtherFile = true, .isSourceOlder = true}, Replace, Skip},
      {"an older source, just after the checkpoint",
       {.isOtherFile = true,
        .isSourceOlder = true,
        .changedAfterCheckpoint = true,
        .changedWithinInterval = true},
       Replace,
       Replace},
      {"an older source, long after the checkpoint",
       {.isOtherFile = true, .isSourceOlder = true, .changedAfterCheckpoint = true},
       Replace,
       Skip},
      {"a hidden file", {.isVisible = false, .isOtherFile = true}, Skip, Skip},
      {"a hidden file that is unfinished",
       {.isVisible = false, .isOtherFile = true, .isOtherUnfinished = true},
       Replace,
       Replace},
      {"a hidden package",
       {.isPackage = true, .isVisible = false, .isOtherFolder = true},
       Replace,
       Replace},
      {"an unfinished file that looks newer",
       {.isOtherFile = true,
        .isOtherUnfinished = true,
        .isSourceOlder = true,
        .changedAfterCheckpoint = true},
       Replace,
       Replace},
  };
  for (const auto& [what, given, merge, resume] : kCases) {
    MergeFacts facts = given;
    facts.exists = true;
    EXPECT_EQ(DecideOnMerge(facts), merge) << what;
    // The second answer may differ: an equal file after the checkpoint is skipped in a plain merge
    // but replaced when the copy resumes.
    facts.resumes = facts.isCopyOfSource = true;
    EXPECT_EQ(DecideOnMerge(facts), resume) << what;
    // Of another source, the copy takes whatever is newer for the user's.
    facts.isCopyOfSource = false;
    // For an older source just after the checkpoint, the answer turns from Replace to Skip, since
    // only a copy of this source can be one that was left half-written. What is marked as
    // unfinished is replaced all the same.
    const bool isNewer = facts.isSourceOlder && !facts.isOtherUnfinished;
    EXPECT_EQ(DecideOnMerge(facts), isNewer ? Skip : merge) << what;
    // With nothing there, the other facts no longer count, whatever the row says.
    facts.exists = false;
    EXPECT_EQ(DecideOnMerge(facts), Copy) << what;
  }
}

}  // namespace
