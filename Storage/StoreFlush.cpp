// How a list of records gets into its folder's file: the order of the steps is what keeps the old
// file safe.

#include <algorithm>
#include <new>

#include "Storage/StoreContent.h"
#include "Storage/StoreDraft.h"
#include "Storage/StoreFile.h"
#include "Storage/StoreImage.h"
#include "Storage/WaitingForOthers.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FileData.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/ItemAttributes.h"
#include "platform/formats/BigEndian.h"

namespace {

StoreFlush ResultOf(ErrorNumber error) {
  switch (error) {
    case kNoError:
      return StoreFlush::Written;
    case kEACCES:
    case kEPERM:
    case kEROFS:
    case kELOOP:
    case kEISDIR:
    case kEINVAL:  // no regular file
    case kETXTBSY:
      return StoreFlush::NotWritable;
    default:
      return StoreFlush::Failed;
  }
}

ErrorNumber WriteImage(int descriptor, std::span<const uint8_t> image) {
  uint8_t prefix[kStorePrefixSize];
  StoreBigEndian(prefix, kStorePrefix);
  if (const ErrorNumber error = Files::Write(descriptor, 0, prefix)) return error;
  if (const ErrorNumber error = Files::Write(descriptor, kStorePrefixSize, image)) return error;
  return Files::Sync(descriptor);
}

// The draft of any other store is private from its start: who opens it before it has the store's
// permissions could read it afterwards, and without /proc it never gets them.
bool MayEverybodyRead(int store) {
  constexpr mode_t kAllRead = 0444;
  FileStatus status;
  return Files::Status(store, status) == kNoError && (status.permissions & kAllRead) == kAllRead;
}

// Whether the new file is now to everybody what the old one was.
bool TakeOverSecurity(const QkFileSecurity& old, int to) {
  const TRef<QkFileSecurity*> taken = QkFileSecurity::make();
  Files::ApplySecurity(to, old);
  return Files::ReadSecurity(to, *taken) == kNoError && taken->isEqual(&old);
}

bool CopyAttributes(int from, int to) {
  std::vector<std::string> names;
  Files::ListAttributes(from, names);
  for (const std::string& name : names) {
    std::vector<uint8_t> value;
    if (Files::ReadAttribute(from, name, value) != kNoError ||
        Files::WriteAttribute(to, name, value) != kNoError)
      return false;
  }
  return true;
}

// New store files have blanks for their type and creator, where the volume can keep these.
void MarkAsOfNoType(const Files::Place& place) {
  WayfenInfo info = {};
  std::fill_n(info.begin(), 8, ' ');
  FileStatus status;
  if (Files::Status(place, status) == kNoError) Files::WriteWayfenInfo(place, status, info);
}

// Afterwards writing up to the size cannot fail for lack of space.
ErrorNumber ReserveSpace(int descriptor, uint64_t size) {
  ErrorNumber error = Files::Preallocate(descriptor, size);
  if (error != kENOTSUP) return error;
  FileStatus status;
  if ((error = Files::Status(descriptor, status))) return error;
  if (status.size >= size) return kNoError;
  // What stands behind the end of the old image belongs to nobody.
  const std::vector<uint8_t> zeros(size - status.size);
  error = Files::Write(descriptor, status.size, zeros);
  if (error) Files::SetSize(descriptor, status.size);
  return error;
}

// One flush of one folder.
class FolderFlush {
 public:
  explicit FolderFlush(int folder) : fFolder(folder), fPlace(folder, kStoreFileName) {}

  ErrorNumber Begin(TStoreFile::WhenMissing whenMissing);
  ErrorNumber Write(const TPropertySnapshot& snapshot);

  // What the file holds afterwards.
  const TPropertyRecords& Records() const { return fRecords; }
  const StoreFileVersion& Version() const { return fVersion; }
  // Whether that may be more than the snapshot knew.
  bool HasNews() const { return fHasNews; }

 private:
  ErrorNumber LockStore();
  std::vector<uint8_t> UpdatedImage(const TPropertySnapshot& snapshot);
  ErrorNumber Merge(const TPropertySnapshot& snapshot);
  ErrorNumber MergeWithDamaged(const TPropertySnapshot& snapshot, const TPropertyRecords& remains);
  ErrorNumber WriteDraft(const std::vector<uint8_t>& image);
  ErrorNumber WriteInPlace(const std::vector<uint8_t>& image);
  ErrorNumber Overwrite(std::span<const uint8_t> image);

