// The extended attributes that the system itself reads and writes: marks, legacy information, and
// what there is beside them.
//
// Some volumes have no attributes (FAT, some servers). A copy there must be marked as unfinished
// all the same, so the marks are then kept in memory, until the item's inode is another or the
// volume goes. Any thread may call.
#pragma once

#include <functional>

#include "platform/files/FileAttributes.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/ItemMarks.h"
#include "platform/files/WayfenInfo.h"

struct ItemAttributes {
  ItemMarks marks;
  WayfenInfo wayfenInfo = {};
  uint64_t forkSize = 0;
  bool hasAccessList = false;
  bool isDataless = false;  // a file provider has marked it as being without its contents
  bool hasOthers = false;   // some that clients see
};

namespace Files {

// One call when the item has no attributes. What may not be read counts as missing.
ItemAttributes ReadItemAttributes(const Place& place, const FileStatus& status);
// The same for the marks alone. Only a disk that fails is an error.
ErrorNumber ReadItemMarks(const AttributeItem& item, ItemMarks& marks);

// An attribute can be written only while the item itself can, so that a finished file would refuse
// its dates. When `write` is refused for that, it is called again with the item open to its owner.
ErrorNumber WhileWritable(const Place& place, const FileStatus& status,
                          const std::function<ErrorNumber()>& write);

// All zero removes them. A symbolic link takes neither (EPERM).
ErrorNumber WriteItemMarks(const Place& place, const FileStatus& status, const ItemMarks& marks);
// Of an open item that its permissions allow to write.
ErrorNumber WriteItemMarks(int item, const ItemMarks& marks);
ErrorNumber WriteWayfenInfo(const Place& place, const FileStatus& status, const WayfenInfo& info);
// Reads it, lets `change` alter it, and writes it when it differs. When it cannot be read nothing
// is written, since zeros in its place would wipe what was not to change.
ErrorNumber ChangeWayfenInfo(const Place& place, const std::function<void(WayfenInfo&)>& change);
// Answers as RemoveAttribute does, but also finds what is kept in memory.
ErrorNumber RemoveWayfenInfo(const AttributeItem& item);

}  // namespace Files
