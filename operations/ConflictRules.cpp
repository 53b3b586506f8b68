/*
 * Tests an answer against a table in which each rule pairs some conflict bits with the answers
 * that they allow. Rules whose bits are absent are passed over, and each of the others must list
 * the answer, so several conflicts leave only the answers they have in common. Bits that no rule
 * names forbid nothing.
 */
#include "operations/ConflictRules.h"

#include <algorithm>
#include <initializer_list>

namespace {

struct Rule {
  OperationConflict conflicts;
  // An initializer_list only refers to its array. Those in kRules last as long as the program, but
  // a Rule made from a local list would not outlive it.
  std::initializer_list<OperationResolution> answers;
};

// Nothing but skipping helps against those without an answer.
constexpr std::initializer_list<Rule> kRules = {
    {kConflictNameTaken,
     {kResolutionReplace, kResolutionKeepBoth, kResolutionResume, kResolutionMergeFolders,
      kResolutionMerge, kResolutionReplaceApplication}},
    {kConflictNameTakenByCopy | kConflictSameFolder | kConflictHoldsSource, {kResolutionKeepBoth}},
    {kConflictSourceReadOnly, {kResolutionDeleteLocked}},
    {kConflictLocked, {kResolutionReplace, kResolutionDeleteLocked, kResolutionReplaceApplication}},
    {OperationConflict{0x2000}, {6}},
    {OperationConflict{0x8000}, {kResolutionNone}},
    {kConflictRestoredNameTaken,
     {kResolutionReplace, kResolutionKeepBoth, kResolutionRenameRestored,
      kResolutionReplaceApplication}},
    {kConflictSourceLocked, {kResolutionUnlock}},
    {kConflictInsideItself | kConflictFullAfterReplacing | kConflictFull | OperationConflict{0x80} |
         kConflictNeedsAuthentication | kConflictNoPermission | kConflictBeingCopied |
         kConflictSymlinks | kConflictBadName | kConflictNameTooLong | kConflictNameCase |
         kConflictItselfBeingCopied | kConflictFileTooLarge,
     {}},
};

}  // namespace

bool IsAnswerTo(OperationConflict conflicts, OperationResolution answer, OperationOptions options) {
  if (conflicts == kConflictNone || answer == kResolutionSkip || answer == kResolutionCancel)
    return true;
  // If this was the only conflict, no rule applies any more and every answer fits.
  if (HasAny(options, kOperationNamesByProperty)) conflicts &= ~kConflictLocked;
  // With a taken name and a locked item together, kResolutionKeepBoth passes the first rule but is
  // refused by the locked one, while kResolutionReplace is in both lists and passes.
  return std::ranges::all_of(kRules, [&](const Rule& rule) {
    return !HasAny(conflicts, rule.conflicts) ||
           std::ranges::find(rule.answers, answer) != rule.answers.end();
  });
}
