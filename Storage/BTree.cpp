/*
 * Creates, opens, saves, searches and destroys a B-tree whose pages are blocks of a storage.
 * Initialize or Open has to come first, since they set the storage, the stream and the root. The
 * tree holds the root itself and one cache for each level below it, so the number of caches is the
 * depth. Changes stay in memory until Flush writes the dirty pages and the header, from which Open
 * rebuilds the tree. Put, Remove and Purge raise a stamp, by which iterators notice that their
 * pages may be gone.
 */
#include "Storage/BTree.h"

#include <cstdio>

#include "Storage/BTreeIterator.h"
#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

namespace {
// Five words of 4 bytes, which Flush writes and Open reads in the same order.
constexpr uint32_t kHeaderSize = 20;
}

std::unique_ptr<IAOrderedStorableSet> IAMakeOrderedStorableSet(
    std::unique_ptr<IAOrderedStorableReader> reader) {
  return std::make_unique<BTree>(std::move(reader), BTree::kPageSize);
}

BTree::BTree(std::unique_ptr<IAOrderedStorableReader> reader, uint32_t pageSize)
    : fReader(std::move(reader)) {
  SetPageSize(pageSize);
}

void BTree::SetPageSize(uint32_t size) {
  fPageSize = size;
  // The right child and the record count take 8 bytes of a page, and an entry may take half of the
  // rest: (4096 - 8) / 2 = 2044. For a size of 8 or less the unsigned subtraction could wrap
  // around, so the limit is 0.
  fLargestEntry = size > 8 ? (size - 8) / 2 : 0;
}

void BTree::SetStorage(IAStorage& storage, uint32_t headerId, StoreStream stream) {
  fStorage = &storage;
  fHeaderId = headerId;
  if (stream == StoreStream::Cloned) fOwnStream = storage.Stream().Clone();
  fStream = fOwnStream ? fOwnStream.get() : &storage.Stream();
}

std::unique_ptr<Page> BTree::NewPage(Page::Kind kind) {
  ++fPageCount;
  return std::make_unique<Page>(fStorage->Allocate(), kind);
}

std::unique_ptr<PageCache> BTree::NewCache() {
  return std::make_unique<PageCache>(*fStorage, *fStream, *fReader, fPageSize);
}

void BTree::Initialize(IAStorage& storage, uint32_t headerId, StoreStream stream) {
  IAAssert(!fRoot && fCaches.empty(), "invalid btree!", "QLLT"_4cc);
  SetStorage(storage, headerId, stream);
  fRoot = NewPage(Page::Kind::Leaf);
  Flush();
}

void BTree::Open(IAStorage& storage, uint32_t headerId, bool writable, StoreStream stream) {
  IAAssert(!fRoot, "root not null!", "QLLT"_4cc);
  SetStorage(storage, headerId, stream);
  IAAssert(!writable || fStream->IsWritable(), "store stream not writable", "QLLT"_4cc);

  IAInputBlock header(storage, headerId, fStream);
  const uint32_t rootId = header->ReadUInt32();
  const uint32_t depth = header->ReadUInt32();
  fRecordCount = header->ReadUInt32();
  fPageCount = header->ReadUInt32();
  // The stored size replaces the one given to the constructor. It must be set before the caches
  // are made, because NewCache passes it on.
  SetPageSize(header->ReadUInt32());
  // Checked before the loop below, so that a damaged header cannot ask for billions of caches.
  IAAssert(depth <= kGreatestDepth, "btree too deep", "QLLT"_4cc);

  fRoot = Page::Read(rootId, storage, *fStream, *fReader);
  for (uint32_t i = 0; i < depth; ++i) fCaches.push_back(NewCache());
}

