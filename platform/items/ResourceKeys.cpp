/*
 * Turns the names of values into numbers, and lists of names into the groups of facts that must be
 * read for them. One table pairs each name with its number, and two maps are filled from it at the
 * first lookup. ResourceKeySet sends each name through that lookup and adds up the groups, so the
 * names themselves are not needed again.
 */
#include "platform/items/ResourceKeys.h"

#include <unordered_map>

#include "platform/items/ValueSources.h"
#include "platform/types/ItemType.h"

// Defined here and not beside the other names in the header, but it has its row in the table like
// them.
constexpr QkStringRef kQkURLTagNamesKey = "ZvURLTagNamesKey"_qk;

namespace {

// Each number but Unknown has one row. A key without a row is not found by ResourceKeyNamed,
// however its constant is spelled. The rows carry their numbers themselves, so their order has no
// effect on the lookup.
constexpr struct {
  QkStringRef name;
  ResourceKey key;
} kKeys[] = {
    {kQkURLNameKey, ResourceKey::Name},
    {kQkURLLocalizedNameKey, ResourceKey::LocalizedName},
    {_kQkURLLocalizedNameComponentsKey, ResourceKey::LocalizedNameComponents},
    {kQkURLTypeIdentifierKey, ResourceKey::TypeIdentifier},
    {ZvURLContentTypeKey, ResourceKey::ContentType},
    {kQkURLLocalizedTypeDescriptionKey, ResourceKey::LocalizedTypeDescription},
    {kQkURLIsRegularFileKey, ResourceKey::IsRegularFile},
    {kQkURLIsDirectoryKey, ResourceKey::IsDirectory},
    {kQkURLIsSymbolicLinkKey, ResourceKey::IsSymbolicLink},
    {kQkURLIsVolumeKey, ResourceKey::IsVolume},
    {kQkURLIsPackageKey, ResourceKey::IsPackage},
    {kQkURLIsApplicationKey, ResourceKey::IsApplication},
    {kQkURLIsAliasFileKey, ResourceKey::IsAliasFile},
    {kQkURLIsMountTriggerKey, ResourceKey::IsMountTrigger},
    {kQkURLIsReadableKey, ResourceKey::IsReadable},
    {kQkURLIsWritableKey, ResourceKey::IsWritable},
    {kQkURLIsExecutableKey, ResourceKey::IsExecutable},
    {kQkURLFileResourceTypeKey, ResourceKey::FileResourceType},
    {kQkURLIsHiddenKey, ResourceKey::IsHidden},
    {kQkURLHasHiddenExtensionKey, ResourceKey::HasHiddenExtension},
    {_kQkURLCanSetHiddenExtensionKey, ResourceKey::CanSetHiddenExtension},
    {kQkURLIsUserImmutableKey, ResourceKey::IsUserImmutable},
    {kQkURLIsSystemImmutableKey, ResourceKey::IsSystemImmutable},
    {_kQkURLIsUserAppendKey, ResourceKey::IsUserAppend},
    {_kQkURLIsSystemAppendKey, ResourceKey::IsSystemAppend},
    {_kQkURLIsRestrictedKey, ResourceKey::IsRestricted},
    {_kQkURLIsSystemNoUnlinkKey, ResourceKey::IsSystemNoUnlink},
    {_kQkURLIsSystemFirmlinkKey, ResourceKey::IsSystemFirmlink},
    {_kQkURLIsSystemDatalessFaultKey, ResourceKey::IsSystemDatalessFault},
    {_kQkURLIsCompressedKey, ResourceKey::IsCompressed},
    {kQkURLCreationDateKey, ResourceKey::CreationDate},
    {kQkURLContentModificationDateKey, ResourceKey::ContentModificationDate},
    {kQkURLAttributeModificationDateKey, ResourceKey::AttributeModificationDate},
    {kQkURLAddedToDirectoryDateKey, ResourceKey::AddedToDirectoryDate},
    {kQkURLFileSizeKey, ResourceKey::FileSize},
    {kQkURLFileAllocatedSizeKey, ResourceKey::FileAllocatedSize},
    {kQkURLTotalFileSizeKey, ResourceKey::TotalFileSize},
    {kQkURLTotalFileAllocatedSizeKey, ResourceKey::TotalFileAllocatedSize},
    {_kQkURLFileSizeOfResourceForkKey, ResourceKey::FileSizeOfResourceFork},
    {_kQkURLFileAllocatedSizeOfResourceForkKey, ResourceKey::FileAllocatedSizeOfResourceFork},
    {kQkURLLinkCountKey, ResourceKey::LinkCount},
    {kQkURLLabelNumberKey, ResourceKey::LabelNumber},
    {kQkURLDirectoryEntryCountKey, ResourceKey::DirectoryEntryCount},
    {_kQkURLFileIDKey, ResourceKey::FileID},
    {_kQkURLInodeNumberKey, ResourceKey::InodeNumber},
    {kQkURLPathKey, ResourceKey::Path},
    {kQkURLFileContentIdentifierKey, ResourceKey::FileContentIdentifier},
    {kQkURLMayShareFileContentKey, ResourceKey::MayShareFileContent},
    {kQkURLIsSparseKey, ResourceKey::IsSparse},
    {kQkURLMayHaveExtendedAttributesKey, ResourceKey::MayHaveExtendedAttributes},
    {_kQkURLFileFlagsKey, ResourceKey::FileFlags},
    {_kQkURLWayfenInfoKey, ResourceKey::WayfenInformation},
    {kQkURLFileSecurityKey, ResourceKey::FileSecurity},
    {kQkURLFileProtectionKey, ResourceKey::FileProtection},
    {kQkURLParentDirectoryURLKey, ResourceKey::ParentDirectoryURL},
    {_kQkURLParentDirectoryIsVolumeRootKey, ResourceKey::ParentDirectoryIsVolumeRoot},
    {kQkURLVolumeURLKey, ResourceKey::VolumeURL},
    {_kQkURLVolumeRefNumKey, ResourceKey::VolumeRefNum},
    {_kQkURLDeviceRefNumKey, ResourceKey::DeviceRefNum},
    {kQkURLVolumeUUIDStringKey, ResourceKey::VolumeUUIDString},
    {_kQkURLVolumeMountPointStringKey, ResourceKey::VolumeMountPointString},
    {kQkURLVolumeLocalizedNameKey, ResourceKey::VolumeLocalizedName},
    {kQkURLVolumeLocalizedFormatDescriptionKey, ResourceKey::VolumeLocalizedFormatDescription},
    {kQkURLVolumeTotalCapacityKey, ResourceKey::VolumeTotalCapacity},
    {kQkURLVolumeAvailableCapacityKey, ResourceKey::VolumeAvailableCapacity},
    {kQkURLVolumeMaximumFileSizeKey, ResourceKey::VolumeMaximumFileSize},
    {kQkURLVolumeIsLocalKey, ResourceKey::VolumeIsLocal},
    {_kQkURLVolumeIsQuarantinedKey, ResourceKey::VolumeIsQuarantined},
    {_kQkURLVolumeIsDiskImageKey, ResourceKey::VolumeIsDiskImage},
    {kQkURLVolumeSupportsImmutableFilesKey, ResourceKey::VolumeSupportsImmutableFiles},
    {kQkURLVolumeSupportsAccessPermissionsKey, ResourceKey::VolumeSupportsAccessPermissions},
    {_kQkURLStratafilePlaceholderDictionaryKey, ResourceKey::StratafilePlaceholderDictionary},
    {kQkURLTagNamesKey, ResourceKey::TagNames},
};

// Both maps hold the same keys. The first compares pointers, the second the contents of the
// strings.
struct Names {
  // Callers nearly always have the constants themselves, and comparing those costs nothing.
  std::unordered_map<const void*, ResourceKey> byAddress;
  // For strings that were made at run time, such as a key read from a file: they have an address
  // of their own but equal text.
  std::unordered_map<QkTypeRef, ResourceKey, ObjectHash, ObjectEqual> byText;

