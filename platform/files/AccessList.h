// Access lists: who may do what with an item, and who may not. The order of the entries matters,
// the first one that speaks of a user and a right decides.
//
// They live in memory only. The disk's own lists know neither order nor denial; an item carries
// them as they are, see FileSecurity.h. A list is a plain value that belongs to its caller.
#pragma once

#include <vector>

#include "platform/files/Identities.h"

enum class AccessTag : uint8_t { Allow = 1, Deny = 2 };

enum AccessRight : uint32_t {
  kMayWriteData = 0x4,  // of a folder: add files
  kMayDelete = 0x10,
  kMayAppendData = 0x20,   // of a folder: add folders
  kMayDeleteChild = 0x40,  // of folders only
  kMayWriteAttributes = 0x100,
  kMayWriteExtendedAttributes = 0x400,
  kMayChangeOwner = 0x2000,
};

struct AccessEntry {
  AccessTag tag;
  Identity identity;
  uint32_t rights;           // of AccessRight
  bool isInherited = false;  // from the folder that the item is in

  bool hasAll(uint32_t some) const { return (rights & some) == some; }
  bool hasAny(uint32_t some) const { return rights & some; }
  friend bool operator==(const AccessEntry&, const AccessEntry&) = default;
};

class AccessList {
 public:
  std::vector<AccessEntry> entries;

  void insertFirst(const AccessEntry& entry) { entries.insert(entries.begin(), entry); }
  friend bool operator==(const AccessList&, const AccessList&) = default;
};
using AccessListRef = AccessList*;

// One line for each entry: "deny 9FAD4283-2D4E-850C-8B3A-1B0200000000 0x10 inherited". Equal lists
// have equal texts.
char* AccessListCopyText(const AccessList& list);

// Takes back what was handed out: a list, its text, an entry's identity. TACLRef does it.
void AccessListFree(AccessListRef list);
void AccessListFree(char* text);
void AccessListFree(unsigned char (*identity)[16]);
