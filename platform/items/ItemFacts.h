// What is known of an item, as plain numbers. Objects are made of them only when a caller asks.
#pragma once

#include <cstdint>

#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/WayfenInfo.h"
#include "platform/objects/Values.h"

// The facts come in groups, one for each way to ask the machine.
enum FactGroup : uint8_t {
  kStatusFacts = 1,
  kAttributeFacts = 2,  // marks, legacy information, locks
  kRightsFacts = 4,     // what the user may do
  kSecurityFacts = 8,   // the access list
  kParentFacts = 16,    // about the folder that the item is in
};

// Beside the flags of ResourceValues.h, in the same word.
enum ItemFlag : uint32_t {
  kItemIsUserAppendOnly = 0x100000,
  kItemIsSystemAppendOnly = 0x200000,
  kItemHasAccessList = 0x400000,
  kItemHasAttributes = 0x800000,
  kItemIsMarkedHidden = 0x1000000,  // and not only by a name that begins with a dot
  kItemIsOnLocalVolume = 0x2000000,
  kItemIsInVolumeRoot = 0x4000000,
  kItemIsDataless = 0x40000000,
};

// In this order, so that there are no gaps: a list holds one of these for each item.
struct ItemNumbers {
  QkAbsoluteTime created = 0;  // NaN when neither the volume nor a mark tells
  QkAbsoluteTime modified = 0;
  QkAbsoluteTime changed = 0;
  uint64_t size = 0;
  uint64_t allocatedSize = 0;
  uint64_t inode = 0;
  uint64_t identifier = 0;  // no later item of the volume gets it again
  uint32_t links = 0;
  uint32_t owner = 0;
  uint32_t group = 0;
  uint32_t flags = 0;        // ResourceFlag and ItemFlag
  int16_t volume = 0;        // its number
  uint16_t permissions = 0;  // with the set-user-ID, set-group-ID and sticky bits
  ItemKind kind = ItemKind::File;
  uint8_t known = 0;  // groups
};

// What few items have beside their numbers.
struct UncommonFacts {
  WayfenInfo wayfenInfo = {};
  uint64_t forkSize = 0;
  PosixAccessList accessList;  // empty when the item has none
  friend bool operator==(const UncommonFacts&, const UncommonFacts&) = default;
};

struct ItemFacts : ItemNumbers, UncommonFacts {};
