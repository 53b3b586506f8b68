// What a node tells about its volume, and having that volume leave.
#include <array>
#include <optional>

#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

// A node without a volume has none of the traits.
bool HasTrait(const TNode& node, bool VolumeTraits::*trait) {
  const TNode::Volume volume = node.GetVolumeInfo();
  return volume && volume->Traits().*trait;
}

// -- The questions

template <class Subject>
struct Question {
  // One bit and the plain function that tells whether it holds. Function pointers let the tables
  // below be compile-time constants.
  VolumeAttributes bit;
  bool (*holds)(const Subject&);
};

// Turns a member function into a plain function that fits Question::holds, for nodes and volumes
// alike.
template <auto kMember, class Subject>
bool Ask(const Subject& subject) {
  return (subject.*kMember)();
}
// With kValue false the trait is asked the other way round: a volume is browsable when fDontBrowse
// is false.
template <bool VolumeTraits::*kTrait, bool kValue = true>
bool Trait(const TFSVolumeInfo& volume) {
  return volume.Traits().*kTrait == kValue;
}

bool IsBootVolume(const TNode& node) {
  return node.GetFSInfo()->IsBootVolume();
}

// Either half is enough. A local autofs volume fails the second, but still reports changes if it
// supports remote events and is not automounted.
bool ReportsChanges(const TFSVolumeInfo& volume) {
  const VolumeTraits& traits = volume.Traits();
  return (traits.fSupportsRemoteEvents && !traits.fIsAutomounted) ||
         (traits.fIsLocal && !traits.fIsAutofs);
}

// These can be answered without a volume record, as each handles a missing volume itself or asks
// the node's record.
constexpr auto kOfNode = std::to_array<Question<TNode>>({
    {kVolumeAttributeLocal, Ask<&TNode::IsLocalVolume>},
    {kVolumeAttributeEjectable, Ask<&TNode::IsEjectable>},
    {kVolumeAttributeUnmountable, Ask<&TNode::VolumeIsUnmountable>},
    {kVolumeAttributeNoSizes, Ask<&TNode::VolumeHasNoVolumeSizes>},
    {kVolumeAttributeReadOnly, Ask<&TNode::VolumeIsReadOnly>},
    {kVolumeAttributeAccessLists, Ask<&TNode::VolumeSupportsACLs>},
    {kVolumeAttributeNetworkRemoteDisk, Ask<&TNode::VolumeIsNetworkRemoteDisk>},
    {kVolumeAttributeBoot, IsBootVolume},
});

// These are asked of the volume itself. A question added here is also added to kNeedVolumeRecord,
// which is computed from this table.
constexpr auto kOfVolume = std::to_array<Question<TFSVolumeInfo>>({
    {kVolumeAttributeReportsChanges, ReportsChanges},
    {kVolumeAttributeBrowsable, Trait<&VolumeTraits::fDontBrowse, false>},
    {kVolumeAttributeExternal, Trait<&VolumeTraits::fIsInternal, false>},
    {kVolumeAttributeMediaPlayer, Trait<&VolumeTraits::fIsMediaPlayer>},
    {kVolumeAttributeOpticalDisc, Trait<&VolumeTraits::fIsOpticalMedia>},
    {kVolumeAttributeBackupImage, Trait<&VolumeTraits::fHasBackupStore>},
    {kVolumeAttributeUNIXPermissions, Ask<&TFSVolumeInfo::VolumeSupportsUNIXPermissions>},
    {kVolumeAttributeKelmoPermissions, Ask<&TFSVolumeInfo::VolumeSupportsKelmoPermissions>},
    {kVolumeAttributeCanIgnoreOwnership, Ask<&TFSVolumeInfo::VolumeSupportsIgnoreOwnership>},
    {kVolumeAttributeShowsCapacity, Ask<&TFSVolumeInfo::VolumeShouldShowCapacity>},
    {kVolumeAttributeAllowsPermissionChanges, Ask<&TFSVolumeInfo::VolumeAllowPermissionChanges>},
    {kVolumeAttributeBackupRole, Ask<&TFSVolumeInfo::VolumeHasBackupRole>},
    {kVolumeAttributeDiskImage, Trait<&VolumeTraits::fIsDiskImage>},
});

constexpr VolumeAttributes kNeedVolumeRecord = [] {
  VolumeAttributes bits = 0;
  for (const auto& question : kOfVolume) bits |= question.bit;
  return bits;
}();

// A virtual item has no answer to these. Others, such as kVolumeAttributeEjectable, may still be
// asked of it.
constexpr VolumeAttributes kNeedRealItem = kVolumeAttributeLocal | kVolumeAttributeNoSizes |
                                           kVolumeAttributeReadOnly | kVolumeAttributeAccessLists |
                                           kVolumeAttributeReportsChanges;

// Calls only the questions that were asked, so the result never has a bit outside the asked ones.
VolumeAttributes Answer(const auto& questions, VolumeAttributes asked, const auto& subject) {
  VolumeAttributes answers = 0;
  for (const auto& [bit, holds] : questions) {
    if (asked & bit && holds(subject)) answers |= bit;
  }
  return answers;
}

