/*
 * Makes and answers for URLs that hold a shared reference to an item instead of a path. The path
 * is asked of the reference at each call, while the name is stored when the status is read and
 * served from there as long as the status facts are known. Where no reference can be had, the
 * makers fall back to a URL of the path.
 */
#include "platform/items/FileReferenceURL.h"

#include <mutex>

#include "platform/files/FolderReader.h"
#include "platform/items/ItemFacts.h"
#include "platform/items/URLFacts.h"
#include "platform/objects/Error.h"

namespace {

TRef<ZvURL*> URLOf(ItemReference::Ptr item, bool isDirectory) {
  return TAutoRef<ZvURL*>(new FileReferenceURL(std::move(item), isDirectory));
}

}  // namespace

TRef<ZvString*> FileReferenceURL::path() const {
  return ZvString::withFileName(fItem->path());
}

TRef<ZvString*> FileReferenceURL::lastPathComponent() const {
  ItemFacts facts;
  knownValues().getFacts(facts);
  // Once status facts are known, this relies on noteStatusReadAt having stored the name.
  if (!(facts.known & kStatusFacts)) return path()->lastPathComponent();
  const std::lock_guard guard(fLock);
  return fName;
}

void FileReferenceURL::noteStatusReadAt(const QkString& path) const {
  TRef<ZvString*> name = path.lastPathComponent();
  const std::lock_guard guard(fLock);
  // The swap leaves the old string in a variable that outlives the guard, so it is released after
  // unlocking.
  std::swap(fName, name);
}

bool FileReferenceURL::isEqual(QkTypeRef other) const {
  const auto* const url = dynamic_cast<const FileReferenceURL*>(other);
  // Equality compares the pointers, as the hash does, so it rests on ItemReference giving one
  // object for one item.
  return url && url->fItem == fItem;
}

size_t FileReferenceURL::hash() const {
  return std::hash<ItemReference::Ptr>()(fItem);
}

TRef<ZvURL*> QkURLCreateFileReferenceURL(QkURLRef url, TRef<QkErrorRef>* error) {
  const TRef<ZvURL*> pathURL = QkURLCreateFilePathURL(url, error);
  if (!pathURL) return nullptr;
  ItemReference::Ptr item;
  if (ItemReference::to(std::string(pathURL->path()->utf8()), item) == kNoError)
    return URLOf(std::move(item), url->hasDirectoryPath());
  // A path that exists but takes no reference is still an answer; a missing item gives null and
  // the error.
  return QkURLResourceIsReachable(pathURL.get(), error) ? pathURL : nullptr;
}

TRef<ZvURL*> QkURLCreateFileReferenceURL(QkURLRef folder, const FolderEntry& entry) {
  const bool isDirectory = entry.kind == ItemKind::Folder;
  const auto* const reference = dynamic_cast<const FileReferenceURL*>(folder);
  ItemReference::Ptr item;
  // Needs a folder that is itself a reference; otherwise the path is built and looked up below.
  if (reference && ItemReference::to(reference->item(), entry, item) == kNoError)
    return URLOf(std::move(item), isDirectory);
  return QkURLCreateFileReferenceURL(
      ZvURL::fileURL(folder, ZvString::withFileName(entry.name).get(), isDirectory).get());
}
