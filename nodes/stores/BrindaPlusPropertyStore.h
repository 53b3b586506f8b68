// One folder's property store: the comments, icon positions and other values of its items that the
// disk cannot tell. docs/store-file.md describes the file.
//
// The records are read on first use and changed in memory. A flush writes them, on top of whatever
// other stores and processes have written meanwhile; the folder's volume decides when, and the last
// holder that lets a store go flushes it too. Errors of the file never reach a caller: a store that
// cannot be read is empty, and one that could not be written is still dirty.
//
// Any thread may use a store. Nobody who reads or changes it waits for its flush; only the reading
// of the file waits, briefly, for that of another store.
#pragma once

#include <memory>
#include <optional>
#include <shared_mutex>
#include <unordered_set>
#include <vector>

#include "Storage/StoreFile.h"
#include "fsaccess/volumes/FolderStore.h"
#include "nodes/stores/DirtyMark.h"
#include "platform/objects/UnfairLock.h"

class TBrindaPlusPropertyStore final : public IFolderStore {
 public:
  using Ptr = std::shared_ptr<TBrindaPlusPropertyStore>;
  using Folder = std::shared_ptr<TQkURLInfo>;

  // `persistent`: whether it may be written at all; `local`: whether the folder's volume is. A
  // store without a folder is in memory only.
  static Ptr CreatePropertyStore(Folder folder, bool persistent, bool local);
  static Ptr CreateReadOnlyPropertyStore(Folder folder);
  // From now on the volumes make the stores of their folders this way.
  static void InstallInVolumes();

  ~TBrindaPlusPropertyStore() override;

  Folder ParentRef() const;
  // For those who see the folder move: a store writes into no other folder, so it stays dirty while
  // its own is not where it was. A URL of another folder changes nothing.
  void FolderIsNowAt(QkURLRef url);
  bool IsOfFolderAt(const TString& path) const;
  // Whether the disk says for certain that the folder has no such item, nor a placeholder of one.
  bool FolderLacks(const TString& name) const;

  // -- Records. All but the two tests and GetProperty read the file when that was not done yet.

  TPropertyInfoList& GetProperties();  // lives as long as the store
  bool IsOpen() const { return Loaded() != nullptr; }
  bool IsEmpty() const override;

  // kStatusNoProperty when there is no such record, or none is loaded.
  int32_t GetProperty(const TString& name, Property code, TPropertyReference& value, bool load);
  std::vector<TPropertyInfo> CopyPropertiesForName(const TString& name, bool skipIconPositions);
  std::unordered_set<TString> UniqueNameList(std::optional<Property> code = std::nullopt);

  // kStatusNothingChanged when it was so already, kStatusNoOperation for the empty name. What does
  // not make the store dirty is written with the next change that does.
  int32_t SetProperty(const TString& name, Property code, const TPropertyReference& value,
                      bool dontMarkDirty);
  int32_t SetProperty(TPropertyInfo&& record, bool dontMarkDirty);
  int32_t RemoveProperty(const TString& name, Property code);
  bool RemovePropertiesForName(const TString& name) override;

  // Gives the records the name and sets them, but for the date added, which belongs to the old
  // place. Tells the comment among them. kStatusNothingChanged when it was so already.
  int32_t CopyProperties(std::vector<TPropertyInfo>& records, const TString& newName,
                         bool& hadComment, TString& comment);
  int32_t RenameProperties(const TString& oldName, const TString& newName, bool& hadComment,
                           TString& comment);

  // -- The file

  bool IsDirty() const override { return fDirty.IsSet(); }
  void SetDirty() { fDirty.Set(); }
  void SetClean() override { fDirty.Clear(); }

  bool IsInPackage() override;  // as it was when first asked
  bool HasPersistentStore();    // whether a flush writes
  bool HasChangesToWrite() { return IsDirty() && !IsInPackage(); }
  // A store that nobody may write becomes clean all the same, unless it is in a package.
  void FlushChanges() override;
  // Also waits for a flush that another thread has begun.
  void FinishFlushing();

  // Whether the file could not be read so far, so that records may be missing here.
  bool IsUnread() const { return fIsUnread; }
  // Takes over what the file holds and this store has not seen. Edits made here stay.
  void CatchUpWithFile();

  // Takes over from a newer file where the items came from that other processes have put into this
  // folder, a trash.
  void SyncOutOfProcessChanges();

 private:
  // Where the store is kept.
  struct Home {
    Folder folder;
    TStoreFile file;
  };

  TBrindaPlusPropertyStore(Folder folder, bool persistent, bool local);

  TPropertyInfoList* Loaded() const { return fRecords; }
  std::shared_ptr<const Home> CurrentHome() const;
  std::shared_ptr<const Home> HomeToRead();  // null when no file is to be read
  bool Read(TPropertyInfoList& list, std::optional<FileTime> newerThan);
  StoreFlush Write();

  const bool fIsPersistent;
  const bool fIsLocal;
  const TRef<QkURLRef> fFolderReference;  // follows the moves that this process makes
  TDirtyMark fDirty;
  std::atomic<TPropertyInfoList*> fRecords = nullptr;  // owned; set once
  std::atomic<bool> fIsUnread = false;
  // Shared by flushes. The edits that one is writing are in neither the list's edits nor the file,
  // so catching up meanwhile would drop them.
  std::shared_mutex fFlushGate;

  mutable UnfairLock fLock;           // held only to copy or set one of these
  std::shared_ptr<const Home> fHome;  // null without a folder
  std::optional<bool> fIsInPackage;
  FileTime fSynced;  // the date of the file that changes of others were last taken from
};
