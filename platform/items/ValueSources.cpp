#include "platform/items/ValueSources.h"

#include <cmath>

#include "platform/files/WayfenLabel.h"
#include "platform/items/DisplayName.h"
#include "platform/items/ItemTypes.h"
#include "platform/items/ResourceValues.h"
#include "platform/volumes/Mounts.h"

namespace {

// The file flags that clients know.
enum FileFlag : int64_t {
  kFileIsUserImmutable = 0x2,
  kFileIsUserAppendOnly = 0x4,
  kFileIsHidden = 0x8000,
  kFileIsDataless = 0x40000000,
};

TRef<ZvObject*> Number(uint64_t number) {
  return ZvNumber::with(static_cast<int64_t>(number));
}

TRef<ZvObject*> Date(QkAbsoluteTime time) {
  return std::isnan(time) ? TRef<ZvObject*>() : TRef<ZvObject*>(ZvDate::with(time));
}

// Folders have contents, not a size.
TRef<ZvObject*> Size(const ItemFacts& facts, uint64_t size) {
  return facts.kind == ItemKind::Folder ? TRef<ZvObject*>() : Number(size);
}

ZvString* TypeOf(ItemKind kind) {
  switch (kind) {
    case ItemKind::File:
      return kQkURLFileResourceTypeRegular;
    case ItemKind::Folder:
      return kQkURLFileResourceTypeDirectory;
    case ItemKind::Link:
      return kQkURLFileResourceTypeSymbolicLink;
    case ItemKind::Pipe:
      return kQkURLFileResourceTypeNamedPipe;
    case ItemKind::Socket:
      return kQkURLFileResourceTypeSocket;
    case ItemKind::BlockDevice:
      return kQkURLFileResourceTypeBlockSpecial;
    case ItemKind::CharacterDevice:
      return kQkURLFileResourceTypeCharacterSpecial;
  }
  return nullptr;
}

int64_t FileFlagsOf(const ItemFacts& facts) {
  int64_t flags = 0;
  if (facts.flags & kResourceIsUserImmutable) flags |= kFileIsUserImmutable;
  if (facts.flags & kItemIsUserAppendOnly) flags |= kFileIsUserAppendOnly;
  if (facts.flags & kItemIsMarkedHidden) flags |= kFileIsHidden;
  if (facts.flags & kItemIsDataless) flags |= kFileIsDataless;
  return flags;
}

// As pathExtension tells, without making a string for each item of a listing.
bool HasExtension(std::string_view name) {
  const size_t dot = name.rfind('.');
  return dot != name.npos && dot > 0 && dot + 1 < name.size();
}

TRef<ZvObject*> WayfenData(const ItemFacts& facts) {
  if (facts.wayfenInfo == WayfenInfo()) return nullptr;
  return ZvData::with(facts.wayfenInfo);
}

}  // namespace

uint8_t FactsFor(ResourceKey key) {
  switch (key) {
    case ResourceKey::Name:
    case ResourceKey::IsRegularFile:
    case ResourceKey::IsDirectory:
    case ResourceKey::IsSymbolicLink:
    case ResourceKey::IsVolume:
    case ResourceKey::IsMountTrigger:
    case ResourceKey::FileResourceType:
    case ResourceKey::CanSetHiddenExtension:
    case ResourceKey::IsSystemImmutable:
    case ResourceKey::IsSystemAppend:
    case ResourceKey::IsRestricted:
    case ResourceKey::IsSystemNoUnlink:
    case ResourceKey::IsSystemFirmlink:
    case ResourceKey::IsCompressed:
    case ResourceKey::ContentModificationDate:
    case ResourceKey::AttributeModificationDate:
    case ResourceKey::AddedToDirectoryDate:
    case ResourceKey::FileSize:
    case ResourceKey::FileAllocatedSize:
    case ResourceKey::LinkCount:
    case ResourceKey::FileID:
    case ResourceKey::InodeNumber:
    case ResourceKey::FileContentIdentifier:
    case ResourceKey::MayShareFileContent:
    case ResourceKey::IsSparse:
    case ResourceKey::FileProtection:
    case ResourceKey::VolumeRefNum:
    case ResourceKey::DeviceRefNum:
    case ResourceKey::VolumeIsLocal:
    case ResourceKey::VolumeIsQuarantined:
      return kStatusFacts;
    case ResourceKey::LocalizedName:
    case ResourceKey::LocalizedNameComponents:
    case ResourceKey::IsPackage:
    case ResourceKey::IsApplication:
    case ResourceKey::IsAliasFile:
    case ResourceKey::IsHidden:
    case ResourceKey::HasHiddenExtension:
    case ResourceKey::IsUserImmutable:
    case ResourceKey::IsUserAppend:
    case ResourceKey::IsSystemDatalessFault:
    case ResourceKey::CreationDate:
    case ResourceKey::TotalFileSize:
    case ResourceKey::TotalFileAllocatedSize:
    case ResourceKey::FileSizeOfResourceFork:
    case ResourceKey::FileAllocatedSizeOfResourceFork:
    case ResourceKey::LabelNumber:
    case ResourceKey::MayHaveExtendedAttributes:
    case ResourceKey::FileFlags:
    case ResourceKey::WayfenInformation:
      return kStatusFacts | kAttributeFacts;
    case ResourceKey::IsReadable:
    case ResourceKey::IsWritable:
    case ResourceKey::IsExecutable:
      return kStatusFacts | kAttributeFacts | kRightsFacts;
    case ResourceKey::FileSecurity:
      return kStatusFacts | kAttributeFacts | kSecurityFacts;
    case ResourceKey::ParentDirectoryIsVolumeRoot:
      return kStatusFacts | kParentFacts;
    default:
      return 0;
  }
}

