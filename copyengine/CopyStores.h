// What the folders' stores know of an item, such as its comment, follows the item when it is copied
// or moved. The positions of icons belong to the old window and stay behind.
//
// The stores are those that the volumes keep for the node graph. So the graph sees the records at
// once, and the volume writes them: within a few seconds, before it leaves, and when the library
// closes. A process that ends without closing the library writes them on its way out.
//
// Any thread may call, under no lock.
#pragma once

#include <memory>
#include <vector>

#include "Storage/PropertyInfo.h"
#include "fsaccess/items/URLInfo.h"

class TBrindaPlusPropertyStore;

namespace CopyStores {

using Store = std::shared_ptr<TBrindaPlusPropertyStore>;

// The store of the folder around the item. Null for the root of a volume.
Store GetTargetPropertyStore(const TQkURLInfo::Ptr& item);

// Where an item's records are before it moves. Once it is gone, the graph may remove them.
struct SourceProperties {
  Store store;  // null when the folder has no records
  TString name;
  std::vector<TPropertyInfo> records;
};
SourceProperties GetSourceProperties(const TQkURLInfo::Ptr& item);

// A comment becomes metadata of the target too.
void CopyExtendedProperties(const TQkURLInfo::Ptr& source, const TQkURLInfo::Ptr& target);

enum class WriteTarget : uint8_t {
  Now,
  Soon,  // together with the next items
};
// After the move. The old folder forgets the records only when the new one has them.
void MoveProperties(SourceProperties source, const TQkURLInfo::Ptr& target, WriteTarget when);

// The folder's path below the root of its volume, with a slash at its end: "Users/joe/Documents/".
// On any volume but the system's it also begins with one. Empty when the folder cannot be found.
TString CopyRelativePath(const TQkURLInfo& folder);

}  // namespace CopyStores