void BTree::Flush() {
  for (const auto& cache : fCaches) cache->WriteDirtyPages();
  if (fRoot->IsDirty()) fRoot->Write(*fStorage, *fStream);

  IAOutputBlock header(*fStorage, fHeaderId, kHeaderSize, fStream);
  header->WriteUInt32(fRoot->Id());
  header->WriteUInt32(static_cast<uint32_t>(fCaches.size()));
  header->WriteUInt32(fRecordCount);
  header->WriteUInt32(fPageCount);
  header->WriteUInt32(fPageSize);
  header.Finish();
}

void BTree::Purge() {
  // Iterators keep plain pointers to cached pages. The new stamp makes them find their way again
  // instead of using pages that were dropped.
  ++fStamp;
  for (const auto& cache : fCaches) cache->Purge();
}

Page& BTree::GetPage(uint32_t id, uint32_t level, PageLock lock) {
  IAAssert(level <= fCaches.size(), "level greater than the depth", "QLLT"_4cc);
  // Level n is in fCaches[n - 1]. The root is in no cache, so callers must handle level 0
  // themselves.
  return fCaches[level - 1]->Get(id, fStamp, lock);
}

IAOrderedStorableRef BTree::Get(const IAOrderedStorable& key) {
  Page* page = fRoot.get();
  for (uint32_t level = 1;; ++level) {
    Page::Finger finger;
    const Node* const node = page->Find(key, finger);
    if (node && node->entry.record->Equal(key)) return node->entry.record;
    const uint32_t child = node ? node->entry.child : page->RightChild();
    // Child 0 marks a leaf, where the search ends. The level check ends it too when damaged pages
    // lead deeper than the header says; the key then counts as not found.
    if (child == 0 || level > fCaches.size()) return nullptr;
    page = &GetPage(child, level);
  }
}

// Every page must have its place by now: one that has none was given back before, by another page
// that leads to it.
void BTree::Destroy() {
  Flush();
  DestroyBelow(*fRoot, 0);
  fStorage->Deallocate(fHeaderId);
}

void BTree::DestroyBelow(Page& page, uint32_t level) {
  const auto destroyChild = [&](uint32_t id) {
    fStorage->GetReadAddress(id);
    // Pages of the lowest level are given back by their id without being read. Those above are
    // locked, because their entries are still needed while the pages below them pass through the
    // caches.
    if (level + 1 < fCaches.size()) {
      DestroyBelow(GetPage(id, level + 1, PageLock::Held), level + 1);
    } else {
      fStorage->Deallocate(id);
    }
  };
  if (!page.IsLeaf()) {
    destroyChild(page.RightChild());
    for (const Node* node = page.First(); node; node = node->Next()) {
      destroyChild(node->entry.child);
    }
  }
  fStorage->Deallocate(page.Id());
}

uint32_t BTree::TotalSize() const {
  return fPageCount * fPageSize + kHeaderSize;
}

std::unique_ptr<IAOrderedStorableIterator> BTree::MakeIterator() {
  return MakeIterator(nullptr);
}

std::unique_ptr<IAOrderedStorableIterator> BTree::MakeIterator(IAOrderedStorableRef from) {
  return std::make_unique<BTreeIterator>(*this, std::move(from));
}

// Looks at the root alone.
float BTree::PositionEstimate(const IAOrderedStorable& key) const {
  // With n entries in the root there are n + 1 gaps of equal width, and the result is the middle
  // of the gap where the key falls. An empty root gives 0.5.
  const float step = 1.0f / static_cast<float>(fRoot->Count() + 1);
  uint32_t before = 0;
  for (const Node* node = fRoot->First(); node && !key.LessThan(*node->entry.record);
       node = node->Next()) {
    ++before;
  }
  return static_cast<float>(before) * step + step * 0.5f;
}

void BTree::ReportStats() const {
  const double recordsInPage = static_cast<double>(fRecordCount) / fPageCount;
  std::printf("%u entries, %u pages (%u b, %f e/p, %f b/e)\n", fRecordCount, fPageCount,
              fPageCount * fPageSize, recordsInPage, fPageSize / recordsInPage);
  for (size_t level = 0; level < fCaches.size(); ++level) {
    std::printf("  cache at level %zu:", level);
  }
}
