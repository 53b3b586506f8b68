/*
 * Lists a folder in two stages: the names at opening, then the facts of the items in batches as
 * the caller steps through. Each batch is read on several threads and turned into URLs that share
 * the text of the folder's path within a range. Items are found from the folder's descriptor,
 * while the URLs carry the path given to open. Leaving items out comes before the first step,
 * because it shifts the entries that the position counts.
 */
#include "platform/items/FolderListing.h"

#include <algorithm>

#include "platform/items/FileURL.h"
#include "platform/items/ItemReader.h"
#include "platform/threads/Parallel.h"

namespace {

constexpr size_t kBatchSize = 4096;
// About 0.15 ms of work: a smaller folder is done before another thread has woken.
constexpr size_t kItemsAtOnce = 64;

}  // namespace

ErrorNumber FolderListing::open(const Files::Place& place, TRef<ZvString*> path,
                                const ResourceKeySet& keys) {
  fPath = std::move(path);
  // The status is read whatever the keys are, since the kind of the item decides whether its URL
  // is a folder's.
  fGroups = keys.facts() | kStatusFacts;
  if (const ErrorNumber error = Files::OpenFolder(place, Files::Links::RefuseLast, fFolder))
    return error;
  return Files::ReadFolder(fFolder.descriptor(), fEntries);
}

void FolderListing::leaveOut(const Test& isKnown) {
  ForEachRangeInParallel(fEntries.size(), 4 * kItemsAtOnce, [&](size_t begin, size_t end) {
    OpenFile own;
    Files::Reopen(fFolder.descriptor(), own);
    const int folder = own ? own.descriptor() : fFolder.descriptor();
    ItemReader reader;
    for (size_t i = begin; i < end; ++i) {
      // Erasing here would move entries under the other threads, so an empty name marks the entry
      // until they are done.
      if (isKnown({folder, fEntries[i].name}, reader)) fEntries[i].name.clear();
    }
  });
  std::erase_if(fEntries, [](const FolderEntry& entry) { return entry.name.empty(); });
}

bool FolderListing::next(Item& item) {
  if (fNext == fEntries.size()) return false;
  // With 10000 entries batches are read at 0, 4096 and 8192, the last with 1808 items. The
  // position moves on only after the read, so it is the start of the batch there.
  if (fNext % kBatchSize == 0) readBatch();
  // The item is moved out, so its place in the batch is spent.
  item = std::move(fBatch[fNext++ % kBatchSize]);
  return true;
}

void FolderListing::readBatch() {
  ItemFacts common;
  // The facts of the parent are the same for each item, so they are read once and copied into each
  // set.
  if (fGroups & kParentFacts) ItemReader().readFolder(*fPath, common);

  fBatch.resize(std::min(kBatchSize, fEntries.size() - fNext));
  ForEachRangeInParallel(fBatch.size(), kItemsAtOnce, [&](size_t begin, size_t end) {
    // Each range has a descriptor and a path of its own: threads that count one object's holders
    // wait for each other.
    OpenFile own;
    Files::Reopen(fFolder.descriptor(), own);
    const int folder = own ? own.descriptor() : fFolder.descriptor();
    const TRef<ZvString*> path = ZvString::withFileName(fPath->utf8());
    ItemReader reader;
    for (size_t i = begin; i < end; ++i) {
      const std::string& name = fEntries[fNext + i].name;
      Item& item = fBatch[i];
      ItemFacts facts = common;
      // An item that cannot be read still gets a URL, with its error beside it and no values kept.
      item.error = reader.read({folder, name}, fGroups, facts);
      item.isFolder = item.error == kNoError && facts.kind == ItemKind::Folder;
      item.url = TAutoRef<ZvURL*>(new FileURL(path, ZvString::withFileName(name), item.isFolder));
      if (item.error == kNoError) item.url->knownValues().keepFacts(facts, 0);
    }
  });
}