// All that holds for a kind of virtual item, where that is the same for each.
std::optional<VolumeAttributes> FixedAttributesOf(FSInfoVirtualType kind) {
  using enum FSInfoVirtualType;
  switch (kind) {
    case AllCloudAccounts:
    case AllCloudLibraries:
    case AllDataSeparatedCloudLibraries:
    case CloudLibrary:
    case CloudLibrariesInBackup:
      return kVolumeAttributeLocal | kVolumeAttributeNoSizes | kVolumeAttributeReadOnly;
    case ProviderDomains:
    case MediaDevices:
      return kVolumeAttributeNoSizes | kVolumeAttributeReadOnly;
    case ProviderDomain:
      return kVolumeAttributeLocal | kVolumeAttributeNoSizes;
    default:
      // No value means that the attributes have to be worked out, which differs from a fixed
      // answer without any bits.
      return std::nullopt;
  }
}

}  // namespace

// The argument carries the question in and the answer out: the caller sets the bits it wants to
// know, and those that hold remain. Fixed answers for virtual kinds come first, then the cases
// that have no value, then the two tables.
int32_t TNode::VolumeIs(VolumeAttributes& attributes) const {
  const VolumeAttributes asked = attributes;
  if (const std::optional<VolumeAttributes> fixed = FixedAttributesOf(VirtualType())) {
    // A ProviderDomain asked for local and read-only keeps only the local bit.
    attributes &= *fixed;
    return kStatusOK;
  }
  // One bit that needs a real item is enough to refuse the whole question for a virtual node,
  // including bits that could have been answered.
  if (IsUnresolved() || (IsVirtual() && asked & kNeedRealItem)) {
    attributes = 0;
    return kStatusNoValue;
  }
  const Volume volume = GetVolumeInfo();
  if (!volume && asked & kNeedVolumeRecord) return kStatusNoValue;

  attributes = Answer(kOfNode, asked, *this) | (volume ? Answer(kOfVolume, asked, *volume) : 0);
  // The volume cannot be null where it is used here: the backup image bit is part of
  // kNeedVolumeRecord, so asking for it without a volume has returned above. The answers stay
  // filled in even when the status is kStatusNoValue.
  const bool lacksImage = asked & kVolumeAttributeBackupImage && !volume->Traits().fIsDiskImage;
  return lacksImage ? kStatusNoValue : kStatusOK;
}

int16_t TNode::GetVRefNum() const {
  const Volume volume = GetVolumeInfo();
  // Zero stands for a node without a volume.
  return volume ? volume->VRefNum() : int16_t{0};
}

bool TNode::IsLocalVolume() const {
  const Volume volume = GetVolumeInfo();
  // A node without a volume counts as local, whereas the traits asked through HasTrait are false
  // for it.
  return !volume || volume->Traits().fIsLocal;
}

bool TNode::VolumeHasNoVolumeSizes() const {
  return HasTrait(*this, &VolumeTraits::fHasNoVolumeSizes);
}

bool TNode::VolumeIsReadOnly() const {
  const Volume volume = GetVolumeInfo();
  return volume && volume->IsReadOnly();
}

bool TNode::VolumeSupportsACLs() const {
  return HasTrait(*this, &VolumeTraits::fSupportsExtendedSecurity);
}

bool TNode::VolumeIsNetworkRemoteDisk() const {
  const Volume volume = GetVolumeInfo();
  return volume && volume->IsNetworkRemoteDisk();
}

bool TNode::VolumeIsBackupSnapshot() const {
  const Volume volume = GetVolumeInfo();
  // Both are needed: a backup volume that can be written to is no snapshot.
  return volume && volume->VolumeHasBackupRole() && volume->IsReadOnly();
}

// -- Leaving

bool TNode::IsUnmountableVolume() const {
  // A virtual node is judged by its record alone, and the conditions on the volume below do not
  // apply to it.
  if (IsVirtual()) return GetFSInfo()->IsUnmountableVolume();
  const Volume volume = GetVolumeInfo();
  // The volumes that hold the home folder, are automounted or are a mobile backup have to stay,
  // and so does the boot node.
  return volume && !volume->fHoldsHomeFolder && !TGlobalNodes::Is(GlobalNode::kBoot, this) &&
         !volume->Traits().fIsAutomounted && !volume->Traits().fIsMobileBackup;
}

bool TNode::VolumeIsUnmountable() const {
  // IsUnmountableVolume compares only this node with the boot node. Asking for the volume's root
  // as well covers the items that lie below it.
  return !TGlobalNodes::Is(GlobalNode::kBoot, GetVolume(/*byNumber=*/false)) &&
         IsUnmountableVolume();
}

int32_t TNode::VolumeEject() {
  const TNodePtr root = GetVolume(/*byNumber=*/false);
  const Volume volume = GetVolumeInfo();
  // With no root or no volume there is nothing to eject, which counts as success. VolumeUnmount
  // answers kStatusNoItem in that case.
  if (!root || !volume) return kStatusOK;
  // An operation on the root or on something below it refuses the eject before the volume is
  // asked.
  return root->BeingOperatedOn(/*includeBelow=*/true) ? kStatusLockRefused : volume->Eject();
}

int32_t TNode::VolumeUnmount() {
  // LATER(network browsers): NetworkNodeUnmount, for the share behind a mounted node.
  if (IsVirtual()) return IsNetworkMounted() ? kStatusNotSupported : kStatusOK;

  const TNodePtr root = GetVolume(/*byNumber=*/false);
  const Volume volume = GetVolumeInfo();
  // A busy volume gets the same status here as a missing one, unlike in VolumeEject, so a caller
  // cannot tell the two apart.
  if (!root || !volume || root->BeingOperatedOn(/*includeBelow=*/true)) return kStatusNoItem;
  return volume->Unmount();
}
