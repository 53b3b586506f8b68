#include "platform/lists/ListFile.h"

#include <sys/file.h>

#include <chrono>
#include <filesystem>
#include <thread>
#include <unordered_set>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/WholeFile.h"
#include "platform/formats/PropertyList.h"

namespace {

ZvString* const kSeedKey = "Seed"_qk;
ZvString* const kItemsKey = "Items"_qk;
ZvString* const kPropertiesKey = "Properties"_qk;
ZvString* const kIDKey = "ID"_qk;
ZvString* const kNameKey = "Name"_qk;
ZvString* const kBookmarkKey = "Bookmark"_qk;

constexpr size_t kLargestFile = 64 << 20;

// A program that was stopped while it held the lock must not hang all others for good.
constexpr std::chrono::seconds kLongestWaitForLock(10);
constexpr std::chrono::milliseconds kLockRetryTime(2);

std::string FolderOf(const std::string& path) {
  return std::filesystem::path(path).parent_path();
}

ErrorNumber MakeFolders(const std::string& folder) {
  ErrorNumber error = Files::MakeFolder(folder, 0700);
  if (error == kENOENT && folder != "/") {
    error = MakeFolders(FolderOf(folder));
    if (error == kNoError) error = Files::MakeFolder(folder, 0700);
  }
  return error == kEEXIST ? kNoError : error;
}

// Reads the values of a dictionary, and notes when one has the wrong type.
class Fields {
 public:
  explicit Fields(QkTypeRef object)
      : fValues(dynamic_cast<QkDictionaryRef>(object)), fIsSound(fValues) {}

  bool isSound() const { return fIsSound; }

  template <class T>
  const T* get(QkStringRef key) {
    const ZvObject* const value = fValues ? fValues->objectForKey(key) : nullptr;
    if (!value || value->typeID() == T::kTypeID) return static_cast<const T*>(value);
    fIsSound = false;
    return nullptr;
  }

  // It must be there, and not be 0.
  uint32_t number(QkStringRef key) {
    const QkNumber* const number = get<QkNumber>(key);
    const int64_t value = number ? number->int64Value() : 0;
    if (value < 1 || value > UINT32_MAX) fIsSound = false;
    return static_cast<uint32_t>(value);
  }

 private:
  const QkDictionaryRef fValues;
  bool fIsSound;
};

bool Decode(QkTypeRef file, ListContents& contents) {
  Fields list(file);
  contents.seed = list.number(kSeedKey);
  contents.properties = ListProperties(list.get<QkDictionary>(kPropertiesKey));
  const QkArray* const items = list.get<QkArray>(kItemsKey);
  if (!items || !list.isSound()) return false;

  std::unordered_set<uint32_t> identifiers;
  for (const TRef<ZvObject*>& object : *items) {
    Fields item(object.get());
    ListEntry entry{.id = item.number(kIDKey),
                    .name = item.get<QkString>(kNameKey),
                    .bookmark = item.get<QkData>(kBookmarkKey),
                    .properties = ListProperties(item.get<QkDictionary>(kPropertiesKey))};
    if (!item.isSound() || !identifiers.insert(entry.id).second) return false;
    contents.entries.push_back(std::move(entry));
  }
  return true;
}

TRef<ZvObject*> CopyOf(QkTypeRef object) {
  return object ? object->copy() : nullptr;
}

// Null when a property is nothing that a file can hold.
TRef<ZvData*> Encode(const ListContents& contents) {
  std::vector<TRef<ZvObject*>> items;
  for (const ListEntry& entry : contents.entries) {
    items.push_back(ZvDictionary::with({{kIDKey, ZvNumber::with(int64_t{entry.id})},
                                        {kNameKey, CopyOf(entry.name.get())},
                                        {kBookmarkKey, CopyOf(entry.bookmark.get())},
                                        {kPropertiesKey, CopyOf(entry.properties.dictionary())}}));
  }
  const TRef<ZvDictionary*> list =
      ZvDictionary::with({{kSeedKey, ZvNumber::with(int64_t{contents.seed})},
                          {kItemsKey, ZvArray::with(std::move(items))},
                          {kPropertiesKey, CopyOf(contents.properties.dictionary())}});
  // The XML form cannot hold names that are not UTF-8.
  return QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
}

}  // namespace

