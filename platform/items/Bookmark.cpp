/*
 * Makes bookmark data from a URL and finds the item again from them. Making puts the item's
 * values, path and birth date into a dictionary that is written as a binary property list.
 * Resolving reads it back through Contents and, unless the URL names no file, hands it to Search,
 * which gathers the places where the item may be and compares inode and birth date with what lies
 * there. Search takes each entry through Value, so one of the wrong type counts as missing.
 */
#include "platform/items/Bookmark.h"

#include <filesystem>
#include <vector>

#include "platform/files/FileDates.h"
#include "platform/files/FolderReader.h"
#include "platform/formats/PropertyList.h"
#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeValues.h"

namespace {

ZvString* const kRelativePathKey = "RelativePath"_qk;  // from the folder of the file with the data
ZvString* const kBirthDateKey = "BirthDate"_qk;        // which nobody can set

// What is read from the item.
ZvString* const kValueKeys[] = {kQkURLNameKey,
                                kQkURLIsDirectoryKey,
                                kQkURLIsVolumeKey,
                                kQkURLVolumeIsLocalKey,
                                _kQkURLInodeNumberKey,
                                kQkURLVolumeUUIDStringKey,
                                _kQkURLVolumeMountPointStringKey};

using Path = std::filesystem::path;

Path PathOf(const QkString& text) {
  return Path(text.utf8());
}

TRef<ZvURL*> URLOf(const Path& path, bool isDirectory) {
  return ZvURL::fileURL(ZvString::withFileName(path.native()).get(), isDirectory);
}

// The entry for the URL is what tells bookmark data from other property lists. Its type is not
// checked here, only that it is there.
TRef<QkDictionaryRef> Contents(QkDataRef data) {
  const TRef<ZvObject*> list = data ? QkPropertyListRead(data->bytes()) : nullptr;
  if (!list || list->typeID() != kQkTypeDictionary) return nullptr;
  const auto* const contents = static_cast<QkDictionaryRef>(list.get());
  return contents->objectForKey(_kQkURLBookmarkURLStringKey) ? contents : nullptr;
}

// Null unless the value has the type.
template <class T>
const T* Value(QkDictionaryRef contents, QkStringRef key) {
  ZvObject* const value = contents->objectForKey(key);
  return value && value->typeID() == T::kTypeID ? static_cast<const T*>(value) : nullptr;
}

// The item that bookmark data are about, and the places where it may be.
class Search {
 public:
  Search(QkDictionaryRef contents, QkURLRef relativeTo)
      : fInode(Value<QkNumber>(contents, _kQkURLInodeNumberKey)),
        fBirthDate(Value<QkDate>(contents, kBirthDateKey)),
        fIsDirectory(Value<QkBoolean>(contents, kQkURLIsDirectoryKey) == kQkBooleanTrue) {
    // Without the original path there are no places, and find() returns null. The order in which
    // places are added is the order in which find() tries them, and the first one decides whether
    // the result is stale.
    const QkString* const original = Value<QkString>(contents, kQkURLBookmarkOriginalPathKey);
    if (!original) return;
    addPlace(PathOf(*original));
    const QkString* const relative = Value<QkString>(contents, kRelativePathKey);
    // Data made for /a/x/file and kept in /a/alias hold "x/file". When the alias is now /b/alias,
    // this adds /b/x/file.
    if (relative && relativeTo && relativeTo->isFileURL())
      addPlace(PathOf(*relativeTo->path()).parent_path() / PathOf(*relative));
    addPlacesOnVolume(contents, PathOf(*original));
  }