  Names() {
    for (const auto& [name, key] : kKeys) {
      // The second names in the header, such as ZvURLNameKey, are the same pointers and are found
      // here without rows of their own.
      byAddress.emplace(name, key);
      byText.emplace(name, key);
    }
  }
};

}  // namespace

// Tries the address first and the text after it. A name that is in neither map gives Unknown and
// is no error.
ResourceKey ResourceKeyNamed(QkStringRef name) {
  // Made once, at the first call, which the language guards against several threads. It is never
  // deleted, so that lookups still work while the program ends and other static objects are
  // destroyed.
  static const auto& names = *new Names;
  const auto known = names.byAddress.find(name);
  if (known != names.byAddress.end()) return known->second;
  // Reached by unknown names too, so these pay for both lookups.
  const auto found = names.byText.find(name);
  return found == names.byText.end() ? ResourceKey::Unknown : found->second;
}

ResourceKeySet::ResourceKeySet(QkArrayRef names) {
  // No list gives an empty set, which needs no facts.
  if (!names) return;
  for (const TRef<ZvObject*>& name : *names) {
    // An array can hold objects of any kind. Those that are not strings are passed over, which
    // also keeps the cast below valid.
    if (name->typeID() == kQkTypeString)
      add(ResourceKeyNamed(static_cast<QkStringRef>(name.get())));
  }
}

void ResourceKeySet::add(ResourceKey key) {
  // A value that is part of the type needs what finding the type needs, and so brings that whole
  // group of facts. Other keys bring their own. Adding a key twice changes nothing, because the
  // bits are joined with "or".
  fFacts |= IsPartOfType(key) ? kTypeFacts : FactsFor(key);
}
