// The names of an item's values, as clients and stored dictionaries spell them.
#pragma once

#include <cstdint>

#include "platform/objects/Collections.h"

// The text is part of the format: a placeholder file stores its entries under these very strings,
// so a changed spelling would no longer find them. Being inline, each constant is one object in
// the whole program, and its address is the same in all source files. The quick lookup in
// ResourceKeyNamed depends on that.
inline ZvString* const kQkURLNameKey = "ZvURLNameKey"_qk;
inline ZvString* const kQkURLLocalizedNameKey = "ZvURLLocalizedNameKey"_qk;
// The underscore belongs to the string as well as to the constant. Lookup goes by the whole text,
// so the name without it is not found.
inline ZvString* const _kQkURLLocalizedNameComponentsKey = "_ZvURLLocalizedNameComponentsKey"_qk;
inline ZvString* const kQkURLTypeIdentifierKey = "ZvURLTypeIdentifierKey"_qk;
// Has no second constant with the other prefix, unlike the names at the end of this list; the
// table in ResourceKeys.cpp uses this one.
inline ZvString* const ZvURLContentTypeKey = "ZvURLContentTypeKey"_qk;  // a ZbType
inline ZvString* const kQkURLLocalizedTypeDescriptionKey = "ZvURLLocalizedTypeDescriptionKey"_qk;

// A new key takes three steps: its constant here, its number in ResourceKey and its row in the
// table of ResourceKeys.cpp. Without the row the lookup answers Unknown.
inline ZvString* const kQkURLIsRegularFileKey = "ZvURLIsRegularFileKey"_qk;
// PlaceholderDictionary adds this entry when the stored list lacks it, so that its readers find a
// Boolean without knowing the type.
inline ZvString* const kQkURLIsDirectoryKey = "ZvURLIsDirectoryKey"_qk;
inline ZvString* const kQkURLIsSymbolicLinkKey = "ZvURLIsSymbolicLinkKey"_qk;
inline ZvString* const kQkURLIsVolumeKey = "ZvURLIsVolumeKey"_qk;
inline ZvString* const kQkURLIsPackageKey = "ZvURLIsPackageKey"_qk;
inline ZvString* const kQkURLIsApplicationKey = "ZvURLIsApplicationKey"_qk;
inline ZvString* const kQkURLIsAliasFileKey = "ZvURLIsAliasFileKey"_qk;
inline ZvString* const kQkURLIsMountTriggerKey = "ZvURLIsMountTriggerKey"_qk;
inline ZvString* const kQkURLIsReadableKey = "ZvURLIsReadableKey"_qk;
inline ZvString* const kQkURLIsWritableKey = "ZvURLIsWritableKey"_qk;
inline ZvString* const kQkURLIsExecutableKey = "ZvURLIsExecutableKey"_qk;
// The value is itself one of the strings below, to be compared by content when it was read from a
// file.
inline ZvString* const kQkURLFileResourceTypeKey = "ZvURLFileResourceTypeKey"_qk;
// Its values.
inline ZvString* const kQkURLFileResourceTypeRegular = "ZvURLFileResourceTypeRegular"_qk;
// The one type that makes PlaceholderDictionary answer true for kQkURLIsDirectoryKey.
inline ZvString* const kQkURLFileResourceTypeDirectory = "ZvURLFileResourceTypeDirectory"_qk;
inline ZvString* const kQkURLFileResourceTypeSymbolicLink = "ZvURLFileResourceTypeSymbolicLink"_qk;
inline ZvString* const kQkURLFileResourceTypeNamedPipe = "ZvURLFileResourceTypeNamedPipe"_qk;
inline ZvString* const kQkURLFileResourceTypeSocket = "ZvURLFileResourceTypeSocket"_qk;
inline ZvString* const kQkURLFileResourceTypeBlockSpecial = "ZvURLFileResourceTypeBlockSpecial"_qk;
inline ZvString* const kQkURLFileResourceTypeCharacterSpecial =
    "ZvURLFileResourceTypeCharacterSpecial"_qk;

