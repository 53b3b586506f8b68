// The sorted set: a B-tree whose pages are blocks of a storage.
//
// Records stand in the leaves and between them alike. Pages are balanced by their size in bytes,
// not by their number of records, and of several good places to cut, the one with the shortest
// record between the halves is taken.
#pragma once

#include <vector>

#include "Storage/IAOrderedStorableSet.h"
#include "Storage/PageCache.h"

class BTree final : public IAOrderedStorableSet {
 public:
  static constexpr uint32_t kPageSize = 4096;
  // Any two records fit into a page: whatever must be cut in two has a record to cut at.
  static constexpr uint32_t kLargestRecord = (kPageSize - 8) / 2 - 4;
  // An image has 2^26 blocks at most.
  static constexpr uint32_t kGreatestDepth = 26;

  BTree(std::unique_ptr<IAOrderedStorableReader> reader, uint32_t pageSize);

  void Initialize(IAStorage& storage, uint32_t headerId, StoreStream stream) override;
  void Open(IAStorage& storage, uint32_t headerId, bool writable, StoreStream stream) override;
  void Flush() override;
  void Purge() override;
  void Destroy() override;

  bool Put(IAOrderedStorableRef record) override;
  IAOrderedStorableRef Get(const IAOrderedStorable& key) override;
  bool Remove(const IAOrderedStorable& key) override;

  uint32_t Count() const override { return fRecordCount; }
  uint32_t TotalSize() const override;
  std::unique_ptr<IAOrderedStorableIterator> MakeIterator() override;
  std::unique_ptr<IAOrderedStorableIterator> MakeIterator(IAOrderedStorableRef from) override;
  TreeShape Scan(IAStoredRecordVisitor& visitor) override;
  float PositionEstimate(const IAOrderedStorable& key) const override;
  void ReportStats() const override;

 private:
  friend class BTreeIterator;
  class Scanner;
  using Node = Page::Node;

  void SetStorage(IAStorage& storage, uint32_t headerId, StoreStream stream);
  void SetPageSize(uint32_t size);
  std::unique_ptr<Page> NewPage(Page::Kind kind);
  std::unique_ptr<PageCache> NewCache();
  // A page by its distance from the root, which is 1 at least.
  Page& GetPage(uint32_t id, uint32_t level, PageLock lock = PageLock::None);
  void DestroyBelow(Page& page, uint32_t level);

  // A page on the way down, with the page above it and the entry there that leads to it: null for
  // the right child.
  struct Step {
    Page& page;
    Page* parent;
    Node* parentEntry;
    uint32_t level;
  };
  Step StepDown(const Step& from, Node* entry);
  bool PutInternal(const Step& step, IAOrderedStorableRef& record, uint32_t size);
  bool RemoveInternal(const Step& step, const IAOrderedStorable& key);
  // Puts the last record at or below this page into an entry above it.
  void ReplaceWithPrevious(Page& target, Node& targetEntry, const Step& step);

  void Rebalance(const Step& step);
  void RebalanceNonRoot(const Step& step);
  bool RebalanceTwo(Page& left, Node& separator, Page& right, Page& parent, PageCache& cache);
  void MergeTwo(Page& left, Node& separator, Page& right, Page& parent, PageCache& cache);
  void SplitOne(Page& page, Page& parent, PageCache& cache);
  void GrowTree();
  void ShrinkTree();

  std::unique_ptr<IAOrderedStorableReader> fReader;
  IAStorage* fStorage = nullptr;
  std::unique_ptr<IAStoreStream> fOwnStream;  // null when the storage's is used
  IAStoreStream* fStream = nullptr;
  uint32_t fHeaderId = 0;

  std::unique_ptr<Page> fRoot;
  std::vector<std::unique_ptr<PageCache>> fCaches;  // of the levels below the root, from the top
  uint32_t fRecordCount = 0;
  uint32_t fPageCount = 0;
  uint32_t fPageSize = 0;
  uint32_t fLargestEntry = 0;
  uint32_t fStamp = 0;  // grows with every change

  // Where the entries of the pages that are balanced begin, were they one page. Kept for its
  // memory.
  std::vector<uint32_t> fOffsets;
};
