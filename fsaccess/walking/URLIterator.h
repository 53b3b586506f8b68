// TQkURLIterator walks the items of one folder.
//
// Like all iterators it answers 0 for an item, -1417 at the end, or an error; it belongs to one
// thread at a time. An item that vanishes meanwhile is passed over. A folder that is no longer the
// record's own (platform/items/ItemRoute.h) is an error.
#pragma once

#include "fsaccess/items/URLInfo.h"
#include "platform/items/URLEnumerator.h"

class TQkURLIterator {
 public:
  // Each item comes with the values of the keys.
  TQkURLIterator(const TQkURLInfo& folder, QkArrayRef keys, bool fullPrefetch)
      : fFolder(std::make_shared<TQkURLInfo>(folder)), fKeys(keys), fFullPrefetch(fullPrefetch) {}

  // Binds the caller's record to the next file, folder or symbolic link.
  int32_t Next(const TQkURLInfo::Ptr& item);
  // One step to an item of any kind; -8062 when it gave nothing.
  int32_t NextRaw(const TQkURLInfo::Ptr& item);

  const TQkURLInfo::Ptr& Folder() const { return fFolder; }
  // Of the item that came last, until the next step. Unlike its path, it leads nowhere else when a
  // folder around it is replaced.
  Files::Place PlaceOfItem() const { return fEnumerator->placeOfItem(); }
  // Whether the folder itself could be read. An error is then about one item, and the walk goes on.
  bool HasBegun() const { return bool(fEnumerator); }

 private:
  const TQkURLInfo::Ptr fFolder;
  const TRef<QkArrayRef> fKeys;
  const bool fFullPrefetch;
  TRef<QkURLEnumeratorRef> fEnumerator;  // made by the first step
  ItemRoute fRouteOfItems;
};

// Begins a walk in the folder that the record's route leads to.
int32_t OpenEnumerator(const TQkURLInfo& folder, uint32_t options, const ResourceKeySet& keys,
                       TRef<QkURLEnumeratorRef>& enumerator);

// Not a socket, a pipe or a device, which no walk hands out unless it is asked to.
inline bool IsOrdinaryItem(TQkURLInfo& item) {
  return item.IsRegularFile() || item.IsDirectory() || item.IsSymbolicLink();
}