bool IsPartOfType(ResourceKey key) {
  return key == ResourceKey::ContentType || key == ResourceKey::TypeIdentifier ||
         key == ResourceKey::LocalizedTypeDescription;
}

TRef<ZvObject*> ValueFromFacts(ResourceKey key, QkURLRef url, const ItemFacts& facts) {
  const auto flag = [&](uint32_t mask) {
    return QkBooleanWith(FlagsFromFacts(mask, url, facts) != 0);
  };
  switch (key) {
    case ResourceKey::Name:
      return url->lastPathComponent();
    case ResourceKey::LocalizedName:
      return DisplayName(*url->lastPathComponent(), facts.flags & kResourceHasHiddenExtension);
    case ResourceKey::LocalizedNameComponents:
      return DisplayNameComponents(*url->lastPathComponent());

    case ResourceKey::IsRegularFile:
      return flag(kResourceIsRegularFile);
    case ResourceKey::IsDirectory:
      return flag(kResourceIsDirectory);
    case ResourceKey::IsSymbolicLink:
      return flag(kResourceIsSymbolicLink);
    case ResourceKey::IsVolume:
      return flag(kResourceIsVolume);
    case ResourceKey::IsPackage:
      return flag(kResourceIsPackage);
    case ResourceKey::IsApplication:
      return flag(kResourceIsApplication);
    case ResourceKey::IsAliasFile:
      return flag(kResourceIsAliasFile);
    case ResourceKey::IsMountTrigger:
      return flag(kResourceIsMountTrigger);
    case ResourceKey::IsReadable:
      return flag(kResourceIsReadable);
    case ResourceKey::IsWritable:
      return flag(kResourceIsWritable);
    case ResourceKey::IsExecutable:
      return flag(kResourceIsExecutable);
    case ResourceKey::FileResourceType:
      return TypeOf(facts.kind);

    case ResourceKey::IsHidden:
      return flag(kResourceIsHidden);
    case ResourceKey::HasHiddenExtension:
      return flag(kResourceHasHiddenExtension);
    case ResourceKey::CanSetHiddenExtension:
      return flag(kResourceCanSetHiddenExtension);
    case ResourceKey::IsUserImmutable:
      return flag(kResourceIsUserImmutable);
    case ResourceKey::IsSystemImmutable:
      return flag(kResourceIsSystemImmutable);
    case ResourceKey::IsUserAppend:
      return QkBooleanWith(facts.flags & kItemIsUserAppendOnly);
    case ResourceKey::IsSystemAppend:
      return QkBooleanWith(facts.flags & kItemIsSystemAppendOnly);
    case ResourceKey::IsSystemDatalessFault:
      return QkBooleanWith(facts.flags & kItemIsDataless);

    // Nothing of this exists here.
    case ResourceKey::IsRestricted:
    case ResourceKey::IsSystemNoUnlink:
    case ResourceKey::IsSystemFirmlink:
    case ResourceKey::IsCompressed:
    case ResourceKey::MayShareFileContent:
    case ResourceKey::VolumeIsQuarantined:
      return kQkBooleanFalse;

    case ResourceKey::CreationDate:
      return Date(facts.created);
    case ResourceKey::ContentModificationDate:
      return Date(facts.modified);
    case ResourceKey::AttributeModificationDate:
      return Date(facts.changed);

    case ResourceKey::FileSize:
      return Size(facts, facts.size);
    case ResourceKey::FileAllocatedSize:
      return Size(facts, facts.allocatedSize);
    case ResourceKey::TotalFileSize:
      return Size(facts, facts.size + facts.forkSize);
    case ResourceKey::TotalFileAllocatedSize:
      return Size(facts, facts.allocatedSize + facts.forkSize);
    case ResourceKey::FileSizeOfResourceFork:
    case ResourceKey::FileAllocatedSizeOfResourceFork:
      return Size(facts, facts.forkSize);
    case ResourceKey::LinkCount:
      return Number(facts.links);
    case ResourceKey::LabelNumber:
      return Number(WayfenLabel(facts.wayfenInfo));

    case ResourceKey::FileID:
      return Number(facts.identifier);
    case ResourceKey::InodeNumber:
      return Number(facts.inode);
    case ResourceKey::IsSparse:
      return QkBooleanWith(facts.kind == ItemKind::File && facts.allocatedSize < facts.size);
    case ResourceKey::MayHaveExtendedAttributes:
      return QkBooleanWith(facts.flags & kItemHasAttributes);
    case ResourceKey::FileFlags:
      return Number(static_cast<uint64_t>(FileFlagsOf(facts)));
    case ResourceKey::WayfenInformation:
      return WayfenData(facts);

    case ResourceKey::VolumeRefNum:
      return ZvNumber::with(facts.volume);
    case ResourceKey::DeviceRefNum:
      return Number(MountTable::current()->deviceOf(facts.volume));
    case ResourceKey::VolumeIsLocal:
      return QkBooleanWith(facts.flags & kItemIsOnLocalVolume);
    case ResourceKey::ParentDirectoryIsVolumeRoot:
      return QkBooleanWith(facts.flags & kItemIsInVolumeRoot);

    case ResourceKey::FileSecurity:
      return SecurityFromFacts(facts);
    default:
      return nullptr;
  }
}

