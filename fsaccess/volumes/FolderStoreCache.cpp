/*
 * Keeps opened stores in two maps under one lock, one by file identifier and one by name. Pointers
 * are copied or moved out under the lock, and whoever receives them calls the stores and lets them
 * go later. That order matters because the end of a last holder may write to the disk.
 */
#include "fsaccess/volumes/FolderStoreCache.h"

#include <mutex>

using Store = FolderStoreCache::Store;

Store FolderStoreCache::Find(uint64_t folder) const {
  const std::lock_guard guard(fLock);
  const auto found = fStoresByID.find(folder);
  return found == fStoresByID.end() ? nullptr : found->second;
}

Store FolderStoreCache::Find(const TString& name) const {
  const std::lock_guard guard(fLock);
  const auto found = fStoresByName.find(name);
  return found == fStoresByName.end() ? nullptr : found->second;
}

Store FolderStoreCache::Enter(uint64_t folder, const Store& store) {
  // A null store makes this a mere lookup, so no empty entry gets into the map.
  if (!store) return Find(folder);
  const std::lock_guard guard(fLock);
  return fStoresByID.try_emplace(folder, store).first->second;
}

Store FolderStoreCache::Enter(const TString& name, const Store& store) {
  if (!store) return Find(name);
  const std::lock_guard guard(fLock);
  return fStoresByName.try_emplace(name, store).first->second;
}

Store FolderStoreCache::Replace(uint64_t folder, Store store) {
  const std::lock_guard guard(fLock);
  // Makes an empty entry if there was none. After the swap `store` holds the former one, and an
  // entry left null is erased.
  Store& entry = fStoresByID[folder];
  entry.swap(store);
  if (!entry) fStoresByID.erase(folder);
  return store;
}

void FolderStoreCache::ForgetIfUnused(uint64_t folder) {
  Store forgotten;  // goes after the lock
  const std::lock_guard guard(fLock);
  const auto found = fStoresByID.find(folder);
  // A count of 1 is the map's own. The lock keeps Find from handing out another meanwhile.
  if (found == fStoresByID.end() || found->second.use_count() > 1) return;
  if (found->second->IsDirty() || !found->second->IsEmpty()) return;
  forgotten = std::move(found->second);
  fStoresByID.erase(found);
}

std::vector<Store> FolderStoreCache::All() const {
  std::vector<Store> stores;
  const std::lock_guard guard(fLock);
  for (const auto& [folder, store] : fStoresByID) stores.push_back(store);
  for (const auto& [name, store] : fStoresByName) stores.push_back(store);
  return stores;
}

std::vector<Store> FolderStoreCache::TakeThoseOfFolders() {
  std::vector<Store> stores;
  const std::lock_guard guard(fLock);
  for (auto& [folder, store] : fStoresByID) stores.push_back(std::move(store));
  fStoresByID.clear();
  return stores;
}
