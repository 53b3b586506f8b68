// Records of the entries of sidebar lists.
#include "fsinfo/FSInfo.h"
#include "fsinfo/VirtualKinds.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/lists/SidebarLists.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/icons/ItemIcons.h"
#include "platform/lists/ListItemIcon.h"
#include "platform/lists/LiveList.h"
#include "platform/system/ComputerName.h"
#include "platform/types/Applications.h"

using enum RecordFlag;

namespace {

using Entry = std::shared_ptr<TFileListItem>;

// How the record of an entry begins.
struct Appearance {
  // The record's kind, which can differ from the kind of the list that the entry is in.
  FSInfoVirtualType kind;
  TString name;
  // Whether the entry takes the icon that the shared list has for it.
  bool hasIcon = true;
  // True unless the target is asked, which happens for tags and for ordinary entries.
  bool leadsToContainer = true;
  bool leadsToVolume = false;
  bool isVisible = true;
};

// Starts from the look of an ordinary entry and changes what differs. The first case that fits
// wins, so a special item is treated as such even in a list of tags.
Appearance AppearanceOf(const TFileListItem& entry, FSInfoVirtualType listKind, QkTypeRef special) {
  Appearance look = {.kind = listKind,
                     .name = XjSharedFileListItemCopyDisplayName(entry.Item()),
                     .leadsToVolume = entry.TargetIsVolume()};
  if (QkEqual(special, kXjSharedFileListItemIsNetwork)) {
    // Only the kind changes here; the name and leadsToVolume stay as the entry gave them.
    look.kind = FSInfoVirtualType::NetworkNearby;
  } else if (QkEqual(special, kXjSharedFileListItemIsRemoteDisc)) {
    look.kind = FSInfoVirtualType::NetworkRemoteDisk;
    look.name = XjDisplayNameForCanonicalName(kXjRemoteDiscRootCanonicalName);
    look.leadsToVolume = true;
  } else if (QkEqual(special, kXjSharedFileListItemIsMeetingRoom)) {
    look.kind = FSInfoVirtualType::PeerSharing;
    look.name = XjDisplayNameForCanonicalName(kXjMeetingRoomCanonicalName);
  } else if (QkEqual(special, kXjSharedFileListItemIsComputer)) {
    look.kind = FSInfoVirtualType::Computer;
    look.name = VhDynamicStoreCopyComputerName();
  } else if (listKind == FSInfoVirtualType::Tag) {
    look.hasIcon = false;
    look.leadsToContainer = entry.TargetIsDirectory();
    // A tag is visible only if the property is there and false. If it is missing, the tag is not
    // visible.
    look.isVisible = entry.CopyProperty(kXjSharedFileListItemHidden).get() == kQkBooleanFalse;
  } else if (entry.IsDataSeparatedOstrelSidebarEntry()) {
    // It gets both from its target, once it is resolved.
    look.name = TString();
    look.hasIcon = false;
  } else {
    look.leadsToContainer = entry.TargetIsDirectory();
  }
  return look;
}

// False for a record that is no entry.
bool Ask(const TFSInfo& record, bool (TFileListItem::*question)() const) {
  // Lets the questions below share one rule: the record's entry answers through the given member
  // function, and without an entry the answer is false.
  const Entry entry = record.GetFileListItem();
  return entry && (*entry.*question)();
}

}  // namespace

