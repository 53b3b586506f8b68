// TQkURLInfo, the system's record of one file-system item, seen through its URL.
//
// Copies, moves, deletions, sizing and the node graph hold their items by shared pointer to such a
// record. It keeps the URL, the names, a set of flags and an open file; every other value stays
// with the URL, which reads it once. The raw operations on items are members too, each group in a
// source file of its own (URLInfoMove.cpp, URLInfoDelete.cpp, ...).
//
// An operation returns a status, 0 for success. It never touches anything but the item that it was
// asked about: a symbolic link is an item of its own and is not followed. `out` arguments change on
// success only, unless their line says otherwise.
//
// Listing, copying, creating, linking, moving and whatever finishes a copy follow the record's
// route (platform/items/ItemRoute.h), and answer -43 when the item or a folder around it has been
// swapped. Deletion checks only the folders. A record that comes from another one (listed in it,
// made in it, bound to a name in it) continues that one's route; one that is bound to a URL or path
// is the anchor of a new route. Values are read by path, and so work the static functions.
//
// The cached path and the values of the URL may be read from any thread. What changes the record
// (fetching, binding, naming) needs the caller's own exclusion, and so do the flags, whose first
// reading fetches.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "foundation/FileDescriptor.h"
#include "foundation/FourCharCode.h"
#include "foundation/OptionalErr.h"
#include "foundation/Property.h"
#include "foundation/String.h"
#include "fsaccess/items/CopyAccessEntries.h"
#include "fsaccess/items/CopyKinds.h"
#include "fsaccess/items/ItemLocks.h"
#include "fsaccess/items/SystemState.h"
#include "fsaccess/items/TagEncoding.h"
#include "platform/files/Quarantine.h"
#include "platform/items/ItemRoute.h"
#include "platform/items/ResourceValues.h"

class INameSource;
class QkBundle;
class TCloneFamily;
struct FSRef;
struct VolumeInfoRecord;
using QkBundleRef = const QkBundle*;

class TQkURLInfo : public SystemState, public TagEncoding, public CopyAccessEntries {
 public:
  using Ptr = std::shared_ptr<TQkURLInfo>;
  using CopyOperationKind = ::CopyOperationKind;

  TQkURLInfo() = default;
  TQkURLInfo(const TQkURLInfo& other);  // without its open file and its cached path
  TQkURLInfo& operator=(const TQkURLInfo&) = delete;

  // -- Binding the record to an item. What an earlier item left is forgotten, but for the flags
  // that no fetch fills.

  using SystemState::Initialize;
  int32_t Initialize(QkURLRef url, bool fetch, bool full);
  int32_t Initialize(const char* path);
  int32_t Initialize(const FSRef& reference);  // 0 also when nothing could be fetched
  int32_t Initialize(const TQkURLInfo* parent, const TString& name, bool fetch);
  int32_t Initialize(const ItemRoute& route, QkURLRef url, bool fetch, bool full);

  // -- Reaching the item. An operation that must not be led astray begins with one of these two,
  // and then uses only the descriptors that it got.

  int32_t Reach(ReachedItem& item) const;
  int32_t ReachAsFolder(OpenFile& folder) const;  // to make items in it
  ItemRoute Route() const;                        // looks at an anchor that was never fetched
  // For a caller who knows that another item has rightly taken the place of this one.
  void AcceptReplacement() { fRoute.forgetItem(); }

  // -- Fetching

  enum PrefetchState : int32_t { kNothing = 0, kBasic = 1, kFull = 2 };
  int32_t FetchProperties(bool full);
  void CheckPrefetchState(PrefetchState wanted);

  static const ResourceKeySet& KeysOfFetch(bool full);  // what a fetch reads
  static QkArrayRef GetBasicInfoPropertyKeys();
  static QkArrayRef GetCopyItemRequestedPropertyKeys();
  static QkArrayRef GetSizerPropertyKeys();

  // -- Flags. Each fetches what it needs when that was not done yet.

