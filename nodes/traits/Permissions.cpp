// What the user may do with a node's item: a rule for each bit, and the sets that some kinds of
// items have instead or are limited to.
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/traits/AccessFacts.h"

namespace {

using enum RecordFlag;

constexpr Permissions kAddingItems =
    kPermissionAddFiles | kPermissionAddFolders | kPermissionAddFilesAndFolders;

// -- The rules

struct Question : TAccessFacts {
  Question(const TNode& node, bool asAdministrator)
      : TAccessFacts(&node), fAsAdministrator(asAdministrator) {}

  bool MayChange() const { return UserCanWrite() && !IsLockedOrRestricted(); }
  bool IsRootOfRemoteVolume() const { return Item().IsVolumeRoot() && !Volume().fIsLocal; }

  // In a sticky folder, only an item's owner may rename or remove it.
  bool IsHeldByStickyFolder() const {
    // Parent() is dereferenced unchecked, so callers must first make sure that there is a parent.
    return Volume().fIsLocal && Parent()->IsSticky() && !TFSInfo::UserIsRoot() && !UserIsOwner();
  }

  const bool fAsAdministrator;
};

bool MayChangeLabel(const Question& q) {
  // A tag is held back by its locks alone; whether the user can write it is not asked.
  if (q.Item().IsTag()) return !q.IsLockedOrRestricted();
  return q.MayChange() && !q.Item().IsSymlink() && !q.IsRootOfRemoteVolume();
}

bool MayChangeIcon(const Question& q) {
  // A container needs no right to write, so a folder of mode 0500 passes where a file of mode 0444
  // does not. A system restriction refuses the change for everything but the boot node.
  if (!(q.Item().IsContainer() || q.UserCanWrite()) || q.Item().IsLocked()) return false;
  return !q.Item().IsSystemRestrictionEffective() || TGlobalNodes::Is(GlobalNode::kBoot, &q.Node());
}

// On a local volume the helper can tag what the user may not write.
bool MayTag(const Question& q) {
  return !q.Item().IsSymlink() &&
         (q.Volume().fIsLocal || (q.UserCanWrite() && !q.Item().IsVolumeRoot())) &&
         !q.IsLockedOrRestricted() && !q.Item().LowLevelIsLockFile() && !q.Node().IsFirmlink();
}

bool MayAdd(const Question& q, RecordFlag right) {
  // These conditions come before the administrator's case, so being one does not help with a
  // locked folder.
  if (!q.IsOrLeadsToContainer() || q.IsLockedOrRestricted() ||
      q.Item().VirtualType() == FSInfoVirtualType::QueryAlias || q.Item().Has(kResumableCopyTarget))
    return false;
  // For an administrator the volume alone decides: the user's own rights count neither for nor
  // against, and a remote volume refuses even a folder that the user could add to.
  if (q.fAsAdministrator) return q.Volume().fIsLocal;
  // Rights not yet known count as granted. Once they are known, the item must be a container
  // itself, so an alias that merely leads to one is refused.
  return !q.FetchExtendedUserAccess() || (q.Item().IsContainer() && q.UserHas(right));
}

bool MayDiscard(const Question& q) {
  // Neither the item's lock nor the rights to its folder are asked here, so a locked file can
  // still be trashed or deleted.
  return !q.Item().IsVolumeRoot() && !q.Node().IsFolderProtected() &&
         !q.Item().IsSystemRestrictionEffective() && !q.Item().IsNoUnlinkEffective();
}

bool HasPutBackLocation(const Question& q) {
  TPropertyValue location;
  TPropertyReference reference(&location);
  return q.Node().GetProperty(prTrashItemOriginalLocation, reference, /*request=*/nullptr,
                              kNoOptions) == kStatusOK &&
         location.As<TString>(TString()).error == kStatusOK;
}

bool NameIsFixed(const Question& q) {
  // The root of a volume is judged by the volume's trait alone; its locks and the checks below are
  // skipped.
  if (q.Item().IsVolumeRoot()) return q.Volume().fRenameRefused;
  const TNode& node = q.Node();
  return q.CannotLeaveItsFolder() || node.IsFolderProtected() || node.LowLevelIsLockFile() ||
         node.IsBackup() || node.IsPublishedFolder() || node.IsFirmlink();
}

bool MayRename(const Question& q) {
  if (NameIsFixed(q)) return false;
  // On a remote volume an administrator is not refused here but goes on to the user's own rights,
  // unlike in MayMove and MayAdd.
  if (q.fAsAdministrator && q.Volume().fIsLocal) return true;
  // On a local volume the helper can rename what the user may not.
  if (!q.UserHas(kCanDelete) || (q.Item().IsContainer() && !q.UserCanWrite()))
    return q.Volume().fIsLocal;
  const TAccessFacts* const parent = q.Parent();
  // UserHas also says yes while the rights are unknown, so FetchExtendedUserAccess is asked first.
  // The sticky folder therefore refuses the new name only when its own rights are known and
  // include adding and deleting. The check for a parent must stay in front, as
  // IsHeldByStickyFolder relies on it.
  return !(parent && q.IsHeldByStickyFolder() && !parent->Item().IsLocked() &&
           parent->FetchExtendedUserAccess() && parent->UserHas(kCanAddAndDeleteChildren));
}

bool MayMove(const Question& q) {
  const TAccessFacts* const parent = q.Parent();
  // These refusals hold for an administrator too. Leaving early without a parent also protects the
  // dereferences further down.
  if (!parent || q.Item().IsVolumeRoot() || q.CannotLeaveItsFolder() || parent->Item().IsLocked())
    return false;
  // A local volume lets an administrator past the sticky folder and the missing rights alike.
  if (q.fAsAdministrator) return q.Volume().fIsLocal;
  return q.UserHas(kCanDelete) && parent->UserHas(kCanAddAndDeleteChildren) &&
         !q.IsHeldByStickyFolder();
}

// Each entry pairs one or more bits with the function that decides them together. The entries do
// not depend on each other, so their order does not change the result.
constexpr struct {
  Permissions bits;
  bool (*isGranted)(const Question& q);
} kRules[] = {
    {kPermissionRead, [](auto& q) { return q.UserCanRead(); }},
    {kPermissionBrowse, [](auto& q) { return q.IsOrLeadsToContainer() && q.UserCanBrowse(); }},
    {kPermissionListContent,
     [](auto& q) { return q.IsOrLeadsToContainer() && q.UserCanListContent(); }},

    {kPermissionWriteData | kPermissionWriteItemInfo, [](auto& q) { return q.MayChange(); }},
    {kPermissionWriteStoreRecords,
     [](auto& q) { return !q.IsLockedOrRestricted() && q.UserCanWriteWayfenExtendedProperties(); }},
    {kPermissionChangePermissions,
     [](auto& q) { return !q.IsLockedOrRestricted() && q.UserCanChangePermissions(); }},
    {kPermissionChangeLock,
     [](auto& q) { return q.Volume().fSupportsImmutableFiles && q.Item().UserCanChangeLock(); }},
    {kPermissionChangeLabel, MayChangeLabel},
    {kPermissionChangeIcon, MayChangeIcon},
    {kPermissionTag, MayTag},
    {kPermissionChangeApplicationInfo,
     [](auto& q) {
       return TNode::IsDeferredForSymlink(&q.Node(), &TFSInfo::IsApplication) && q.MayChange();
     }},
    {kPermissionChangeDocumentInfo,
     [](auto& q) {
       // Symlinks count as aliases here, so they are refused as well as alias files.
       const TFSInfo& item = q.Item();
       return !item.IsApplication() && !item.IsAlias() && !item.IsContainer() && q.MayChange();
     }},
    {kPermissionChangeAliasTarget,
     [](auto& q) { return q.Item().IsAlias() && !q.Item().IsSymlink() && q.UserCanWrite(); }},

    {kPermissionAddFiles, [](auto& q) { return MayAdd(q, kCanAddFiles) && !q.Node().IsInTrash(); }},
    {kPermissionAddFolders,
     [](auto& q) { return MayAdd(q, kCanAddFolders) && !q.Node().IsInTrash(); }},
    {kPermissionAddFilesAndFolders,
     [](auto& q) { return MayAdd(q, kCanAddFiles) && MayAdd(q, kCanAddFolders); }},

    {kPermissionRename, MayRename},
    {kPermissionMove, MayMove},
    {kPermissionTrash | kPermissionDelete, MayDiscard},
    {kPermissionPutBack, HasPutBackLocation},
};

// -- What is granted without asking the rules

std::optional<Permissions> FixedSet(const Question& q) {
  // This is a complement, so a permission bit added later is granted to these virtual items unless
  // it is also listed here.
  constexpr Permissions kOfLibrary = ~(kPermissionRename | kPermissionMove | kPermissionChangeLock |
                                       kPermissionChangeIcon | kPermissionChangeAliasTarget);
  constexpr Permissions kHighestByte = 0xFF000000;  // its bits have no meaning yet
  switch (q.Item().VirtualType()) {
    case FSInfoVirtualType::CloudLibrary:
      return kOfLibrary;
    case FSInfoVirtualType::ProviderDomains:
    case FSInfoVirtualType::MediaDevices:
    case FSInfoVirtualType::RecentDocuments:
      return kOfLibrary & ~kAddingItems;
    default:
      break;
  }
  // No value means that the rules decide. The virtual types above are settled before this, whether
  // or not their volume is read-only.
  if (!q.Node().VolumeIsReadOnly()) return std::nullopt;
  if (q.Item().IsSharePoint()) return kPermissionAddFiles;
  return kPermissionRead | kPermissionBrowse | kPermissionListContent | kPermissionAddFiles |
         kPermissionTrash | kPermissionDelete | kPermissionPutBack | kHighestByte;
}

Permissions Granted(const Question& q, Permissions asked) {
  // A fixed set replaces the rules entirely, so being an administrator makes no difference to it.
  if (const std::optional<Permissions> fixed = FixedSet(q)) return asked & *fixed;
  Permissions granted = 0;
  for (const auto& [bits, isGranted] : kRules) {
    // A rule runs only if one of its bits is asked for, which spares the costly lookups behind the
    // others. If only kPermissionTrash is asked, MayDiscard runs once and kPermissionDelete stays
    // out of the answer.
    if ((asked & bits) && isGranted(q)) granted |= asked & bits;
  }
  return granted;
}

// -- What is taken away again

Permissions ForbiddenByShare(const TFSInfo& record) {
  // The top item of a read-only share loses these but may still be renamed or deleted, while items
  // inside it lose kOfInnerItems too.
  constexpr Permissions kOfAllItems = kPermissionTrash | kPermissionWriteData |
                                      kPermissionAddFolders | kPermissionAddFilesAndFolders;
  constexpr Permissions kOfInnerItems = kPermissionDelete | kPermissionTag |
                                        kPermissionWriteItemInfo | kPermissionChangeDocumentInfo |
                                        kPermissionChangeLock | kPermissionMove | kPermissionRename;
  if (!record.IsReadOnlyShare()) return 0;
  return record.IsTopLevelSharedItem() ? kOfAllItems : kOfAllItems | kOfInnerItems;
}

// These file types mark a file that is still being written.
Permissions ForbiddenWhileBusy(const TFSInfo& item) {
  constexpr uint32_t kProgressInType = 0x1F;
  constexpr Permissions kAffected = kPermissionReserved - 1;  // all bits below that one
  constexpr Permissions kSpared =
      kPermissionMove | kPermissionWriteStoreRecords | kPermissionChangeLabel | kPermissionBrowse;
  const uint32_t type = item.GetType();
  // The mask clears the low five bits of the last character, so every type from "bzy " (0x20) to
  // "bzy?" (0x3F) matches. For "bzy!", 0x21 becomes 0x20.
  const bool isBusy = type == "brok"_4cc || (type & ~kProgressInType) == "bzy "_4cc;
  return isBusy && !item.IsVirtual() ? kAffected & ~kSpared : 0;
}

}  // namespace