ErrorNumber ListFile::read(ListContents& contents) {
  std::string text;
  if (const ErrorNumber error = Files::ReadWholeFile(fPath, kLargestFile, text)) {
    if (error != kENOENT) return error;
    // The list that a symlink leads to may be on a volume that is away.
    FileStatus status;
    return Files::Status(fPath, status) == kNoError && status.kind == ItemKind::Link ? kEIO
                                                                                     : kNoError;
  }
  const std::span bytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
  return Decode(QkPropertyListRead(bytes).get(), contents) ? kNoError : kEIO;
}

ErrorNumber ListFile::change(const Edit& edit) {
  OpenFile lockFile;
  if (const ErrorNumber error = lock(lockFile)) return error;
  const ErrorNumber error = changeLocked(edit);
  // Closing is not enough: a process that was forked meanwhile shares the lock.
  flock(lockFile.descriptor(), LOCK_UN);
  return error;
}

ErrorNumber ListFile::changeLocked(const Edit& edit) {
  ListContents before;
  if (const ErrorNumber error = read(before)) return error;
  ListContents after = before;
  if (const ErrorNumber error = edit(after)) return error;
  if (after.holdsTheSameAs(before)) return kNoError;

  after.seed = SeedAfter(before.seed);
  const TRef<ZvData*> data = Encode(after);
  if (!data) return kEINVAL;
  return data->length() <= kLargestFile ? replace(*data) : kEFBIG;
}

ListSource::Watch ListFile::watch(DispatchQueue* queue, Block changed) {
  return watchFolder(FolderOf(fPath), queue, std::move(changed));
}

ErrorNumber ListFile::lock(OpenFile& lockFile) const {
  if (const ErrorNumber error = MakeFolders(FolderOf(fPath))) return error;
  // The lock file is never removed, or two writers could each hold one of their own.
  const std::string path = fPath + ".lock";
  ErrorNumber error = Files::Open(
      path, {.access = Files::Access::ReadWrite, .creation = Files::Creation::New}, lockFile);
  if (error == kEEXIST)
    error =
        Files::OpenRegularFile(path, Files::Access::ReadWrite, Files::Links::RefuseLast, lockFile);
  if (error) return error;

  const SteadyTime limit = SteadyAfter(kLongestWaitForLock);
  for (;;) {
    error = Files::TryLock(lockFile.descriptor(), Files::Lock::Exclusive);
    if (error != kEAGAIN || SteadyNow() >= limit) return error;
    std::this_thread::sleep_for(kLockRetryTime);
  }
}

ErrorNumber ListFile::replace(const QkData& data) const {
  // Only the holder of the lock uses this name. A draft that is there is left from a crash.
  const std::string draftPath = fPath + ".new";
  Files::Remove(draftPath);
  OpenFile draft;
  ErrorNumber error = Files::Open(
      draftPath, {.access = Files::Access::Write, .creation = Files::Creation::New}, draft);
  if (error) return error;
  error = Files::Write(draft.descriptor(), 0, data.bytes());
  if (!error) error = Files::Sync(draft.descriptor());
  if (!error) error = draft.close();
  if (!error) error = Files::Rename(draftPath, fPath);
  if (error) {
    Files::Remove(draftPath);
    return error;
  }
  // Else the old list may be back after a power cut. A failure here undoes nothing.
  OpenFile folder;
  if (Files::OpenFolder(FolderOf(fPath), Files::Links::Follow, folder) == kNoError)
    Files::Sync(folder.descriptor());
  return kNoError;
}
