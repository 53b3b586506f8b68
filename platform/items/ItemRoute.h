// Leads to an item again without being led astray, when others may have swapped a folder of its
// path for a symlink since it was found.
//
// A route starts at its anchor, the item whose path a caller gave. That path may hold symlinks, but
// must still lead to the same item. What was found or made below the anchor is reached from there
// through real folders only, and must be the same item too if it was ever looked at. Else the
// answer is ENOENT: the item is no longer there.
//
// "The same" means the same identifier (ItemReader.h). Where identifiers may not last (FAT, FUSE,
// overlay, servers), it means the same volume and kind; the way down from the anchor is as strict.
//
// A route is a small value that holds no descriptor, and so keeps no volume busy.
#pragma once

#include <string>
#include <string_view>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

struct ItemNumbers;

// An item and its folder, held for one operation. No later swap of a folder changes what they are.
struct ReachedItem {
  Files::Place place() const { return folder ? Files::Place(folder.descriptor(), name) : name; }

  OpenFile folder;   // none for a path that ends in no name, such as "/"
  std::string name;  // or that path
  OpenFile item;     // as with Access::Watch
  FileStatus status;
};

// Holds the folder of what stands at a relative path without any symlink in it. `item` and `status`
// stay as they are.
ErrorNumber ReachBelow(int start, const std::string& path, ReachedItem& reached);

class ItemRoute {
 public:
  // The first item that is noted stays the route's, whatever is read at its path later.
  void noteItem(const ItemNumbers& item);
  void noteNewItem(const FileStatus& item);  // one that the caller has just made there
  void forgetItem() { fItem = {}; }
  bool knowsAnchor() const { return fDepth > 0 || fItem; }

  // To an item so many names further down, and to the folder around this one.
  ItemRoute below(size_t names = 1) const;
  ItemRoute above() const;

  // In all of these, `path` is the item's whole path.
  ErrorNumber reach(std::string_view path, ReachedItem& reached) const;
  // Holds the item as a folder to make others in. Only an anchor may be a symlink to one.
  ErrorNumber reachAsFolder(std::string_view path, OpenFile& folder) const;
  // The two halves of `reach`, for a caller that opens or makes the item itself.
  ErrorNumber reachPlace(std::string_view path, ReachedItem& reached) const;
  ErrorNumber checkOpened(std::string_view path, int descriptor) const;
  // A cheaper `reachPlace` for listings, which must call `checkOpened`: a known item is not sought
  // from its anchor when the whole path is free of symlinks.
  ErrorNumber reachPlaceQuickly(std::string_view path, ReachedItem& reached) const;

 private:
  struct Identity {
    uint64_t identifier = 0;
    int16_t volume = 0;  // 0 while nothing is known
    ItemKind kind = ItemKind::File;

    explicit operator bool() const { return volume != 0; }
    bool matches(const FileStatus& status, std::string_view path) const;
  };

  static ErrorNumber holdAnchor(const Identity& anchor, const std::string& path, OpenFile& folder);

  Identity fItem;
  Identity fAnchor;     // unknown at depth 0, and when it could not be read
  uint32_t fDepth = 0;  // how many names of the path lie below the anchor
};
