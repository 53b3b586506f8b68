// The property stores of a volume's folders, and when they are written.
#include <algorithm>

#include "foundation/Activity.h"
#include "foundation/Time.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/files/Files.h"
#include "platform/volumes/SilentServers.h"

using Store = TFSVolumeInfo::Store;

namespace {

constexpr uint64_t kFlushInterval = 5'000'000;  // microseconds

// A forced flush may be the last before the process ends, so a server's disk gets the time to wake.
constexpr std::chrono::seconds kPatienceWhenForced(10);

Store MakeStore(const TQkURLInfo::Ptr& folder, bool persistent, bool local) {
  const FolderStoreMaker make = gFolderStoreMaker;
  return make ? make(folder, persistent, local) : nullptr;
}

void Write(const std::vector<Store>& stores) {
  for (const Store& store : stores) store->FlushChanges();
}

}  // namespace

bool TFSVolumeInfo::HasPersistentStores() const {
  return MayHavePersistentStores() && !IsReadOnly();
}

bool TFSVolumeInfo::MayHavePersistentStores() const {
  if (fVirtualType == FSInfoVirtualType::ProviderDomain) return true;
  if (TQkURLInfo::GetuidToUse() == 0 && !gAllowRootStoreCreation) return false;
  return fTraits.fWritesStores || (!fTraits.fIsLocal && fHoldsHomeFolder);
}

// -- The cache

Store TFSVolumeInfo::GetExtendedPropertyStore(const IItemRecord::Ptr& folder, bool create) const {
  if (!folder) return nullptr;
  if (folder->VirtualType() == FSInfoVirtualType::ProviderDomains) {
    const TString name = folder->ObjectIdentifier();
    if (Store store = fStores.Find(name)) return store;
    return fStores.Enter(name, MakeStore(nullptr, false, false));
  }

  // All folders whose identifier is unknown would share one store.
  const uint64_t identifier = folder->GetObjectIdentifier();
  if (identifier == 0) return nullptr;
  if (Store store = fStores.Find(identifier)) return store;
  if (!create || !fRootInfo) return nullptr;

  const auto item = std::make_shared<TQkURLInfo>();
  if (item->Initialize(folder->QkURL().get(), true, false) != 0) return nullptr;
  // Another folder may have the path by now. Its store must not be filed under this one.
  if (item->GetObjectIdentifier() != identifier) return nullptr;
  const Store store = MakeStore(item, MayHavePersistentStores(), fTraits.fIsLocal);
  if (store) store->IsInPackage();  // found out now, not in the middle of a flush
  return fStores.Enter(identifier, store);
}

void TFSVolumeInfo::MapExtendedPropertyStore(const IItemRecord::Ptr& folder, Store store) {
  const uint64_t identifier = folder->GetObjectIdentifier();
  if (identifier == 0) return;
  // A flush may hold the old store and not be done. The folder's next store reads the file.
  if (const Store old = fStores.Replace(identifier, std::move(store))) old->FlushChanges();
}

void TFSVolumeInfo::RemoveProperties(uint64_t folderID, const TString& name) {
  if (const Store store = fStores.Find(folderID)) store->RemovePropertiesForName(name);
}

// -- Flushing

void TFSVolumeInfo::Flush(bool force) {
  std::vector<Store> stores;
  CopyDirtyStores(force, &stores);
  Write(stores);
}

void TFSVolumeInfo::FlushVolumes(bool force) {
  const std::chrono::seconds patience = force ? kPatienceWhenForced : kPatienceWithServers;
  std::vector<Ptr> volumes = CopyVolumeInfos();
  std::ranges::partition(volumes, [](const Ptr& volume) { return volume->fTraits.fIsLocal; });
  for (const Ptr& volume : volumes) {
    std::vector<Store> stores;
    volume->CopyDirtyStores(force, &stores);
    const dispatch_queue_t queue = stores.empty() ? nullptr : volume->GetSynchingRuvoQueue();
    if (queue && IsOnSilentServer(volume->GetMountPoint().Utf8(), patience)) {
      // They are written when the server is back.
      queue->async([stores = std::move(stores)] { ExceptionSafeBlock([&] { Write(stores); }); });
    } else {
      Write(stores);
    }
  }
}

void TFSVolumeInfo::CopyDirtyStores(bool force, std::vector<Store>* out) {
  if (!out || !ClaimFlush(force)) return;
  const bool isPersistent = fRootInfo && HasPersistentStores();
  for (const Store& store : fStores.All()) {
    if (!store->IsDirty()) continue;
    if (isPersistent && !store->IsInPackage()) {
      out->push_back(store);
    } else {
      store->SetClean();
    }
  }
}

// Whether to flush now. If not, a timer sees to it.
bool TFSVolumeInfo::ClaimFlush(bool force) {
  std::unique_lock guard(fLock);
  const uint64_t now = TTime::MicrosecondsSinceStartup();
  const bool isDue = force || !fLastFlushTime || now - *fLastFlushTime > kFlushInterval;
  if (isDue || IsVirtual()) fLastFlushTime = now;
  guard.unlock();
  if (!isDue && !IsVirtual()) SetTimerToHandleFlushRequest(fIdentity, now + kFlushInterval);
  return isDue;
}

void TFSVolumeInfo::SetTimerToHandleFlushRequest(ROSPVolumeID volume, uint64_t deadline) {
  const Ptr record = VolumeInfoFor(volume);
  if (record && record->fThreads.sync && !record->fIsFlushTimerArmed.exchange(true))
    TVolumeSyncThread::ScheduleVolumeFlush(record->fThreads.sync, volume, deadline);
}

// The mark goes first. An edit that has relied on this timer is then written, or gets another timer
// when a forced flush has come between; any later edit arms its own.
void TFSVolumeInfo::HandleFlushRequest(ROSPVolumeID volume) {
  const Ptr record = VolumeInfoFor(volume);
  if (!record) return;
  record->fIsFlushTimerArmed = false;
  record->Flush(false);
}

void TFSVolumeInfo::FlushPropertyStores() {
  Write(fStores.TakeThoseOfFolders());
}

void TFSVolumeInfo::LowLevelFlush() const {
  const TRef<QkURLRef> root = CurrentRoot();
  OpenFile folder;
  if (root && Files::OpenFolder(*root->path(), Files::Links::RefuseLast, folder) == kNoError)
    Files::SyncVolume(folder.descriptor());
}
