// TFSVolumeInfo, the record of a mounted volume, or of a family of virtual items that lie on no
// disk. Nodes, tasks and operations hold it by shared pointer and find it in the registry.
//
// A record goes by the number of its volume, never by a path: it follows a volume that moves, and
// once that is gone it touches nothing, whatever is mounted in its place.
//
// Any thread may call. Each group of members has a source file of its own (VolumeInfoSpace.cpp
// ...).
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <set>

#include "foundation/Property.h"
#include "fsaccess/volumes/FolderStoreCache.h"
#include "fsaccess/volumes/HiddenNames.h"
#include "fsaccess/volumes/ItemRecord.h"
#include "fsaccess/volumes/ListingSettings.h"
#include "fsaccess/volumes/ListingStatistics.h"
#include "fsaccess/volumes/VolumeFormat.h"
#include "fsaccess/volumes/VolumeRegistry.h"
#include "fsaccess/volumes/VolumeSyncThread.h"
#include "fsaccess/volumes/VolumeTraits.h"
#include "platform/objects/Values.h"
#include "platform/volumes/Unmount.h"

class TFSVolumeInfo : public VolumeRegistry, public ListingSettings, public ListingStatistics {
 public:
  using Store = FolderStoreCache::Store;

  TFSVolumeInfo() = default;
  ~TFSVolumeInfo() { GarbageCollect(); }

  // Records that are made before this have no queues.
  static void SetFullEnvironment() { gFullEnvironment = true; }
  // Whether a process of the administrator leaves store files in people's folders.
  static inline std::atomic<bool> gAllowRootStoreCreation = false;

  // -- What the volume is. None of this changes.

  ROSPVolumeID Identity() const { return fIdentity; }
  int16_t VRefNum() const { return fIdentity.VRefNum(); }
  FSInfoVirtualType VirtualType() const { return fVirtualType; }
  const IItemRecord::Ptr& RootInfo() const { return fRootInfo; }  // may be null
  uint64_t RootParentID() const { return fRootParentID; }
  const VolumeTraits& Traits() const { return fTraits; }
  VolumeFormat GetVolumeFormat() const { return fFormat; }
  TString GetUUID() const { return fUUID; }
  TString BSDName() const;  // of a volume in a container, else empty

  bool CaseSensitive() const { return fTraits.fIsCaseSensitive; }
  bool VolumeSupportsUNIXPermissions() const { return FormatHasUNIXPermissions(fFormat); }
  bool VolumeSupportsKelmoPermissions() const { return fFormat == kFormatKelmo; }
  bool VolumeSupportsIgnoreOwnership() const { return FormatIsOfTheSystem(fFormat); }
  bool VolumeShouldShowCapacity() const { return FormatHasCapacity(fFormat); }
  bool VolumeAllowPermissionChanges() const { return fTraits.fSupportsAccessPermissions; }

  // Volumes have no roles and form no groups here, so an item has one path only.
  bool VolumeHasBackupRole() const { return false; }
  Ptr FirmLinkSibling(uint16_t /*role*/) const { return nullptr; }
  TString FirmLinkAlternatePath(const TString& path) const { return path; }

  // -- What is asked later

  // Null when no volume has the number.
  static TRef<QkURLRef> CopyVolumeURLForVRefnum(int16_t vRefNum);
  // 0, -8000 for the wrong format, -8001 for the wrong treatment of case, or an error.
  static int32_t VolumeSuitableAsBackupTarget(QkURLRef url, int16_t vRefNum, bool caseSensitive);

  TString GetMountPoint() const;
  void SetMountPoint();     // reads it again
  bool IsReadOnly() const;  // as it is mounted now
  bool IsIgnoreOwnership() const;
  bool IsSSD() const;
  bool ShouldUseReadDir() const;
  const TString& SystemBuildVersion() const;  // of the system that is installed there, or empty

  // The format for people to read, "?" when it is unknown: read now, and as it was first read.
  TString VolumeFormatString() const;
  TString GetVolumeFormatString() const;
  bool VolumeFormatFetched() const;
  // Reads again what was shown. Whether anything has changed.
  bool SyncVolumeProperties(std::set<Property>& changed);

  // -- What the node graph and the operations note

  std::atomic<bool> fHoldsHomeFolder = false;
  std::atomic<bool> fUnmountAnnounced = false;
  std::atomic<bool> fAboutToUnmount = false;
  std::atomic<uint32_t> fOperationCount = 0;

  // True when this made it the first such volume, or it was the last.
  bool SetIsNetworkRemoteDisk(bool on);
  bool IsNetworkRemoteDisk() const { return fIsNetworkRemoteDisk; }
  static inline std::atomic<int> gMountedNetworkRemoteDisks = 0;

  // -- Queues. Null without the full environment.

  std::shared_ptr<TVolumeSyncThread> GetVolumeSyncThread() const { return fThreads.sync; }
  std::shared_ptr<TVolumeSyncThread> GetPropertyUpdateThread() const { return fThreads.property; }
  std::shared_ptr<TFolderSizingThread> GetFolderSizingThread() const { return fThreads.sizing; }
  dispatch_queue_t GetSynchingRuvoQueue() const;
  static dispatch_queue_t GetDedicatedRuvoQueue(FSInfoVirtualType type);  // the type must have one
  bool SamePhysicalDevice(const TFSVolumeInfo* other) const {
    return fThreads.sync == other->fThreads.sync;
  }