// Builds the entry first, then derives the record's look from it, and sets the icon last. The
// order matters, since later steps read the entry and the flags that earlier ones stored.
TFSInfo::TFSInfo(FSInfoVirtualType kind, XjSharedFileListItemRef item) {
  // Null for an ordinary entry. The entry is told only whether there is an identifier, while
  // AppearanceOf and the choice of icon below need to know which one.
  const TRef<ZvObject*> special =
      XjSharedFileListItemCopyProperty(item, kXjSharedFileListSpecialItemIdentifier);
  const Entry entry = std::make_shared<TFileListItem>(item, kind, special != nullptr);
  const Appearance look = AppearanceOf(*entry, kind, special.get());
  // This icon belongs to the entry; the record's own is chosen further down.
  if (look.hasIcon) entry->SetIconRef(XjSharedFileListItemCopyIconRef(item));
  Store(&ListEntryPart::item, entry);

  // URLs keep their schemes in lower case.
  const TRef<QkURLRef> url = TFileListItem::BookmarkURL(item);
  // Without a URL the scheme is empty, so neither of the two scheme flags is set.
  const TString scheme = url ? url->scheme() : nullptr;
  RecordFlags flags = kAlias;
  flags.Set(kTargetIsProvider, scheme == "x-wayfen-provider");
  flags.Set(kTargetIsMediaDevice, scheme == "x-wayfen-chorvia");
  flags.Set(kTargetIsContainer, look.leadsToContainer);
  flags.Set(kVolumeRoot, look.leadsToVolume);
  BecomeVirtual(look.kind, look.name, flags);
  // This has to follow BecomeVirtual, as Has reads the flags passed there. Being hidden in the
  // sidebar makes only the entry of a provider invisible: with the scheme "x-wayfen-provider" it
  // loses kVisible, while a hidden folder keeps it.
  Set(kVisible, look.isVisible && !(Has(kTargetIsProvider) && entry->IsHiddenInSidebar()));

  if (!IsTag()) FetchXqSymbolForSidebar();
  TRef<IconRef> icon;
  if (QkEqual(special.get(), kXjSharedFileListItemIsMeetingRoom)) {
    icon = IconOfTypeIdentifier(kSkimletTypeIdentifier);
  } else if (QkEqual(special.get(), kXjSharedFileListItemIsComputer)) {
    icon = SystemIcon(kComputerIcon);
  } else {
    icon = CopyGenericIconRef(/*skipTypeInformation=*/true);
  }
  SetIconRef(icon.get(), /*provisional=*/false);
  SetIfSavedSearch();
}

TRef<XjSharedFileListRef> TFSInfo::CopyXjSharedFileListRef() const {
  // Looks up the list by the record's own kind. An entry whose kind AppearanceOf changed, such as
  // the computer, asks under the changed kind.
  return CopySidebarListRef(fVirtualType);
}

TRef<XjSharedFileListItemRef> TFSInfo::CopyXjSharedFileListItemRef() const {
  const Entry entry = GetFileListItem();
  return entry ? entry->Item() : nullptr;
}

// -- Order

int32_t TFSInfo::GetIndex() const {
  // The node's index comes before the entry's. A record with neither answers -1, and SetIndex does
  // not alter that.
  if (const std::shared_ptr<TNWNode> node = GetNWNode()) return node->GetIndex();
  const Entry entry = GetFileListItem();
  return entry ? entry->GetIndex() : -1;
}

void TFSInfo::SetIndex(int32_t index) {
  // Both are set if both exist, so that they do not drift apart.
  if (const std::shared_ptr<TNWNode> node = GetNWNode()) node->SetIndex(index);
  if (const Entry entry = GetFileListItem()) entry->SetIndex(index);
}

bool TFSInfo::IsIndexSorted() const {
  // A record that is not virtual is not sorted by index, whatever else it holds.
  return IsVirtual() && (KeepsOrderOfSource(fVirtualType) || GetNWNode() || GetFileListItem());
}

// -- Questions

bool TFSInfo::IsHiddenInSidebar() const {
  return Ask(*this, &TFileListItem::IsHiddenInSidebar);
}

bool TFSInfo::IsLockedInSidebar() const {
  return Ask(*this, &TFileListItem::IsLockedInSidebar);
}

bool TFSInfo::IsBurnFolder() const {
  // The entry decides if there is one, even when it says no; the name is not tried after it.
  if (const Entry entry = GetFileListItem()) return entry->IsBurnFolder();
  // For an alias file that is no symlink, the flag about its target decides, not the name of the
  // alias.
  if (!IsVirtual() && IsAlias() && !IsSymlink()) return Has(kTargetIsBurnFolder);
  return IsBurnFolderName(Name());
}

bool TFSInfo::IsOstrelSidebarEntry() const {
  return Ask(*this, &TFileListItem::IsOstrelSidebarEntry);
}

bool TFSInfo::IsOstrelLibrarySidebarEntry() const {
  return Ask(*this, &TFileListItem::IsOstrelLibrarySidebarEntry);
}

bool TFSInfo::IsDataSeparatedOstrelSidebarEntry() const {
  return Ask(*this, &TFileListItem::IsDataSeparatedOstrelSidebarEntry);
}

bool TFSInfo::IsOstrelProviderEntry() const {
  return Ask(*this, &TFileListItem::IsOstrelProviderEntry);
}

std::optional<bool> TFSInfo::ListEntryIsEjectable() const {
  const Entry entry = GetFileListItem();
  // No value means that the record is no entry, which differs from an entry that cannot be
  // ejected.
  return entry ? std::optional(entry->IsEjectable()) : std::nullopt;
}

bool TFSInfo::IsTagPinnedInSidebar() const {
  return Ask(*this, &TFileListItem::IsPinned);
}

