// The keys that are read together. The arrays live as long as the process.
#include "fsaccess/items/URLInfo.h"

// The base for the other lists: the copy list is this one plus one key, and a full fetch uses the
// copy list. A key added here is therefore read by every full fetch as well. The sizer's list is
// written out separately and does not follow.
QkArrayRef TQkURLInfo::GetBasicInfoPropertyKeys() {
  // Set up once, on the first call, even when several threads arrive together. detach() gives up
  // the temporary's hold on the array without releasing it, so the pointer stays valid after this
  // statement. Callers share this one array and must neither release nor change it.
  static const QkArrayRef keys = ZvArray::with({kQkURLNameKey,
                                                _kQkURLVolumeRefNumKey,
                                                _kQkURLFileIDKey,
                                                _kQkURLFileSizeOfResourceForkKey,
                                                _kQkURLFileAllocatedSizeOfResourceForkKey,
                                                _kQkURLWayfenInfoKey,
                                                _kQkURLIsCompressedKey,
                                                kQkURLFileSizeKey,
                                                kQkURLFileAllocatedSizeKey,
                                                kQkURLCreationDateKey,
                                                kQkURLContentModificationDateKey,
                                                kQkURLAddedToDirectoryDateKey,
                                                kQkURLAttributeModificationDateKey,
                                                kQkURLLabelNumberKey,
                                                kQkURLLinkCountKey,
                                                kQkURLHasHiddenExtensionKey,
                                                kQkURLIsVolumeKey,
                                                kQkURLIsHiddenKey,
                                                kQkURLIsUserImmutableKey,
                                                kQkURLIsSystemImmutableKey,
                                                _kQkURLIsUserAppendKey,
                                                _kQkURLIsSystemAppendKey,
                                                _kQkURLIsRestrictedKey,
                                                _kQkURLDeviceRefNumKey,
                                                _kQkURLIsSystemNoUnlinkKey,
                                                kQkURLIsSymbolicLinkKey,
                                                kQkURLIsDirectoryKey,
                                                kQkURLIsRegularFileKey,
                                                kQkURLIsAliasFileKey,
                                                kQkURLIsApplicationKey,
                                                kQkURLIsReadableKey,
                                                kQkURLIsWritableKey,
                                                kQkURLIsExecutableKey,
                                                _kQkURLFileFlagsKey,
                                                _kQkURLVolumeIsQuarantinedKey,
                                                ZvURLFileProtectionKey,
                                                ZvURLMayShareFileContentKey,
                                                ZvURLFileContentIdentifierKey,
                                                ZvURLIsSparseKey,
                                                ZvURLMayHaveExtendedAttributesKey})
                                     .detach();
  return keys;
}

QkArrayRef TQkURLInfo::GetCopyItemRequestedPropertyKeys() {
  // The function is run on the first call only. It asks for the basic keys itself, so their array
  // exists in time whichever of the two lists is requested first.
  static const QkArrayRef keys = [] {
    // Both calls return the same static array, so the two iterators belong together. The keys go
    // into a new vector, which leaves the shared basic array as it is.
    std::vector<TRef<ZvObject*>> all(GetBasicInfoPropertyKeys()->begin(),
                                     GetBasicInfoPropertyKeys()->end());
    // The security is not among the basic keys, so code that needs it has to ask with this list.
    all.emplace_back(kQkURLFileSecurityKey);
    return ZvArray::with(std::move(all)).detach();
  }();
  return keys;
}

// Leaves out the dates, the access rights and the file and volume identifiers. It is still no
// subset of the basic keys: _kQkURLParentDirectoryIsVolumeRootKey appears only here, so a full
// fetch does not supply everything on this list. A key that both lists need must be added to both.
QkArrayRef TQkURLInfo::GetSizerPropertyKeys() {
  static const QkArrayRef keys = ZvArray::with({kQkURLNameKey,
                                                _kQkURLFileSizeOfResourceForkKey,
                                                _kQkURLFileAllocatedSizeOfResourceForkKey,
                                                _kQkURLWayfenInfoKey,
                                                _kQkURLIsCompressedKey,
                                                kQkURLFileSizeKey,
                                                kQkURLFileAllocatedSizeKey,
                                                kQkURLLinkCountKey,
                                                kQkURLIsHiddenKey,
                                                kQkURLIsUserImmutableKey,
                                                kQkURLIsSystemImmutableKey,
                                                _kQkURLIsUserAppendKey,
                                                _kQkURLIsSystemAppendKey,
                                                _kQkURLIsRestrictedKey,
                                                _kQkURLIsSystemNoUnlinkKey,
                                                kQkURLIsVolumeKey,
                                                kQkURLIsSymbolicLinkKey,
                                                kQkURLIsDirectoryKey,
                                                kQkURLIsRegularFileKey,
                                                kQkURLIsAliasFileKey,
                                                _kQkURLParentDirectoryIsVolumeRootKey})
                                     .detach();
  return keys;
}

// Picks the keys for reading an item. Both sets are built on the first call, whichever is asked
// for, and the reference stays valid because they are static.
const ResourceKeySet& TQkURLInfo::KeysOfFetch(bool full) {
  static const ResourceKeySet ofFull(GetCopyItemRequestedPropertyKeys());
  // Not the list from GetBasicInfoPropertyKeys: a fetch that is not full asks only for the name
  // and whether the item is hidden. Code that relies on sizes, dates or locks needs a full fetch
  // or has to read them separately.
  static const ResourceKeySet ofBasic(ZvArray::with({kQkURLNameKey, kQkURLIsHiddenKey}).get());
  return full ? ofFull : ofBasic;
}