  const int fFolder;
  const Files::Place fPlace;
  TStoreDraft fDraft;
  OpenFile fStore;  // none while the folder has no store file
  bool fStoreIsLocked = false;
  bool fStandsOnLeftover = false;  // only another's draft has the records of earlier flushes
  TPropertyRecords fRecords;
  StoreFileVersion fVersion;
  bool fHasNews = false;
};

ErrorNumber FolderFlush::Begin(TStoreFile::WhenMissing whenMissing) {
  // A store that may not be written is left alone, so nothing is put beside it either.
  ErrorNumber error = OpenStoreFile(fPlace, Files::Access::ReadWrite, Files::Lock::None, fStore);
  const bool isMissing = error == kENOENT;
  if (isMissing && whenMissing == TStoreFile::WhenMissing::LeaveMissing) return kEPERM;
  if (error != kNoError && !isMissing) return error;

  error = fDraft.Create(fFolder, isMissing || MayEverybodyRead(fStore.descriptor()) ? 0644 : 0600);
  const bool takesNoDraft = error == kEACCES || error == kEPERM || error == kEEXIST;
  if (error != kNoError && (isMissing || !takesNoDraft)) return error;
  return LockStore();
}

// The lock keeps away those who can only write in place.
ErrorNumber FolderFlush::LockStore() {
  const ErrorNumber error = WaitForOthers([&] {
    fStore = OpenFile();
    ErrorNumber opened = OpenStoreFile(fPlace, Files::Access::ReadWrite, Files::Lock::None, fStore);
    if (opened == kNoError) opened = Files::TryLock(fStore.descriptor(), Files::Lock::Exclusive);
    // Whoever had the lock may have put another file there.
    const bool isReplaced = opened == kNoError && !Files::IsStillAt(fPlace, fStore.descriptor());
    return isReplaced ? kEAGAIN : opened;
  });
  if (error == kENOENT) return kNoError;
  fStoreIsLocked = error == kNoError;
  if (fStoreIsLocked || !fStore || !fDraft) return error;
  // Anybody who may read the file can hold its lock for ever, and some network volumes have no
  // locks. Who has a draft needs none.
  return OpenStoreFile(fPlace, Files::Access::ReadWrite, Files::Lock::None, fStore);
}

ErrorNumber FolderFlush::Write(const TPropertySnapshot& snapshot) try {
  std::vector<uint8_t> image = UpdatedImage(snapshot);
  if (image.empty()) {
    if (const ErrorNumber error = Merge(snapshot)) return error;
    image = EncodeStoreImage(fRecords);
    if (image.empty()) return kENOMEM;
  }
  fHasNews = fStore && !snapshot.seen.IsSameFile(fVersion);
  return fDraft ? WriteDraft(image) : WriteInPlace(image);
} catch (const std::bad_alloc&) {
  return kENOMEM;
}

// Nothing when a new image is the better way.
std::vector<uint8_t> FolderFlush::UpdatedImage(const TPropertySnapshot& snapshot) {
  if (!fStore || snapshot.edits.size() > snapshot.records.Count() / 8) return {};
  return UpdateStoreImage(ReadStoreImage(fStore.descriptor(), fVersion), snapshot, fRecords);
}

ErrorNumber FolderFlush::Merge(const TPropertySnapshot& snapshot) {
  fRecords = snapshot.records;
  if (!fStore) return kNoError;
  TPropertyRecords others;
  switch (ReadStoreContent(fStore.descriptor(), others, fVersion)) {
    case StoreContent::Sound:
      fRecords = snapshot.EditsOn(std::move(others));
      return kNoError;
    case StoreContent::Damaged:
      return MergeWithDamaged(snapshot, others);
    case StoreContent::Foreign:
      return kNoError;
    case StoreContent::Unreadable:
      break;
  }
  return kEIO;
}

ErrorNumber FolderFlush::MergeWithDamaged(const TPropertySnapshot& snapshot,
                                          const TPropertyRecords& remains) {
  // A flush without a draft could not put a killed writer's draft in the file's place either.
  if (!fDraft) {
    TPropertyRecords saved;
    const StoreContent leftover = TStoreDraft::ReadLeftover(fFolder, saved);
    if (leftover == StoreContent::Unreadable) return kEIO;
    fStandsOnLeftover = leftover == StoreContent::Sound;
    if (fStandsOnLeftover) {
      fRecords = snapshot.EditsOn(std::move(saved));
      return kNoError;
    }
  }
  // Nobody removed what can no longer be read.
  for (const TPropertyInfoRef& record : remains) fRecords.Put(record);
  fRecords = snapshot.EditsOn(std::move(fRecords));
  return kNoError;
}

ErrorNumber FolderFlush::WriteDraft(const std::vector<uint8_t>& image) {
  const int draft = fDraft.Descriptor();
  // Before the content: it may be for few eyes.
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  if (fStore && Files::ReadSecurity(fStore.descriptor(), *security) != kNoError) return kEIO;
  const bool isSame =
      !fStore || (TakeOverSecurity(*security, draft) && CopyAttributes(fStore.descriptor(), draft));
  if (!fStore) MarkAsOfNoType(Files::Place(fFolder, kStoreDraftName));
  if (const ErrorNumber error = WriteImage(draft, image)) return error;
  if (!isSame) return WriteInPlace(image);

  FileStatus status;
  if (const ErrorNumber error = Files::Status(draft, status)) return error;
  if (const ErrorNumber error = fDraft.BecomeStoreFile()) return error;
  fVersion = StoreFileVersion(status);
  Files::Sync(fFolder);  // else the old file may be back after a power cut
  return kNoError;
}

ErrorNumber FolderFlush::WriteInPlace(const std::vector<uint8_t>& image) {
  if (!fStoreIsLocked) return kEAGAIN;
  const int store = fStore.descriptor();
  const uint64_t size = kStorePrefixSize + image.size();
  if (const ErrorNumber error = ReserveSpace(store, size)) return error;
  if (const ErrorNumber error = Overwrite(image)) {
    fDraft.Keep();
    return error;
  }
  if (const ErrorNumber error = Files::SetSize(store, size)) return error;
  if (!fDraft) TStoreDraft::EmptyLeftover(fFolder);

  FileStatus status;
  if (const ErrorNumber error = Files::Status(store, status)) return error;
  fVersion = StoreFileVersion(status);
  return kNoError;
}

// A mixture of old and new pages may look sound. So a file with a draft beside it is no image until
// it is whole, and readers turn to the draft. Without a draft, a mixture is better than nothing.
ErrorNumber FolderFlush::Overwrite(std::span<const uint8_t> image) {
  const int store = fStore.descriptor();
  if (!fDraft && !fStandsOnLeftover) return WriteImage(store, image);
  constexpr uint8_t kNoImage[4] = {};
  Files::Sync(fFolder);  // else the draft may be gone after a power cut
  ErrorNumber error = WriteImage(store, kNoImage);
  const std::span<const uint8_t> rest = image.subspan(sizeof kNoImage);
  if (!error) error = Files::Write(store, kStorePrefixSize + sizeof kNoImage, rest);
  if (!error) error = Files::Sync(store);
  return error ? error : WriteImage(store, image.first(sizeof kNoImage));
}

}  // namespace

StoreFlush TStoreFile::Flush(TPropertyInfoList& list, WhenMissing whenMissing) const {
  OpenFile folder;
  ErrorNumber error = OpenFolder(folder);
  if (error != kNoError) return error == kENOENT ? StoreFlush::FolderMoved : ResultOf(error);

  FolderFlush flush(folder.descriptor());
  error = flush.Begin(whenMissing);
  if (error == kNoError) {
    TPropertySnapshot snapshot = list.TakeSnapshot();
    error = flush.Write(snapshot);
    if (error == kNoError) {
      // Edits that no file can hold stay edits: a later look at the file must not undo them.
      list.PutBack(snapshot.UnstorableEdits());
      if (flush.HasNews()) {
        list.Agree(flush.Records(), flush.Version());
      } else {
        list.Agree(flush.Version());
      }
    } else {
      list.PutBack(std::move(snapshot.edits));
    }
  }
  const StoreFlush result = ResultOf(error);
  if (result == StoreFlush::Failed && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "The store of '%{public}@' was not written: error %d", SanitizedPath(fFolderPath),
               static_cast<int>(error));
  }
  return result;
}
