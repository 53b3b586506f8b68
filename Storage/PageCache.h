// The pages of one level of a B-tree that are in memory.
//
// At most ten stay, besides those that an iterator holds: then the one that was not used for the
// longest time goes, and is written first when it changed. What an iterator holds is marked with
// the tree's operation stamp. Once the tree has changed, the iterator finds its way anew and the
// locks of the old stamp count for nothing.
#pragma once

#include "Storage/Page.h"

// Whether a page must stay until it is unlocked.
enum class PageLock { None, Held };

class PageCache {
 public:
  PageCache(IAStorage& storage, IAStoreStream& stream, IAOrderedStorableReader& reader,
            uint32_t pageSize)
      : fStorage(storage), fStream(stream), fReader(reader), fPageSize(pageSize) {}

  PageCache(const PageCache&) = delete;
  PageCache& operator=(const PageCache&) = delete;

  Page& Get(uint32_t id, uint32_t stamp, PageLock lock);
  Page& Put(std::unique_ptr<Page> page, uint32_t stamp, PageLock lock);
  // The page leaves unwritten.
  std::unique_ptr<Page> Remove(uint32_t id);

  // Undoes one lock of the current stamp.
  void Unlock(uint32_t id);

  void WriteDirtyPages();
  void Purge();  // writes the dirty pages and forgets all

 private:
  struct Entry {
    std::unique_ptr<Page> page;
    Entry* older = nullptr;
    Entry* newer = nullptr;
    uint32_t locks = 0;
    uint32_t lockStamp = 0;
  };
  struct ById {
    using Held = std::unique_ptr<Entry>;
    static bool LessThan(const Held& entry, uint32_t id) { return entry->page->Id() < id; }
    static bool Equal(const Held& entry, uint32_t id) { return entry->page->Id() == id; }
  };

  void MakeNewest(Entry& entry);
  void Unlink(Entry& entry);
  void Lock(Entry& entry, uint32_t stamp);
  void DropLocks(Entry& entry);
  void PurgeLru(uint32_t stamp);
  void PurgeEntry(Entry& entry);
  void MaybeWritePage(Entry& entry);

  IAStorage& fStorage;
  IAStoreStream& fStream;
  IAOrderedStorableReader& fReader;
  const uint32_t fPageSize;
  SkipList<std::unique_ptr<Entry>, ById> fEntries;
  uint32_t fLimit = 10;  // grows by one with every lock
  Entry* fNewest = nullptr;
  Entry* fOldest = nullptr;
};
