// What a URL knows of its item: named values, read from the disk once and then answered by the URL.
//
// A value that was read once comes from that URL object, without disk access, until it is cleared.
// Each URL object keeps its own values, never shared with another URL of the same item: changes are
// found by comparing what an old and a new URL know. Values are read in groups (one status call
// gives sizes, dates, owner and more), so asking for one of a group makes the rest free.
//
// Any thread may call. The URL's lock is never held while the disk is asked.
#pragma once

#include <cstdint>

#include "platform/files/FileSecurity.h"
#include "platform/files/WayfenInfo.h"
#include "platform/items/ResourceKeys.h"
#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/Values.h"

// -- Single values. An error object tells what failed; null means success.

// A key without a value for this item succeeds and leaves the value null.
TRef<QkErrorRef> QkURLCopyResourcePropertyForKey(QkURLRef url, QkStringRef key,
                                                 TRef<ZvObject*>& value);
// The value if the URL knows it already, else null. Touches no disk.
TRef<ZvObject*> _QkURLCopyResourcePropertyForKeyFromCache(QkURLRef url, QkStringRef key);

// The same for several keys; what the item has no value for is left out.
TRef<QkErrorRef> QkURLCopyResourcePropertiesForKeys(QkURLRef url, QkArrayRef keys,
                                                    TRef<QkDictionaryRef>& values);
// Reads what the keys stand for into the URL, in as few calls as possible, and makes no objects.
TRef<QkErrorRef> QkURLPrefetchResourceProperties(QkURLRef url, const ResourceKeySet& keys);

// Writes to the item. What this URL knew of these keys is forgotten.
TRef<QkErrorRef> QkURLSetResourcePropertyForKey(QkURLRef url, QkStringRef key, QkTypeRef value);
TRef<QkErrorRef> QkURLSetResourcePropertiesForKeys(QkURLRef url, QkDictionaryRef values);

void QkURLClearResourcePropertyCacheForKey(QkURLRef url, QkStringRef key);
void QkURLClearResourcePropertyCache(QkURLRef url);

// -- Packed values: the way that records are filled, without making an object for each value.

enum ResourceFlag : uint32_t {
  kResourceIsRegularFile = 0x1,
  kResourceIsDirectory = 0x2,
  kResourceIsSymbolicLink = 0x4,
  kResourceIsVolume = 0x8,
  kResourceIsPackage = 0x10,
  kResourceIsSystemImmutable = 0x20,
  kResourceIsUserImmutable = 0x40,
  kResourceIsHidden = 0x80,
  kResourceHasHiddenExtension = 0x100,
  kResourceIsApplication = 0x200,
  kResourceIsCompressed = 0x400,
  kResourceCanSetHiddenExtension = 0x800,
  kResourceIsReadable = 0x1000,
  kResourceIsWritable = 0x2000,
  kResourceIsExecutable = 0x4000,
  kResourceIsAliasFile = 0x8000,
  kResourceIsMountTrigger = 0x10000,
};

enum ResourceValue : uint32_t {
  kResourceValueName = 0x1,
  kResourceValueLinkCount = 0x2,
  kResourceValueVolume = 0x4,
  kResourceValueFile = 0x8,
  kResourceValueCreationDate = 0x10,
  kResourceValueContentModificationDate = 0x20,
  kResourceValueAttributeModificationDate = 0x40,
  kResourceValueDataSize = 0x80,
  kResourceValueDataAllocatedSize = 0x100,
  kResourceValueForkSize = 0x200,
  kResourceValueForkAllocatedSize = 0x400,
  kResourceValueWayfenInfo = 0x800,
  kResourceValueSecurity = 0x1000,
};

struct _QkURLFilePropertyValues {
  TRef<ZvString*> name;
  uint64_t linkCount = 0;
  uint64_t volume = 0;
  uint64_t file = 0;  // the identifier of the item, which no later item gets again
  QkAbsoluteTime creationDate = 0;
  QkAbsoluteTime contentModificationDate = 0;
  QkAbsoluteTime attributeModificationDate = 0;
  uint64_t dataSize = 0;
  uint64_t dataAllocatedSize = 0;
  uint64_t forkSize = 0;
  uint64_t forkAllocatedSize = 0;
  WayfenInfo wayfenInfo = {};
  TRef<QkFileSecurityRef> security;
};

// `flags` receives the flags of the mask, cleared or set. Only what the mask asks for is read.
TRef<QkErrorRef> _QkURLGetResourcePropertyFlags(QkURLRef url, uint32_t mask, uint32_t& flags);
// `returned` tells which of the requested values were filled.
TRef<QkErrorRef> _QkURLCopyResourcePropertyValuesAndFlags(QkURLRef url, uint64_t requested,
                                                          uint64_t& returned,
                                                          _QkURLFilePropertyValues* values,
                                                          uint32_t flagMask, uint32_t& flags);

// Facts of the item's volume as one word; see VolumeFlag in VolumeValues.h.
TRef<QkErrorRef> _QkURLGetVolumePropertyFlags(QkURLRef url, uint64_t mask, uint64_t& flags);