  bool IsDirectory() { return FetchedFlag(kIsDirectory, kBasic); }
  bool IsSymbolicLink() { return FetchedFlag(kIsSymbolicLink, kBasic); }
  bool IsRegularFile() { return FetchedFlag(kIsRegularFile, kBasic); }
  bool IsPackage() { return FetchedFlag(kIsPackage, kBasic); }
  bool IsVolume() { return FetchedFlag(kIsVolume, kBasic); }
  bool IsVisible() { return FetchedFlag(kIsVisible, kBasic); }
  bool IsCompressed() { return FetchedFlag(kIsCompressed, kBasic); }
  bool IsUserImmutable() { return FetchedFlag(kIsUserImmutable, kBasic); }
  bool IsSystemImmutable() { return FetchedFlag(kIsSystemImmutable, kBasic); }
  // Not here: a file whose contents are elsewhere, or a placeholder that stands for another item.
  bool IsFault() { return FetchedFlag(kIsFault, kBasic); }
  bool IsPromisedFolder() { return FetchedFlag(kIsPromisedFolder, kBasic); }
  bool IsApplication() { return FetchedFlag(kIsApplication, kFull); }
  bool HasHiddenExtension() { return FetchedFlag(kHasHiddenExtension, kFull); }
  // Of the calling process. For a folder, executable means that it may be searched.
  bool IsReadable() { return FetchedFlag(kIsReadable, kFull); }
  bool IsWritable() { return FetchedFlag(kIsWritable, kFull); }
  bool IsExecutable() { return FetchedFlag(kIsExecutable, kFull); }

  // Set by those who walk the tree, never by a fetch.
  bool IsRepeatedHardlink() const { return fFlags & kIsRepeatedHardlink; }
  bool IsKnownClone() const { return fFlags & kIsKnownClone; }
  bool IsInPackage() const { return fFlags & kIsInPackage; }
  void SetIsRepeatedHardlink(bool value) { SetFlag(kIsRepeatedHardlink, value); }
  void SetIsKnownClone(bool value) { SetFlag(kIsKnownClone, value); }
  void SetIsInPackage(bool value) { SetFlag(kIsInPackage, value); }

  // -- Names, paths and navigation

  TString Name() const;
  void ForceNameFetch();
  TString DisplayName();
  TString LogicalName();
  void SetName(const TString& name);  // of the record only
  int32_t GetParent(Ptr& parent);

  const char* PathAsCStr() const;  // null when there is none; lives until the record is bound again
  TString Path() const;
  QkURLRef URL() const { return fURL.get(); }
  TRef<QkURLRef> CreateQkURLRef() const;

  static bool GetFileSystemRepresentation(QkURLRef url, bool resolveAgainstBase, uint8_t* buffer,
                                          long size);
  static TString FileSystemRepresentation(QkURLRef url, bool resolveAgainstBase);
  static TRef<QkURLRef> CopyPathURLIfPossible(QkURLRef url);

  // -- Single values. None reports an error: what cannot be read is false, 0, empty or null.

  static bool GetBooleanProperty(QkURLRef url, QkStringRef key);
  static int64_t GetNumericalProperty(QkURLRef url, QkStringRef key);
  static TString StringProperty(QkURLRef url, QkStringRef key);
  static QkAbsoluteTime GetDateProperty(QkURLRef url, QkStringRef key);
  static TRef<ZvObject*> ObjectProperty(QkURLRef url, QkStringRef key, bool fetch);
  static int16_t CachedBooleanProperty(QkURLRef url, QkStringRef key);
  bool GetBooleanProperty(QkStringRef key) const { return GetBooleanProperty(URL(), key); }
  int64_t GetNumericalProperty(QkStringRef key) const { return GetNumericalProperty(URL(), key); }

  static int32_t SetResourcePropertyForKey(QkURLRef url, QkStringRef key, QkTypeRef value);
  static int32_t CopyPropertyValues(QkURLRef url, uint64_t requested, uint64_t& returned,
                                    _QkURLFilePropertyValues* values);
  int64_t StatFlags() const;
  static TString PropertyToString(Property code);  // the name of a property code, for diagnostics
  static QkAbsoluteTime MissingDateValue();

  // -- Dates, ownership and identity