inline ZvString* const kQkURLIsHiddenKey = "ZvURLIsHiddenKey"_qk;
inline ZvString* const kQkURLHasHiddenExtensionKey = "ZvURLHasHiddenExtensionKey"_qk;
inline ZvString* const _kQkURLCanSetHiddenExtensionKey = "_ZvURLCanSetHiddenExtensionKey"_qk;
inline ZvString* const kQkURLIsUserImmutableKey = "ZvURLIsUserImmutableKey"_qk;
inline ZvString* const kQkURLIsSystemImmutableKey = "ZvURLIsSystemImmutableKey"_qk;
inline ZvString* const _kQkURLIsUserAppendKey = "_ZvURLIsUserAppendKey"_qk;
inline ZvString* const _kQkURLIsSystemAppendKey = "_ZvURLIsSystemAppendKey"_qk;

inline ZvString* const _kQkURLIsRestrictedKey = "_ZvURLIsRestrictedKey"_qk;
inline ZvString* const _kQkURLIsSystemNoUnlinkKey = "_ZvURLIsSystemNoUnlinkKey"_qk;
inline ZvString* const _kQkURLIsSystemFirmlinkKey = "_ZvURLIsSystemFirmlinkKey"_qk;
inline ZvString* const _kQkURLIsSystemDatalessFaultKey = "_ZvURLIsSystemDatalessFaultKey"_qk;
inline ZvString* const _kQkURLIsCompressedKey = "_ZvURLIsCompressedKey"_qk;

inline ZvString* const kQkURLCreationDateKey = "ZvURLCreationDateKey"_qk;
inline ZvString* const kQkURLContentModificationDateKey = "ZvURLContentModificationDateKey"_qk;
inline ZvString* const kQkURLAttributeModificationDateKey = "ZvURLAttributeModificationDateKey"_qk;
inline ZvString* const kQkURLAddedToDirectoryDateKey = "ZvURLAddedToDirectoryDateKey"_qk;

// In a placeholder this may be missing. PlaceholderDictionary then fills it from
// kQkURLTotalFileSizeKey, if that is there.
inline ZvString* const kQkURLFileSizeKey = "ZvURLFileSizeKey"_qk;
inline ZvString* const kQkURLFileAllocatedSizeKey = "ZvURLFileAllocatedSizeKey"_qk;
// A key of its own beside the file size, with its own number. A placeholder that gives 7 here and
// no file size is read as having a file size of 7.
inline ZvString* const kQkURLTotalFileSizeKey = "ZvURLTotalFileSizeKey"_qk;
inline ZvString* const kQkURLTotalFileAllocatedSizeKey = "ZvURLTotalFileAllocatedSizeKey"_qk;
inline ZvString* const _kQkURLFileSizeOfResourceForkKey = "_ZvURLFileSizeOfResourceForkKey"_qk;
inline ZvString* const _kQkURLFileAllocatedSizeOfResourceForkKey =
    "_ZvURLFileAllocatedSizeOfResourceForkKey"_qk;
inline ZvString* const kQkURLLinkCountKey = "ZvURLLinkCountKey"_qk;
inline ZvString* const kQkURLLabelNumberKey = "ZvURLLabelNumberKey"_qk;
inline ZvString* const kQkURLDirectoryEntryCountKey = "ZvURLDirectoryEntryCountKey"_qk;

// This and the inode number are separate keys with separate numbers, so asking for one does not
// name the other.
inline ZvString* const _kQkURLFileIDKey = "_ZvURLFileIDKey"_qk;
inline ZvString* const _kQkURLInodeNumberKey = "_ZvURLInodeNumberKey"_qk;
inline ZvString* const kQkURLPathKey = "ZvURLPathKey"_qk;
inline ZvString* const kQkURLFileContentIdentifierKey = "ZvURLFileContentIdentifierKey"_qk;
inline ZvString* const kQkURLMayShareFileContentKey = "ZvURLMayShareFileContentKey"_qk;
inline ZvString* const kQkURLIsSparseKey = "ZvURLIsSparseKey"_qk;
inline ZvString* const kQkURLMayHaveExtendedAttributesKey = "ZvURLMayHaveExtendedAttributesKey"_qk;