  // Tries the same item at one of the places first, then a folder under a new name, then whatever
  // lies at one of the places, and last a file under a new name. For a file, its old path thus
  // counts for more than its inode, for a folder less.
  TRef<ZvURL*> find(bool& isStale) const {
    for (const Path& place : fPlaces) {
      FileStatus status;
      if (Files::Status(place.native(), status) != kNoError || !isItem(status)) continue;
      // Even the very same item is stale when it was not at its original path.
      isStale = place != fPlaces.front();
      return urlOf(place, status);
    }
    isStale = true;
    // Programs save a file by putting a new one in its place, and some keep the old one beside it:
    // then the new one is meant. Nobody replaces a folder like that.
    if (fIsDirectory) {
      if (TRef<ZvURL*> renamed = findRenamed()) return renamed;
    }
    for (const Path& place : fPlaces) {
      FileStatus status;
      if (Files::Status(place.native(), status) == kNoError) return urlOf(place, status);
    }
    return findRenamed();
  }

 private:
  void addPlace(const Path& path) {
    // A relative path would depend on the working folder of the process, so it is dropped. The
    // others are normalized without asking the disk, so that find() can compare them: /b/x/../file
    // becomes /b/file.
    if (path.is_absolute()) fPlaces.push_back(path.lexically_normal());
  }

  // The volume may be mounted somewhere else now.
  void addPlacesOnVolume(QkDictionaryRef contents, const Path& original) {
    const QkString* const identifier = Value<QkString>(contents, kQkURLVolumeUUIDStringKey);
    const QkString* const mountPoint = Value<QkString>(contents, _kQkURLVolumeMountPointStringKey);
    if (!identifier || !mountPoint) return;
    // With the mount point /m/disk, /m/disk/a/b gives a/b. A path outside it, such as /home/x,
    // gives ../../home/x and is left out.
    const Path onVolume = original.lexically_relative(PathOf(*mountPoint));
    if (onVolume.empty() || *onVolume.begin() == "..") return;
    const std::shared_ptr<const MountTable> mounts = MountTable::current();
    // Each volume with the identifier adds a place. Where it is still mounted as before, that is
    // the original path again, which find() has tried by then.
    for (const Mount& mount : mounts->mounts()) {
      TRef<ZvObject*> value;
      if (mount.isVolume &&
          ReadVolumeValue(ResourceKey::VolumeUUIDString, mount, value) == kNoError &&
          QkEqual(value.get(), identifier))
        addPlace(mount.path / onVolume);
    }
  }

  bool isItem(const FileStatus& status) const {
    // An inode can be given to a new item once the old one is gone, so the birth date has to agree
    // too. Where the volume tells none, the data must hold none either.
    return fInode && static_cast<uint64_t>(fInode->int64Value()) == status.inode &&
           (status.born ? fBirthDate && fBirthDate->absoluteTime() == AbsoluteTimeOf(*status.born)
                        : !fBirthDate);
  }

  // Under another name in the folder where it was.
  TRef<ZvURL*> findRenamed() const {
    if (!fInode || !fBirthDate) return nullptr;  // a later item may have got the inode
    for (const Path& place : fPlaces) {
      const Path parent = place.parent_path();
      OpenFile folder;
      std::vector<FolderEntry> entries;
      // A folder that is gone or cannot be read only ends the search in that folder, not in those
      // of the other places.
      if (Files::OpenFolder(parent.native(), Files::Links::Follow, folder) != kNoError ||
          Files::ReadFolder(folder.descriptor(), entries) != kNoError)
        continue;
      for (const FolderEntry& entry : entries) {
        FileStatus status;
        // The inode from the listing is compared first, so that a status is read only for entries
        // that can match. The status is taken through the open folder, which stays the same even
        // if its path changes.
        if (entry.inode == static_cast<uint64_t>(fInode->int64Value()) &&
            Files::Status({folder.descriptor(), entry.name}, status) == kNoError && isItem(status))
          return urlOf(parent / entry.name, status);
      }
    }
    return nullptr;
  }

  static TRef<ZvURL*> urlOf(const Path& path, const FileStatus& status) {
    // Whether it is a folder is taken from the disk as it is now, not from the data.
    return URLOf(path, status.kind == ItemKind::Folder);
  }

  // These two point into the dictionary given to the constructor, which must outlive the search.
  const QkNumber* const fInode;
  const QkDate* const fBirthDate;  // null where the volume does not tell
  const bool fIsDirectory;
  std::vector<Path> fPlaces;  // the original one first
};

}  // namespace