  QkAbsoluteTime GetModificationDate() const;  // 0 when missing, as below
  QkAbsoluteTime GetCreationDate() const;
  TRef<QkDateRef> CopyModificationDate() const;
  TRef<QkDateRef> CopyCreationDate() const;
  static QkDateRef GetZeroCreationDate();       // of an item that is still being written
  static QkDateRef GetMagicBusyCreationDate();  // of a folder that is busy

  TRef<QkFileSecurityRef> CopySecurity() const;  // null when missing; the caller may change it
  uint32_t GetOwner() const;
  uint32_t GetUserGroups() const;
  uint16_t GetMode() const;
  uint32_t GetType() const;
  uint32_t GetCreator() const;
  TString VolumeUUID() const;
  uint64_t GetInode() const;
  uint64_t GetObjectIdentifier() const;

  // -- Predicates

  bool UserIsOwner() const;
  bool IsTrash() const;
  bool IsRootItem() const;
  bool IsHardlink() const;
  bool IsDataless() const;
  bool IsClientHandleableFault();
  bool IsSablewickAuxiliaryFile() const { return false; }  // only their framework makes them
  bool IsDropBox();
  bool ShouldSkip(int64_t maxSize, bool skipUnreadable);
  bool EffectiveUserCanRead(bool* isOwner);
  int64_t SablewickLogicalSize() const;
  bool LessThan(const Ptr& other) const;
  bool operator==(const TQkURLInfo& other) const;
  static TRef<QkDictionaryRef> CopyDictFromDataFork(QkURLRef url);

  bool IsOnSystemVolume() const;
  bool IsSystemRestricted() const;
  bool IsNoUnlink() const;
  bool IsSystemRestrictionEffective() const;
  static bool AreOnSameVolume(const Ptr& a, const Ptr& b);

  // -- Applications and special folders

  static bool IsSystemApp(const TString& path);
  bool IsFolderProtected();
  bool IsAnyUserSpecialFolder();
  bool IsBusyApplication();
  int32_t XjRegister();
  // The path of the data that an application made from a template keeps outside itself, or null.
  // Ask for it while the application is there, and delete the data when that is gone.
  TRef<QkStringRef> ContainerURLForTemplateApplication();
  static int32_t DeleteContainerForTemplateApplication(QkStringRef path);
  static QkBundleRef TamsketBundle();
  static TString LocalizedStringWithFileName(QkStringRef key, QkURLRef url);
  static int32_t FindFolder(int16_t vRefNum, uint32_t folderType, bool create, Ptr& folder);

  // -- The item's volume

  static int32_t GetVolumeInfoRecord(QkURLRef url, VolumeInfoRecord& record);
  int32_t GetVolumeInfoRecord(VolumeInfoRecord& record) const;
  static int16_t GetVRefNum(QkURLRef url);
  int16_t GetVRefNum() const { return GetVRefNum(URL()); }
  static bool VolumeIsAll(QkURLRef url, uint64_t mask);
  // This system has no backups of its own, neither volumes nor items.
  bool IsBackup() const { return false; }
  bool IsBackupRoot() const { return false; }
  bool IsLocalVolume() const;
  bool IsQuarantinedVolume() const;
  bool SupportsCompression() const;
  TRef<QkURLRef> CopyVolumeURL() const;

  // -- New items. With a source of names, a name that is taken gives way to the next one.

  int32_t CreateFile(const TString& name, INameSource* names, QkFileSecurityRef security,
                     bool withSecurity, Ptr& out) const;
  static int32_t CreateFile(const TString& folder, const TString& name, QkFileSecurityRef security,
                            bool withSecurity, TString& path);
  int32_t CreateDirectory(const TString& name, INameSource* names, QkFileSecurityRef security,
                          bool withSecurity, Ptr& out) const;
  static int32_t CreateDirectory(const TString& folder, const TString& name,
                                 QkFileSecurityRef security, bool withSecurity, TString& path);
  static TRef<QkURLRef> CreateURLAppendingNameToDirectoryURL(QkURLRef folder, const TString& name,
                                                             bool isFolder);
  bool ItemExists(const TString& name, Ptr& out) const;

  // -- Locks and other values. The record's own flags stay as they were fetched.

