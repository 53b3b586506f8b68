// The property stores that a volume has opened, so that all who ask for a folder's store get the
// same one. Any thread may call. No store is called or let go while the lock is held.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/String.h"
#include "fsaccess/volumes/FolderStore.h"
#include "platform/objects/UnfairLock.h"

class FolderStoreCache {
 public:
  using Store = std::shared_ptr<IFolderStore>;

  // -- By the folder's file identifier, or by the name of a virtual item.

  // Null when there is none.
  Store Find(uint64_t folder) const;
  Store Find(const TString& name) const;
  // Returns the one that is kept: another thread may have been first.
  Store Enter(uint64_t folder, const Store& store);
  Store Enter(const TString& name, const Store& store);

  Store Replace(uint64_t folder, Store store);  // null for none; gives the old one
  // If it is empty and clean, and nobody else holds it. Such a store can be asked under the lock.
  void ForgetIfUnused(uint64_t folder);

  std::vector<Store> All() const;
  // Forgets the stores of folders and hands them out. Those of virtual items stay.
  std::vector<Store> TakeThoseOfFolders();

 private:
  mutable UnfairLock fLock;
  std::unordered_map<uint64_t, Store> fStoresByID;   // guarded by fLock
  std::unordered_map<TString, Store> fStoresByName;  // guarded by fLock
};
