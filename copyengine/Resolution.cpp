/*
 * Turns the facts about an item into one way of copying it, and that way into what the client and
 * the log are told. The functions keep no state. In FindResolution the order of the lines is the
 * rule, as the first match hides all that follow.
 */
#include "copyengine/Resolution.h"

Resolution FindResolution(const ResolutionFacts& f) {
  if (f.isFault) return Resolution::CloudFault;
  if (f.wish == kPreProcLink && f.hasGiven) return Resolution::ClientLink;
  if (f.wish == kPreProcMove && f.hasGiven) return Resolution::ClientMove;
  if (f.isLink) return Resolution::SymbolicLink;
  if (f.ofFamily) return *f.ofFamily;
  // Comes before the client's clone: another link to a file that was met before becomes a hard
  // link, even when the client offers a clone for it.
  if (f.isLaterLink) return Resolution::HardLink;
  if (f.wish == kPreProcClone && f.hasGiven) return Resolution::ClientClone;
  if (f.isLaterClone && f.mayClone) return Resolution::CloneOfEarlier;
  // A later clone gets here only when the volume cannot clone. Outside a backup, or when it is too
  // small, it ends as Regular unless the client's changes apply.
  if (f.isLaterClone && f.isBackup && !f.isTooSmallToLink) return Resolution::BackupCloneLink;
  if (f.wish == kPreProcCloneChanges && f.hasGiven && f.hasVersion)
    return Resolution::ClientChanges;
  return Resolution::Regular;
}

bool IsSupplied(Resolution resolution) {
  // ClientChanges is not among these, as the copy still has to write what has changed.
  return resolution == Resolution::ClientLink || resolution == Resolution::ClientMove ||
         resolution == Resolution::ClientClone;
}

const char* FailureTextOf(Resolution resolution) {
  switch (resolution) {
    case Resolution::CloneOfEarlier:
      return "Failed clone. status=%d";
    case Resolution::ClientLink:
      return "Failed link. status=%d";
    case Resolution::ClientMove:
      return "Failed client move. status=%d";
    case Resolution::ClientClone:
      return "Failed client clone. status=%d";
    case Resolution::BackupCloneLink:
      return "Failed preserved clone link. status=%d";
    default:
      return nullptr;
  }
}

NodeNodeOperationPostProcResultFlags FlagsOf(Resolution resolution) {
  switch (resolution) {
    case Resolution::CloneOfEarlier:
      return kPostProcClone;
    case Resolution::HardLink:
      return kPostProcHardLink;
    case Resolution::ClientLink:
      return kPostProcClientLink;
    case Resolution::ClientMove:
      return kPostProcClientMove;
    case Resolution::ClientClone:
      return kPostProcClientClone;
    case Resolution::ClientChanges:
      return kPostProcOnlyChanges;
    case Resolution::BackupCloneLink:
      return kPostProcBackupLink;
    case Resolution::FamilyMember:
      return kPostProcFamilyMember;
    case Resolution::RestoredClone:
      return kPostProcRestoredClone;
    default:
      return 0;
  }
}