  // -- Space, in bytes, as it was last calculated

  int64_t GetCapacity() const { return CopySpace().capacity; }
  int64_t GetFreeSpace() const { return CopySpace().free; }
  int64_t VolumeSize() const { return CopySpace().used; }
  int64_t GetReclaimableSpace() const { return std::max<int64_t>(CopySpace().reclaimable, 0); }

  bool SpaceAndCapacityAreUpToDate(bool withReclaimable) const;
  void RecalculateFreeSpaceAndCapacity(bool withReclaimable) const;
  // Also of the volumes that take their space from the same file system.
  void InvalidateFeeSpaceAndCapacityOfContainer();
  // No service here knows of files that could be given up for their space.
  int64_t ReusableSpaceOnVolume() const { return 0; }
  static void UpdateReusableSpaceOnVolumes();

  // -- The property stores of its folders

  bool HasPersistentStores() const;
  // Null when the folder has none in use and none may or can be made.
  Store GetExtendedPropertyStore(const IItemRecord::Ptr& folder, bool create) const;
  void MapExtendedPropertyStore(const IItemRecord::Ptr& folder, Store store);
  void RemoveProperties(uint64_t folderID, const TString& name);
  void ForgetStoreIfUnused(uint64_t folderID) { fStores.ForgetIfUnused(folderID); }

  // Writes the dirty stores: at once when forced or when none were for five seconds, else later,
  // on the sync queue. A virtual volume has no timer; it waits for the next call.
  void Flush(bool force);
  static void FlushVolumes(bool force);
  // The same, but the caller writes what is to be written now.
  void CopyDirtyStores(bool force, std::vector<Store>* out);
  void FlushPropertyStores();  // writes them all and forgets them, with what was mapped
  void LowLevelFlush() const;  // waits until all that was written to the volume is on its disk

  static void SetTimerToHandleFlushRequest(ROSPVolumeID volume, uint64_t deadline);
  static void HandleFlushRequest(ROSPVolumeID volume);

  // -- Hidden names in its root folder

  bool MayHaveHiddenList() const;
  void ReadHiddenListFile();
  bool IsHiddenFile(const TString& name) const;

  // -- Trash and leaving

  // Empty when it has none. Only with `create` is the folder checked on the disk each time, so ask
  // that way before anything is moved into the trash or deleted from it.
  TString TrashPath(bool create) const;

  // Both write what is unwritten and wait for the unmount. They refuse with -8075 while operations
  // run on the volume; whether it did leave, the volume notices tell.
  int32_t Eject();  // with its disk, unless operations run on another volume of that
  int32_t Unmount();
  void EjectWithOptions(UnmountScope scope);

  // -- Users and groups. The result changes on success only.

  int32_t MapUserOrGroupUUIDToName(bool isGroup, QkUUIDRef uuid, TRef<ZvString*>& name) const;
  int32_t MapNameToUserOrGroupUUID(bool isGroup, QkStringRef name, TRef<QkUUID*>& uuid) const;
  int32_t MapUserOrGroupIDToName(bool isGroup, uint32_t id, TString& name) const;
  int32_t MapNameToUserOrGroupID(bool isGroup, const TString& name, uint32_t& id) const;

 private:
  friend class VolumeRegistry;

  bool MayHavePersistentStores() const;  // unless it is read-only now

  struct Threads {
    std::shared_ptr<TVolumeSyncThread> sync;
    std::shared_ptr<TVolumeSyncThread> property;
    std::shared_ptr<TFolderSizingThread> sizing;
  };
  struct Space {
    int64_t capacity = 0;
    int64_t free = 0;
    int64_t used = 0;
    int64_t reclaimable = 0;
    bool isValid = false;
  };

  int32_t InitializeFileSystemVolume(QkURLRef root, ROSPVolumeID identity, FSInfoVirtualType type);
  void InitializeVirtualVolume(FSInfoVirtualType type);
  int32_t ReadVolume(QkURLRef root);
  int32_t ReadFormat(QkURLRef root);
  void SetDeviceThreads();

  bool IsVirtual() const { return fVirtualType != FSInfoVirtualType::None; }
  TRef<QkURLRef> CurrentRoot() const;
  Space CopySpace() const;
  bool ClaimFlush(bool force);

  static inline std::atomic<bool> gFullEnvironment = false;

  // Written before anybody else has the record.
  ROSPVolumeID fIdentity;
  FSInfoVirtualType fVirtualType = FSInfoVirtualType::None;
  IItemRecord::Ptr fRootInfo;
  uint64_t fRootParentID = 0;
  VolumeTraits fTraits;
  VolumeFormat fFormat = kVolumeFormatNone;
  std::optional<ContainerDevice> fContainerDevice;
  TString fUUID;
  Threads fThreads;

  // These guard themselves.
  mutable FolderStoreCache fStores;
  HiddenNames fHiddenNames;
  std::atomic<bool> fIsNetworkRemoteDisk = false;
  std::atomic<bool> fIsFlushTimerArmed = false;
  mutable std::once_flag fSystemBuildVersionIsRead;
  mutable TString fSystemBuildVersion;

  mutable UnfairLock fLock;  // guards all that follows; no other lock is taken under it
  TString fMountPoint;
  mutable TString fFormatString;
  mutable std::optional<TString> fTrashPath;
  mutable std::optional<bool> fIsSSD;
  mutable Space fSpace;
  std::optional<uint64_t> fLastFlushTime;
};