inline ZvString* const _kQkURLFileFlagsKey = "_ZvURLFileFlagsKey"_qk;
inline ZvString* const _kQkURLWayfenInfoKey = "_ZvURLWayfenInfoKey"_qk;
inline ZvString* const kQkURLFileSecurityKey = "ZvURLFileSecurityKey"_qk;
inline ZvString* const kQkURLFileProtectionKey = "ZvURLFileProtectionKey"_qk;

inline ZvString* const kQkURLParentDirectoryURLKey = "ZvURLParentDirectoryURLKey"_qk;
inline ZvString* const _kQkURLParentDirectoryIsVolumeRootKey =
    "_ZvURLParentDirectoryIsVolumeRootKey"_qk;
inline ZvString* const kQkURLVolumeURLKey = "ZvURLVolumeURLKey"_qk;

inline ZvString* const _kQkURLVolumeRefNumKey = "_ZvURLVolumeRefNumKey"_qk;
inline ZvString* const _kQkURLDeviceRefNumKey = "_ZvURLDeviceRefNumKey"_qk;
inline ZvString* const kQkURLVolumeUUIDStringKey = "ZvURLVolumeUUIDStringKey"_qk;
inline ZvString* const _kQkURLVolumeMountPointStringKey = "_ZvURLVolumeMountPointStringKey"_qk;
inline ZvString* const kQkURLVolumeLocalizedNameKey = "ZvURLVolumeLocalizedNameKey"_qk;
inline ZvString* const kQkURLVolumeLocalizedFormatDescriptionKey =
    "ZvURLVolumeLocalizedFormatDescriptionKey"_qk;
inline ZvString* const kQkURLVolumeTotalCapacityKey = "ZvURLVolumeTotalCapacityKey"_qk;
inline ZvString* const kQkURLVolumeAvailableCapacityKey = "ZvURLVolumeAvailableCapacityKey"_qk;
inline ZvString* const kQkURLVolumeMaximumFileSizeKey = "ZvURLVolumeMaximumFileSizeKey"_qk;
inline ZvString* const kQkURLVolumeIsLocalKey = "ZvURLVolumeIsLocalKey"_qk;
inline ZvString* const _kQkURLVolumeIsQuarantinedKey = "_ZvURLVolumeIsQuarantinedKey"_qk;
inline ZvString* const _kQkURLVolumeIsDiskImageKey = "_ZvURLVolumeIsDiskImageKey"_qk;
inline ZvString* const kQkURLVolumeSupportsImmutableFilesKey =
    "ZvURLVolumeSupportsImmutableFilesKey"_qk;
inline ZvString* const kQkURLVolumeSupportsAccessPermissionsKey =
    "ZvURLVolumeSupportsAccessPermissionsKey"_qk;

// Names a value of an item. The entries inside a placeholder's list stand under the ordinary keys
// above.
inline ZvString* const _kQkURLStratafilePlaceholderDictionaryKey =
    "_ZvURLStratafilePlaceholderDictionaryKey"_qk;
// kQkURLTagNamesKey is exported: see tamsket/Core.h.

// The same strings under the names of the object framework.
inline ZvString* const ZvURLNameKey = kQkURLNameKey;
// These copy the pointer and not the text, so either name can be used for a lookup or in a
// dictionary. They need no rows in the table, and a key that is renamed above changes here with
// it.
inline ZvString* const ZvURLFileSizeKey = kQkURLFileSizeKey;
inline ZvString* const ZvURLIsDirectoryKey = kQkURLIsDirectoryKey;
inline ZvString* const ZvURLIsPackageKey = kQkURLIsPackageKey;
inline ZvString* const ZvURLContentModificationDateKey = kQkURLContentModificationDateKey;
inline ZvString* const ZvURLFileProtectionKey = kQkURLFileProtectionKey;
inline ZvString* const ZvURLMayShareFileContentKey = kQkURLMayShareFileContentKey;
inline ZvString* const ZvURLFileContentIdentifierKey = kQkURLFileContentIdentifierKey;
inline ZvString* const ZvURLIsSparseKey = kQkURLIsSparseKey;
inline ZvString* const ZvURLMayHaveExtendedAttributesKey = kQkURLMayHaveExtendedAttributesKey;

