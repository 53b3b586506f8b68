/*
 * Turns the record of one program's documents into list entries, keeping its order, and reports a
 * null record as an input error.
 */
#include "platform/lists/RecentDocuments.h"

#include <filesystem>
#include <unordered_set>

#include "platform/lists/RecentFiles.h"

ErrorNumber RecentDocuments::read(ListContents& contents) {
  const RecentFiles::Ptr files = RecentFiles::current(fPath);
  if (!files) return kEIO;
  std::unordered_set<uint32_t> identifiers;
  for (const TRef<ZvURL*>& url : files->documentsOf(fProgram)) {
    ListEntry entry = ListEntry::derived(url->absoluteString()->utf8(), url.get());
    // A list keeps one item per identifier, so of two entries with the same one the first stays,
    // which is the later used.
    if (identifiers.insert(entry.id).second) contents.entries.push_back(std::move(entry));
  }
  return kNoError;
}

ListSource::Watch RecentDocuments::watch(DispatchQueue* queue, Block changed) {
  return watchFolder(std::filesystem::path(fPath).parent_path(), queue, std::move(changed));
}