  using ImmutableAndAppendFlags = ::ImmutableAndAppendFlags;
  wstd::optional_err<ImmutableAndAppendFlags, int> GetImmutableAndAppendFlags() const;
  int32_t SetImmutableAndAppendFlags(const ImmutableAndAppendFlags& flags);
  int32_t SetIsUserLocked(bool locked);
  int32_t SetIsSystemLocked(bool locked);
  int32_t SetResourceProperties(QkDictionaryRef values);  // 0 also when access is denied

  // -- Moving and renaming

  // Neither replaces an item. Without a new name the item keeps its own. To another volume it is
  // copied and then deleted; when that fails, the copy stays beside what is left of it.
  int32_t MoveAndRenameTo(const Ptr& folder, const TString* newName, Ptr& out) const;
  static ErrorNumber RenameWithoutReplacing(const TString& from, const TString& to);

  // -- Deletion. `forceUnlink` deletes files also while somebody has them open. ItemRemover.h
  // tells more.

  int32_t Delete(bool clearLocks, bool forceUnlink);
  int32_t DeleteDeep(bool clearLocks, bool forceUnlink);
  static int32_t RmDir(const char* path);
  static ErrorNumber DeleteIfNotOpen(const char* path);

  // -- Owners, permissions and access lists

  // `out` is usable also after a failure, and then open to the owner alone.
  int32_t CopySecurityForCopy(CopyOperationKind kind, TRef<QkFileSecurityRef>& out, bool forWriting,
                              bool keepACL, bool addBackupGuard);
  // With `pending` the security is added there, for the caller to write. 0 when access is denied.
  int32_t SetFileSecurityRef(QkFileSecurityRef security, bool preserveOwnership,
                             QkMutableDictionaryRef pending);
  int32_t SetPermissions(QkFileSecurityRef security);
  // Gives everything in this folder the folder's own. Files keep their rights to execute.
  int32_t CopyPermissionsDeep();
  // Without what the item has from its folder, or for being a special one.
  void StripACL(AccessList& list);
  TRef<QkFileSecurityRef> CreateStrippedFileSecurityRef(const QkFileSecurity* security);

  // -- Extended attributes. The options are those of Xattrs.h.

  static int32_t CopyExtendedAttribute(const char* path, QkStringRef name, int options,
                                       TRef<QkDataRef>& data);
  static bool XattrValuesEqual(const char* a, const char* b, QkStringRef name, int options);
  static std::optional<std::set<TString>> CopyXattrNamesForCompare(const char* path);
  bool XattrsEqual(const TQkURLInfo& other, bool flag) const;
  static const TString& QuarantineEAName();

  // -- The open file, extents and clones

  int32_t Open(OpenFlags flags, Symlinks symlinks, QkFileSecurityRef security, bool noCache,
               bool withSecurity, bool refetch);
  void Close();
  TFileDescriptor& File() { return fFile; }

  std::vector<TExtent> GetExtentsList() const;
  bool IsPreservedPartialClone();
  std::vector<TExtent> GetPreservedCloneExtentsList();
  wstd::optional_err<TCloneFamily, int> GetPreservedCloneFamily() const;  // in the copy engine
  bool IsClone(int64_t& identifier, bool* mayShare) const;

  // -- Checkpoints of copies that can be resumed, see ResumableCopies.h

  static bool EnableResumableCopies();
  bool WriteCopySourceInfo(const Ptr& source);
  int32_t CheckPointIfNeeded(QkAbsoluteTime time);
  int32_t RemoveCheckPointAttributes();
  static bool IsSuspendedCopyOfSource(const char* destination, const Ptr& source,
                                      QkAbsoluteTime& checkpoint);
  bool IsSuspendedCopyOfSource(const Ptr& source, QkAbsoluteTime& checkpoint) const;
  static TString SourcePathForResumableCopy(QkURLRef url);
  bool IsSuspendedCopyAndHasRequiredAttributes() const;
  bool ModifiedAfterCheckPoint(QkAbsoluteTime checkpoint, bool& withinInterval) const;

  // -- Placeholders that hold a name while its item is being copied

  static constexpr uint32_t kLockFileType = "brok"_4cc;
  static constexpr uint32_t kLockFileCreator = "HLVX"_4cc;