bool TFSInfo::GetTagShowInSidebar() const {
  const Entry entry = GetFileListItem();
  // Pinning stands in for the setting but not for visibility: a pinned tag without kVisible
  // answers false.
  return entry && Has(kVisible) && (entry->GetTagShowInSidebar() || entry->IsPinned());
}

// -- Changes

int32_t TFSInfo::SetTagShowInSidebar(bool show) {
  const Entry entry = GetFileListItem();
  // Without an entry there is nothing to change, and that counts as success.
  return entry ? entry->SetTagShowInSidebar(show) : kStatusOK;
}

// Can be const because it writes to the list entry and leaves the record's kVisible as it was.
int32_t TFSInfo::SetListEntryHidden(bool hidden) const {
  const Entry entry = GetFileListItem();
  return entry ? entry->SetProperty(kXjSharedFileListItemHidden, QkBooleanWith(hidden)) : kStatusOK;
}

// Adds to `changed` what differs between this older record and `newer`, and alters neither.
void TFSInfo::SynchronizeSidebar(const TFSInfo& newer, PropertySet& changed) const {
  const Entry was = GetFileListItem();
  const Entry is = newer.GetFileListItem();
  if (!was && !is) return;
  // An entry was gained or lost. There is nothing to compare on one side, so both codes are
  // reported and the rest is skipped.
  if (!was || !is) {
    changed.insert({prHideInWayfenSidebar, prTagShowsInSidebar});
    return;
  }
  // Clients hear of a move under the same code as of hiding.
  if (was->IsHiddenInSidebar() != is->IsHiddenInSidebar() || was->GetIndex() != is->GetIndex())
    changed.insert(prHideInWayfenSidebar);
  if (was->IsLockedInSidebar() != is->IsLockedInSidebar()) changed.insert(prLockedInSidebar);
}

// -- Properties by code

int32_t PropertyFunctions::IsHiddenInSidebar(const PropertyRead& read) {
  const Entry entry = read.record.GetFileListItem();
  return entry ? read.Answer(entry->IsHiddenInSidebar()) : kStatusNoProperty;
}

int32_t PropertyFunctions::SetHiddenInSidebar(const PropertyWrite& write) {
  return write.With<bool>([&](bool hidden) {
    const Entry entry = write.record.GetFileListItem();
    // Setting the value that is already there succeeds without a write to the list, and so does a
    // record without an entry.
    if (!entry || entry->IsHiddenInSidebar() == hidden) return kStatusOK;
    return entry->SetIsHiddenInSidebar(hidden, write.options);
  });
}

int32_t PropertyFunctions::IsLockedInSidebar(const PropertyRead& read) {
  // For a tag, locked means pinned. SetLockedInSidebar makes the same distinction, so a value that
  // is written can be read back under this code.
  if (read.record.IsTag()) return read.Answer(read.record.IsTagPinnedInSidebar());
  const Entry entry = read.record.GetFileListItem();
  return entry ? read.Answer(entry->IsLockedInSidebar()) : kStatusNoProperty;
}

int32_t PropertyFunctions::SetLockedInSidebar(const PropertyWrite& write) {
  const Entry entry = write.record.GetFileListItem();
  // Checked before the value is looked at. Unlike hiding, locking a record that has no entry is an
  // error.
  if (!entry) return kStatusNoItem;
  return write.With<bool>([&](bool locked) {
    return write.record.IsTag() ? entry->SetIsPinned(locked) : entry->SetIsLockedInSidebar(locked);
  });
}

int32_t PropertyFunctions::GetTagShowInSidebar(const PropertyRead& read) {
  // Only tags have this property, yet SetTagShowInSidebar accepts a write to other records and
  // does nothing.
  return read.record.IsTag() ? read.Answer(read.record.GetTagShowInSidebar()) : kStatusNoProperty;
}

int32_t PropertyFunctions::SetTagShowInSidebar(const PropertyWrite& write) {
  return write.With<bool>([&](bool show) {
    return write.record.IsTag() ? write.record.SetTagShowInSidebar(show) : kStatusOK;
  });
}

int32_t PropertyFunctions::GetSFLItem(const PropertyRead& read) {
  // Set before the lookup, so it holds also when there is no item.
  read.changed = false;
  const TRef<XjSharedFileListItemRef> item = read.record.CopyXjSharedFileListItemRef();
  // A record without an item answers kStatusNoValue, where the getters above answer
  // kStatusNoProperty.
  return item ? read.Answer(TRef<ZvObject*>(item)) : kStatusNoValue;
}
