// What lets a URL follow its item: who the item is, and where it was last seen.
//
// Linux opens an item by its number only for the administrator, and a held descriptor would keep
// its volume from being unmounted. So a reference remembers a name and the reference of its folder,
// and checks them when it is asked. It follows every move that this process makes, and a rename
// within its folder by anybody. An item that another program moved to another folder is lost until
// a new reference is made of it there.
//
// There is one reference for each name of an item, so two are equal when they are the same object.
// Any thread may call; the disk is never asked under a lock.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/objects/ErrorNumbers.h"

struct FileStatus;
struct FolderEntry;

namespace Files {
class Place;
}

class ItemReference : public std::enable_shared_from_this<ItemReference> {
 public:
  using Ptr = std::shared_ptr<ItemReference>;

  // ENOTSUP on volumes whose items do not keep their numbers.
  static ErrorNumber to(const std::string& path, Ptr& reference);
  // For what a folder's listing told. A file that has no reference yet costs no call to the disk.
  static ErrorNumber to(const Ptr& folder, const FolderEntry& entry, Ptr& reference);
  // An item has just been moved to the place.
  static void noteMove(const Files::Place& place);

  ~ItemReference();

  // Without symbolic links in it. Empty when the item is gone or cannot be found.
  std::string path();

 private:
  // Other items may have had the inode before, and so may those of another device of the volume.
  struct Identity {
    int16_t volume = 0;
    uint64_t inode = 0;
    uint64_t identifier = 0;  // 0 until the item was looked at
  };
  struct Table;

  ItemReference(const Identity& identity, Ptr folder, std::string name);

  static Identity identityOf(const FileStatus& status);
  static ErrorNumber toFolder(const std::string& path, Ptr& reference);
  static std::vector<Ptr> allOf(const Identity& identity);
  static Ptr findOrAdd(const Identity& identity, const Ptr& folder, const std::string& name);

  std::string lastKnownPath() const;
  bool is(const Identity& identity);
  bool isAt(const Files::Place& place);
  bool isNamed(const Ptr& folder, const std::string& name) const;
  void findIn(const Ptr& folder, const std::string& folderPath);
  void moveTo(Ptr folder, std::string name);

  // All guarded by the table's lock. The root of a volume has neither folder nor name.
  Identity fIdentity;
  Ptr fFolder;
  std::string fName;
};