// The argument carries the question in and the answer out: the bits asked for are replaced by
// those of them that are granted. The status is kStatusOK even when nothing is granted.
int32_t TNode::GetPermissions(Permissions& permissions) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsQueryHit() && record->RzItem()) {
    permissions = 0;
    return kStatusOK;
  }
  const Question question(*this, permissions & kPermissionAsAdministrator);
  // The administrator's bit is a way of asking and not a right, so it is removed here and cannot
  // come back in the answer.
  const Permissions granted = Granted(question, permissions & ~kPermissionAsAdministrator);
  // The limits are applied after the rules and the fixed sets alike, and they only clear bits. The
  // share is read from the node's own record, the busy type from the record that may have been
  // fetched in its place.
  permissions = ApplyYBItemRestrictions(granted) & ~ForbiddenByShare(*record) &
                ~ForbiddenWhileBusy(question.Item());
  return kStatusOK;
}

// -- Users and groups

int32_t TNode::MapUserOrGroupUUIDToName(bool isGroup, QkUUIDRef uuid, TRef<ZvString*>& name) const {
  // The volume does the mapping, so a node without one gives kStatusNoItem and leaves the result
  // as it was. The same holds for the three methods below.
  const Volume volume = GetVolumeInfo();
  return volume ? volume->MapUserOrGroupUUIDToName(isGroup, uuid, name) : kStatusNoItem;
}

int32_t TNode::MapNameToUserOrGroupUUID(QkStringRef name, bool isGroup, TRef<QkUUID*>& uuid) const {
  const Volume volume = GetVolumeInfo();
  return volume ? volume->MapNameToUserOrGroupUUID(isGroup, name, uuid) : kStatusNoItem;
}

int32_t TNode::MapUserOrGroupIDToName(bool isGroup, uint32_t id, TString& name) const {
  const Volume volume = GetVolumeInfo();
  return volume ? volume->MapUserOrGroupIDToName(isGroup, id, name) : kStatusNoItem;
}

// The volume takes isGroup first, whereas this method takes the name first.
int32_t TNode::MapNameToUserOrGroupID(const TString& name, bool isGroup, uint32_t& id) const {
  const Volume volume = GetVolumeInfo();
  return volume ? volume->MapNameToUserOrGroupID(isGroup, name, id) : kStatusNoItem;
}
