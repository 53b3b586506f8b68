// A metadata item is a view of one file: the attributes stored with it, and those derived from it.
// MetadataKeys.h names them.
//
// There is one object for each file and path while anyone holds it, so items are compared by
// address. An item caches nothing. Once its file has left the path or was replaced, the item has no
// attributes and refuses writes (ENOENT). A symlink is an item of its own.
//
// Any thread may call.
#pragma once

#include <cstdint>
#include <span>

#include "platform/items/URL.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/objects/Collections.h"
#include "platform/objects/ErrorNumbers.h"

class PwItem final : public ZvObject {
 public:
  // The item of the file that is at the path now; null when there is none.
  static TRef<PwItem*> atPath(QkStringRef path);

  ZvString* path() const { return fPath.get(); }
  const QkFileIdentity& identity() const { return fIdentity; }
  // A new URL that knows the file's status. Null when the file is no longer at the path.
  TRef<ZvURL*> currentURL() const;

  std::string description() const override;  // holds no path, so it may be logged

 private:
  PwItem(TRef<ZvString*> path, const QkFileIdentity& identity, bool isDirectory);
  ~PwItem() override;

  const TRef<ZvString*> fPath;
  const QkFileIdentity fIdentity;
  const bool fIsDirectory;

  friend TRef<ZvURL*> _PwItemCopyRealQkURL(PwItem* item);
};
using PwItemRef = PwItem*;

// -- Making items

// Null when the URL leads to no file.
TRef<PwItemRef> PwItemCreateWithURL(QkURLRef url);
// One element for each path: its item, or kQkNull.
TRef<ZvArray*> PwItemCreateForAbsolutePaths(QkArrayRef paths);
// The same for files whose identifiers are known: a path that leads to another file by now gives
// kQkNull. The paths tell the device.
TRef<ZvArray*> _PwItemsCreateWithFileIdsAndAbsolutePathsOnDevice(QkArrayRef paths,
                                                                 std::span<const uint64_t> fileIDs);

// -- Reading. A null item has no attributes.

// Null when the item has no such value.
TRef<ZvObject*> PwItemCopyAttribute(PwItemRef item, QkStringRef name);
// Absent values are left out. Null when the file is gone.
TRef<ZvDictionary*> PwItemCopyAttributes(PwItemRef item, QkArrayRef names);
// A new URL of the item's path. Touches no disk.
TRef<ZvURL*> _PwItemCopyRealQkURL(PwItemRef item);

// Arrays of attribute names by selector (kPwAttributeDisplayValues). Null without a type.
TRef<ZvDictionary*> PwSchemaCopyAttributesForContentType(QkStringRef contentType);

// -- Writing. Null or kQkNull removes a value. A derived attribute is refused (ENOTSUP), a symlink
// takes none (EPERM), and ext4 holds about 4,000 bytes for each file (ENOSPC).

ErrorNumber PwItemSetAttribute(PwItemRef item, QkStringRef name, QkTypeRef value);
// Stops at the first value that is refused.
ErrorNumber PwItemSetAttributes(PwItemRef item, QkDictionaryRef values);
// One dictionary for each item. A refusal does not stop the other items; the first is returned.
ErrorNumber PwItemsSetAttributes(QkArrayRef items, QkArrayRef dictionaries);
