// The items of one folder as URLs that already know the values of some keys.
//
// The names are read at once, so that items may be removed while the caller walks through them.
// The values are read a batch ahead of the caller, on several threads. One thread at a time.
#pragma once

#include <functional>
#include <vector>

#include "platform/files/FolderReader.h"
#include "platform/items/ResourceKeys.h"
#include "platform/items/URL.h"

class ItemReader;

class FolderListing {
 public:
  struct Item {
    TRef<ZvURL*> url;
    ErrorNumber error = kNoError;  // why its values could not be read
    bool isFolder = false;
  };

  // A symbolic link is no folder (ENOTDIR), wherever it leads.
  ErrorNumber open(const Files::Place& place, TRef<ZvString*> path, const ResourceKeySet& keys);

  // Drops the items of which the caller knows enough, before the first step. The test runs on
  // several threads at once, each with a reader of its own.
  using Test = std::function<bool(const Files::Place& item, ItemReader& reader)>;
  void leaveOut(const Test& isKnown);

  bool next(Item& item);  // false at the end
  // The place of the item that came last.
  Files::Place placeOfLast() const { return {fFolder.descriptor(), fEntries[fNext - 1].name}; }
  int descriptor() const { return fFolder.descriptor(); }

 private:
  void readBatch();

  OpenFile fFolder;
  TRef<ZvString*> fPath;
  uint8_t fGroups = 0;
  std::vector<FolderEntry> fEntries;
  size_t fNext = 0;          // in the entries
  std::vector<Item> fBatch;  // from the last multiple of its size on
};
