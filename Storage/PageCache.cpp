#include "Storage/PageCache.h"

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

Page& PageCache::Get(uint32_t id, uint32_t stamp, PageLock lock) {
  const auto* const found = fEntries.Get(id);
  if (!found) return Put(Page::Read(id, fStorage, fStream, fReader), stamp, lock);
  Entry& entry = *found->entry;
  Unlink(entry);
  MakeNewest(entry);
  if (lock == PageLock::Held) Lock(entry, stamp);
  return *entry.page;
}

Page& PageCache::Put(std::unique_ptr<Page> page, uint32_t stamp, PageLock lock) {
  PurgeLru(stamp);
  const uint32_t id = page->Id();
  decltype(fEntries)::Finger finger;
  const auto* const next = fEntries.SetFinger(id, finger);
  IAAssert(!next || next->entry->page->Id() != id, "unable to put entry in skiplist", "QLLT"_4cc);

  Entry& entry = *fEntries.Insert(std::make_unique<Entry>(), finger)->entry;
  entry.page = std::move(page);
  MakeNewest(entry);
  if (lock == PageLock::Held) Lock(entry, stamp);
  IAAssert(fEntries.Count() <= fLimit, "too many entries", "QLLT"_4cc);
  return *entry.page;
}

std::unique_ptr<Page> PageCache::Remove(uint32_t id) {
  auto entry = fEntries.Remove(id);
  IAAssert(entry.has_value(), "cannot remove page cache entry", "QLLT"_4cc);
  DropLocks(**entry);
  Unlink(**entry);
  return std::move((*entry)->page);
}

void PageCache::Unlock(uint32_t id) {
  const auto* const found = fEntries.Get(id);
  if (!found || found->entry->locks == 0) return;
  --found->entry->locks;
  --fLimit;
}

void PageCache::WriteDirtyPages() {
  for (auto* node = fEntries.First(); node; node = node->Next()) MaybeWritePage(*node->entry);
}

void PageCache::Purge() {
  WriteDirtyPages();
  while (fOldest) PurgeEntry(*fOldest);
}

void PageCache::PurgeLru(uint32_t stamp) {
  for (Entry* entry = fOldest; entry && fEntries.Count() >= fLimit;) {
    Entry* const newer = entry->newer;
    if (entry->locks == 0 || entry->lockStamp != stamp) PurgeEntry(*entry);
    entry = newer;
  }
}

void PageCache::PurgeEntry(Entry& entry) {
  MaybeWritePage(entry);
  Remove(entry.page->Id());
}

void PageCache::MaybeWritePage(Entry& entry) {
  Page& page = *entry.page;
  if (!page.IsDirty()) return;
  IAAssert(page.StoredSize() <= fPageSize && page.Count() > 0, "page cache entry size invalid",
           "QLLT"_4cc);
  page.Write(fStorage, fStream);
}

void PageCache::Lock(Entry& entry, uint32_t stamp) {
  if (entry.lockStamp != stamp) DropLocks(entry);
  entry.lockStamp = stamp;
  ++entry.locks;
  ++fLimit;
}

void PageCache::DropLocks(Entry& entry) {
  fLimit -= entry.locks;
  entry.locks = 0;
}

void PageCache::MakeNewest(Entry& entry) {
  entry.older = fNewest;
  (fNewest ? fNewest->newer : fOldest) = &entry;
  fNewest = &entry;
}

void PageCache::Unlink(Entry& entry) {
  (entry.older ? entry.older->newer : fOldest) = entry.newer;
  (entry.newer ? entry.newer->older : fNewest) = entry.older;
  entry.older = entry.newer = nullptr;
}