TRef<QkFileSecurity*> SecurityFromFacts(const ItemFacts& facts) {
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->owner = facts.owner;
  security->group = facts.group;
  security->mode = facts.permissions;
  if (!facts.accessList.empty()) security->accessList = facts.accessList;
  return security;
}

uint8_t FactsForFlags(uint32_t mask) {
  constexpr uint32_t kFromStatus = kResourceIsRegularFile | kResourceIsDirectory |
                                   kResourceIsSymbolicLink | kResourceIsVolume |
                                   kResourceIsSystemImmutable | kResourceIsCompressed |
                                   kResourceCanSetHiddenExtension | kResourceIsMountTrigger;
  constexpr uint32_t kRights = kResourceIsReadable | kResourceIsWritable | kResourceIsExecutable;
  uint8_t groups = kStatusFacts;
  if (mask & ~kFromStatus) groups |= kAttributeFacts;
  if (mask & kRights) groups |= kRightsFacts;
  return groups;
}

uint32_t FlagsFromFacts(uint32_t mask, QkURLRef url, const ItemFacts& facts) {
  constexpr uint32_t kFromName = kResourceIsPackage | kResourceIsApplication | kResourceIsHidden |
                                 kResourceCanSetHiddenExtension;
  uint32_t flags = facts.flags & mask & ~kFromName;
  if (!(mask & kFromName)) return flags;

  const TRef<ZvString*> name = url->lastPathComponent();
  const auto add = [&](uint32_t flag, auto isSet) {
    if (mask & flag && isSet()) flags |= flag;
  };
  add(kResourceIsHidden,
      [&] { return facts.flags & kItemIsMarkedHidden || name->hasPrefix(*"."_qk); });
  add(kResourceIsPackage, [&] { return IsPackage(*name, facts); });
  add(kResourceIsApplication, [&] { return IsApplication(*name, facts); });
  add(kResourceCanSetHiddenExtension, [&] { return HasExtension(name->utf8()); });
  return flags;
}
