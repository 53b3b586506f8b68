#include "platform/items/URLEnumerator.h"

#include "platform/files/FileStatus.h"
#include "platform/items/URLFacts.h"

TRef<QkURLEnumerator*> QkURLEnumerator::make(QkURLRef folder, uint32_t options,
                                             const ResourceKeySet& keys, TRef<QkErrorRef>& error) {
  const TRef<ZvURL*> pathURL = QkURLCreateFilePathURL(folder, &error);
  return pathURL ? make(pathURL.get(), *pathURL->path(), options, keys, error) : nullptr;
}

TRef<QkURLEnumerator*> QkURLEnumerator::make(QkURLRef folder, const Files::Place& place,
                                             uint32_t options, const ResourceKeySet& keys,
                                             TRef<QkErrorRef>& error) {
  Level level;  // no step hands out the URL of the root
  const TAutoRef<QkURLEnumerator*> made(new QkURLEnumerator(options, keys));
  error = ErrorAbout(folder, level.listing.open(place, folder->path(), made->fKeys));
  if (error) return nullptr;
  made->fLevels.push_back(std::move(level));
  return made;
}

// A folder that is not entered counts as empty, so that its end is told all the same.
ErrorNumber QkURLEnumerator::enter(TRef<ZvURL*> folder) {
  FolderListing listing;
  FileStatus status;
  ErrorNumber error = listing.open(placeOfItem(), folder->path(), fKeys);
  if (error == kNoError) error = Files::Status(listing.descriptor(), status);
  if (error != kNoError || status.isMountPoint) listing = {};
  fLevels.push_back({std::move(folder), std::move(listing)});
  return error;
}

QkURLEnumeratorResult QkURLEnumerator::next(TRef<ZvURL*>& url, TRef<QkErrorRef>& error) {
  const bool descends = fOptions & kQkURLEnumeratorDescendRecursively;
  const bool tellsEnds = fOptions & kQkURLEnumeratorIncludeDirectoriesPostOrder;
  const bool tellsStarts = !tellsEnds || fOptions & kQkURLEnumeratorIncludeDirectoriesPreOrder;
  error = nullptr;

  while (!fLevels.empty()) {
    if (fFolderToEnter) {
      url = std::move(fFolderToEnter);
      error = ErrorAbout(url.get(), enter(url));
      if (error) return QkURLEnumeratorResult::Error;
    }

    FolderListing::Item item;
    if (!fLevels.back().listing.next(item)) {
      url = std::move(fLevels.back().folder);
      fLevels.pop_back();
      if (tellsEnds && !fLevels.empty()) return QkURLEnumeratorResult::FolderFinished;
      continue;
    }

    url = std::move(item.url);
    if (descends && url->path()->utf8().size() >= kQkPathLimit) item.error = kENAMETOOLONG;
    error = ErrorAbout(url.get(), item.error);
    if (error) return QkURLEnumeratorResult::Error;
    if (descends && item.isFolder) fFolderToEnter = url;
    if (!fFolderToEnter || tellsStarts) return QkURLEnumeratorResult::Item;
  }
  url = nullptr;
  return QkURLEnumeratorResult::End;
}
