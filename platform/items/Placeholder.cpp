/*
 * Goes both ways between a placeholder file and the item that it stands for. From the placeholder,
 * the name is checked first, then the property list is read and completed, and the item's name and
 * URL are taken from it. From the item, the placeholder's name is built and the disk is asked
 * whether such a file exists.
 */
#include "platform/items/Placeholder.h"

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/formats/PropertyList.h"
#include "platform/items/ResourceKeys.h"

namespace {

// The longest name that is looked at, in bytes.
constexpr size_t kLongestName = 764;

// The item beside the one at the URL, null when the name is none that an item can have.
TRef<ZvURL*> Sibling(QkURLRef url, const std::string& name, bool isDirectory) {
  // The name may come out of a placeholder's contents. A name such as ".." or "a/b" would lead to
  // another folder.
  if (!Files::IsItemName(name)) return nullptr;
  std::string path(url->path()->deletingLastPathComponent()->utf8());
  // The folder of an item at the root is "/" and already ends in the slash.
  if (!path.ends_with('/')) path.push_back('/');
  return ZvURL::fileURL(ZvString::withFileName(path + name).get(), isDirectory);
}

bool IsDirectory(QkDictionaryRef placeholder) {
  return QkEqual(placeholder->objectForKey(kQkURLIsDirectoryKey), kQkBooleanTrue);
}

}  // namespace

bool _QkURLIsPromiseName(QkStringRef name) {
  if (!name) return false;
  const std::string_view text = name->utf8();
  // The length is compared first, which costs nothing, and counts bytes of UTF-8, not characters.
  return text.size() <= kLongestName && text.starts_with('.') &&
         text.ends_with(kPlaceholderSuffix->utf8());
}

bool _QkURLIsItemPromiseAtURL(QkURLRef url) {
  return PlaceholderDictionary(url) != nullptr;
}

TRef<QkDictionaryRef> PlaceholderDictionary(QkURLRef url) {
  // The name is judged before the file is opened, so ordinary files cost no reading.
  if (!url || !url->isFileURL() || !_QkURLIsPromiseName(url->lastPathComponent().get()))
    return nullptr;
  const TRef<QkDictionaryRef> stored = QkPropertyListReadDictionary(url);
  if (!stored) return nullptr;

  // The file names the total size and the kind of item; readers ask for the size and the Boolean.
  const TRef<ZvMutableDictionary*> known = ZvMutableDictionary::withCapacity(stored->count() + 2);
  for (const auto& [key, value] : *stored) known->setObject(value.get(), key.get());
  // A size that the file itself gives under this key wins over the total size.
  if (!known->objectForKey(kQkURLFileSizeKey)) {
    if (ZvObject* const size = known->objectForKey(kQkURLTotalFileSizeKey))
      known->setObject(size, kQkURLFileSizeKey);
  }
  // Only the type of a directory gives true; another type gives false.
  if (!known->objectForKey(kQkURLIsDirectoryKey)) {
    const bool isDirectory =
        QkEqual(known->objectForKey(kQkURLFileResourceTypeKey), kQkURLFileResourceTypeDirectory);
    known->setObject(QkBooleanWith(isDirectory), kQkURLIsDirectoryKey);
  }
  return known;
}

TRef<ZvString*> _QkURLCopyLogicalNameOfPromiseAtURL(QkURLRef url) {
  const TRef<QkDictionaryRef> placeholder = PlaceholderDictionary(url);
  ZvObject* const name = placeholder ? placeholder->objectForKey(kQkURLNameKey) : nullptr;
  // The list may hold an object of any kind under this key, so the cast needs the check.
  if (!name || name->typeID() != kQkTypeString) return nullptr;
  return static_cast<ZvString*>(name);
}

TRef<ZvURL*> _QkURLCopyLogicalURLOfPromiseAtURL(QkURLRef url) {
  const TRef<ZvString*> name = _QkURLCopyLogicalNameOfPromiseAtURL(url);
  if (!name) return nullptr;
  return Sibling(url, name->description(), IsDirectory(PlaceholderDictionary(url).get()));
}

TRef<ZvURL*> _QkURLPromiseCopyPhysicalURL(QkURLRef url) {
  if (!url || !url->isFileURL()) return nullptr;
  const std::string name = url->lastPathComponent()->description();
  // "Photos" becomes ".Photos.wyrf" in the same folder.
  const TRef<ZvURL*> placeholder =
      Sibling(url, "." + name + kPlaceholderSuffix->description(), false);
  FileStatus status;
  // Existence is enough here: the contents of the file are not read.
  if (!placeholder || Files::Status(*placeholder->path(), status) != kNoError) return nullptr;
  return placeholder;
}