TRef<QkErrorRef> QkURLCreateBookmarkData(QkURLRef url, QkURLRef relativeTo, TRef<ZvData*>& data) {
  if (!url) return ErrorAbout(url, kEINVAL);
  const TRef<ZvMutableDictionary*> contents = ZvMutableDictionary::withCapacity(16);
  // Contents() refuses data without this entry, so it is set for URLs of every kind.
  contents->setObject(url->absoluteString().get(), _kQkURLBookmarkURLStringKey);
  if (url->isFileURL()) {
    const TRef<ZvString*> path = url->path();
    FileStatus status;
    // Only an item that exists can be remembered; otherwise `data` is left as it was.
    if (const ErrorNumber error = Files::Status(*path, status)) return ErrorAbout(url, error);
    // A new URL, which knows nothing old.
    const TRef<ZvURL*> item = ZvURL::fileURL(path.get(), status.kind == ItemKind::Folder);
    for (ZvString* const key : kValueKeys) {
      TRef<ZvObject*> value;
      QkURLCopyResourcePropertyForKey(item.get(), key, value);
      // A value that cannot be read is left out, and the rest is still kept.
      if (value) contents->setObject(value.get(), key);
    }
    contents->setObject(path.get(), kQkURLBookmarkOriginalPathKey);
    // The missing entry has a meaning: isItem() then matches only where the volume tells no birth
    // date.
    if (status.born)
      contents->setObject(ZvDate::with(AbsoluteTimeOf(*status.born)).get(), kBirthDateKey);
    if (relativeTo && relativeTo->isFileURL()) {
      const Path folder = PathOf(*relativeTo->path()).parent_path();
      // For /d/folder/file and data kept in /d/alias this is folder/file. It is worked out from
      // the paths alone, so the file that will hold the data need not exist yet.
      const Path relative = PathOf(*path).lexically_relative(folder);
      contents->setObject(ZvString::withFileName(relative.native()).get(), kRelativePathKey);
    }
  }
  data = QkPropertyListWrite(contents.get(), QkPropertyListFormat::Binary);
  return data ? nullptr : ErrorAbout(url, kEINVAL);
}

TRef<ZvData*> QkURLCreateBookmarkDataOfPlace(QkURLRef url) {
  // There is no inode, so isItem() never matches. Resolving such data for a file finds what lies
  // at the path and calls it stale.
  const TRef<ZvDictionary*> contents = ZvDictionary::with(
      {{_kQkURLBookmarkURLStringKey, url->absoluteString()},
       {kQkURLBookmarkOriginalPathKey, url->isFileURL() ? url->path() : nullptr}});
  return QkPropertyListWrite(contents.get(), QkPropertyListFormat::Binary);
}

TRef<QkErrorRef> QkURLCreateByResolvingBookmarkData(QkDataRef data, QkURLRef relativeTo,
                                                    TRef<ZvURL*>& url, bool& isStale) {
  const TRef<QkDictionaryRef> contents = Contents(data);
  if (!contents) return ErrorAbout(nullptr, kEINVAL);
  const TRef<ZvURL*> original =
      ZvURL::withString(Value<QkString>(contents.get(), _kQkURLBookmarkURLStringKey));
  bool isDifferent = false;
  // A URL that names no file is returned as it is, without a search, and is not stale. Without a
  // usable URL the search still runs, as it goes by the paths.
  const TRef<ZvURL*> found = original && !original->isFileURL()
                                 ? original
                                 : Search(contents.get(), relativeTo).find(isDifferent);
  if (!found) return ErrorAbout(original.get(), kENOENT);
  // Both results are written only here, so after an error the caller's variables are unchanged.
  url = found;
  isStale = isDifferent;
  return nullptr;
}

TRef<ZvObject*> QkURLCopyResourcePropertyForKeyFromBookmarkData(QkStringRef key, QkDataRef data) {
  const TRef<QkDictionaryRef> contents = Contents(data);
  return contents ? contents->objectForKey(key) : nullptr;
}
