// The URL that names an item itself and follows it, as far as ItemReference.h says. Any thread may
// use it. URL.h has the call that makes one of another URL.
#pragma once

#include "platform/items/ItemReference.h"
#include "platform/items/URL.h"
#include "platform/objects/UnfairLock.h"

class FileReferenceURL final : public ZvURL {
 public:
  FileReferenceURL(ItemReference::Ptr item, bool isDirectory)
      : ZvURL(isDirectory), fItem(std::move(item)) {}

  const ItemReference::Ptr& item() const { return fItem; }

  TRef<ZvString*> path() const override;  // asks the disk; empty when the item is gone
  // Like every value of the item, the name stays as it was read until the values are cleared.
  TRef<ZvString*> lastPathComponent() const override;
  void noteStatusReadAt(const QkString& path) const override;

  bool isFileReferenceURL() const override { return true; }
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;

 private:
  const ItemReference::Ptr fItem;
  mutable UnfairLock fLock;
  mutable TRef<ZvString*> fName;  // guarded by fLock
};

// The same from the numbers that a listing of the folder gave, mostly without asking the disk.
// Where there can be no reference, it is a URL of the item's path.
TRef<ZvURL*> QkURLCreateFileReferenceURL(QkURLRef folder, const FolderEntry& entry);
