// A metadata item is a view of one file: the attributes stored with it, and those derived from it.
// MetadataKeys.h names them.
//
// There is one object for each file and path while anyone holds it, so items are compared by
// address. An item caches nothing, and follows its file as far as ItemReference.h says. Once the
// file is lost or was replaced, the item has no attributes and refuses writes (ENOENT). A symlink
// is an item of its own.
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
  // Null when the URL leads to no file.
  static TRef<PwItem*> withURL(QkURLRef url);

  const QkFileIdentity& identity() const { return fFile.identity; }
  // A new URL of the path that the file has now. Null when the file is gone.
  TRef<ZvURL*> currentURL() const;

  std::string description() const override;  // holds no path, so it may be logged

 private:
  template <class>
  friend class InternedObjects;

  struct File {
    TRef<ZvURL*> reference;  // a plain path on volumes that have no file references
    QkFileIdentity identity;

    bool operator==(const File& other) const;
  };

  explicit PwItem(File file) : fFile(std::move(file)) {}
  ~PwItem() override;

  const File& value() const { return fFile; }
  static size_t KeyOf(const File& file);

  const File fFile;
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
// A new URL of the file's path, without symlinks in it. Null when the file is gone.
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