// The values above, by number.
enum class ResourceKey : uint8_t {
  // The numbers start at 0 and follow without gaps, which makes TagNames 72 and Unknown 73. A key
  // put in between moves those after it. KnownValues.h declares the enum ahead with the same
  // underlying type, and the two must agree.
  Name,
  LocalizedName,
  LocalizedNameComponents,
  TypeIdentifier,
  ContentType,
  LocalizedTypeDescription,
  IsRegularFile,
  IsDirectory,
  IsSymbolicLink,
  IsVolume,
  IsPackage,
  IsApplication,
  IsAliasFile,
  IsMountTrigger,
  IsReadable,
  IsWritable,
  IsExecutable,
  FileResourceType,
  IsHidden,
  HasHiddenExtension,
  CanSetHiddenExtension,
  IsUserImmutable,
  IsSystemImmutable,
  IsUserAppend,
  IsSystemAppend,
  IsRestricted,
  IsSystemNoUnlink,
  IsSystemFirmlink,
  IsSystemDatalessFault,
  IsCompressed,
  CreationDate,
  ContentModificationDate,
  AttributeModificationDate,
  AddedToDirectoryDate,
  FileSize,
  FileAllocatedSize,
  TotalFileSize,
  TotalFileAllocatedSize,
  FileSizeOfResourceFork,
  FileAllocatedSizeOfResourceFork,
  LinkCount,
  LabelNumber,
  DirectoryEntryCount,
  FileID,
  InodeNumber,
  Path,
  FileContentIdentifier,
  MayShareFileContent,
  IsSparse,
  MayHaveExtendedAttributes,
  FileFlags,
  WayfenInformation,
  FileSecurity,
  FileProtection,
  ParentDirectoryURL,
  ParentDirectoryIsVolumeRoot,
  VolumeURL,
  VolumeRefNum,
  DeviceRefNum,
  VolumeUUIDString,
  VolumeMountPointString,
  VolumeLocalizedName,
  VolumeLocalizedFormatDescription,
  VolumeTotalCapacity,
  VolumeAvailableCapacity,
  VolumeMaximumFileSize,
  VolumeIsLocal,
  VolumeIsQuarantined,
  VolumeIsDiskImage,
  VolumeSupportsImmutableFiles,
  VolumeSupportsAccessPermissions,
  StratafilePlaceholderDictionary,
  TagNames,
  // The answer for a name that is not in the table. It has no row there itself and stays last,
  // behind the real keys.
  Unknown,
};
// Accepts the constants and also other strings with equal text. Check for Unknown before the
// result is taken for a value of an item.
ResourceKey ResourceKeyNamed(QkStringRef name);

// A set of keys, worked out once and then asked of many items.
class ResourceKeySet {
 public:
  // Empty: facts() is 0 until a key is added.
  ResourceKeySet() = default;
  // Null gives an empty set, and entries that are not strings are skipped. Order and repeated
  // names make no difference.
  explicit ResourceKeySet(QkArrayRef names);

  // Keeps the groups that the key needs and not the key, so a set cannot tell later which keys
  // went into it.
  void add(ResourceKey key);
  // Joins the groups of both sets. A key cannot be taken out again, because another one may need
  // the same group.
  void add(const ResourceKeySet& keys) { fFacts |= keys.fFacts; }
  // Can be passed on as the groups to read, so that one reading serves all the keys of the set.
  uint8_t facts() const { return fFacts; }  // the groups of ItemFacts.h that the values need

 private:
  // One bit for each group: keys that need 0x01 and 0x04 would together leave 0x05.
  uint8_t fFacts = 0;
};