  int32_t CreateLockFile(const Ptr& source, const TString* name, QkFileSecurityRef security,
                         bool withSecurity, Ptr& out, bool checkCloud) const;
  int32_t CreateLockDirectory(const Ptr& source, const TString* name, QkFileSecurityRef security,
                              bool withSecurity, Ptr& out, bool checkCloud,
                              bool markResumable) const;
  static TRef<QkURLRef> PhysicalURLFromLogicalURL(QkURLRef url);
  bool IsLockFile();
  // Whether a folder or an unused placeholder has the name. A placeholder with contents is deleted.
  bool LockItemExists(const TString& name, Ptr& out);

  // -- Protection class and quarantine

  EProtectionClass GetProtectionClass() const;
  int32_t SetProtectionClass(EProtectionClass protection) const;
  EProtectionClass GetPreservedProtectionClass() const;
  void SetPreservedProtectionClass(EProtectionClass protection) const;
  static int32_t CopyQuarantineData(TRef<QkQuarantineRef>& out, const char* path, bool setFlag,
                                    bool clearFlag, bool& changed);
  void CopyQuarantineData(TRef<QkQuarantineRef>& out, bool setFlag, bool clearFlag) const;
  int32_t SetQuarantineData(QkQuarantineRef quarantine);

  // -- Merging and paths

  // -1, 0 or 1: whether this item is older or newer. The other may be null.
  int CheckDestinationModificationDates(const TQkURLInfo* other, bool exact) const;
  bool CompareForMerge(const Ptr& other, int& result, bool flag, bool exact);
  static bool CanPreserveDatesExactly(const Ptr& source, const Ptr& destination);

  // Where the item lies below a folder, and the item that lies there below another.
  bool FileSystemRepresentationRelativeToSource(const TString& sourceRoot, TString& relative) const;
  int32_t CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(const TString& relative,
                                                                    const TString& base,
                                                                    Ptr& out) const;

 private:
  enum Flag : uint32_t {
    kIsDirectory = 1 << 0,
    kIsSymbolicLink = 1 << 1,
    kIsPackage = 1 << 2,
    kIsApplication = 1 << 3,
    kIsUserImmutable = 1 << 4,
    kIsVisible = 1 << 5,
    kHasHiddenExtension = 1 << 6,
    kIsVolume = 1 << 7,
    kDisplayNameComputed = 1 << 8,
    kIsRepeatedHardlink = 1 << 9,
    kIsInPackage = 1 << 10,
    kIsReadable = 1 << 11,
    kIsWritable = 1 << 12,
    kIsExecutable = 1 << 13,
    kIsCompressed = 1 << 14,
    kIsRegularFile = 1 << 15,
    kIsSystemImmutable = 1 << 16,
    kIsFault = 1 << 17,
    kIsPromisedFolder = 1 << 18,
    kIsKnownClone = 1 << 19,
  };
  bool FetchedFlag(Flag flag, PrefetchState level) {
    CheckPrefetchState(level);
    return fFlags & flag;
  }
  void SetFlag(Flag flag, bool value) { fFlags = value ? fFlags | flag : fFlags & ~flag; }

  void TakeFlags(uint32_t flags, bool full);
  void FetchPlaceholder();
  WayfenInfo CopyWayfenInfo() const;  // zeros when there is none
  TString ComputeDisplayName();
  int32_t CheckPath() const;  // 0 when the record has a URL and a path
  int32_t StatusOfDeletion(int32_t status);
  int32_t WriteValue(QkStringRef key, QkTypeRef value) const;  // what the URL knows stays
  // Calls `make` with the place of that name in this folder, and binds `out` to what it has made.
  int32_t MakeChild(const TString& name, const std::function<int32_t(const Files::Place&)>& make,
                    TQkURLInfo& out) const;
  int32_t CreateChild(ItemKind kind, TString name, INameSource* names, QkFileSecurityRef security,
                      bool withSecurity, Ptr& out) const;

  TRef<QkURLRef> fURL;
  ItemRoute fRoute;
  TString fName;
  TString fDisplayName;  // empty: the same as the name
  TString fLogicalName;
  TFileDescriptor fFile;
  mutable TRef<ZvString*> fPathCache;  // guarded by the one lock of all records
  PrefetchState fPrefetchState = kNothing;
  uint32_t fFlags = 0;
};
