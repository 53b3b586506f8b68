#include "fsaccess/volumes/VolumeSyncThread.h"

#include "foundation/Activity.h"
#include "foundation/Redaction.h"
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/objects/Format.h"

namespace {

std::string Label(const char* name, const TFSVolumeInfo& volume, bool isOnBootDevice = false) {
  const TRef<QkURLRef> root = volume.RootInfo() ? volume.RootInfo()->QkURL() : nullptr;
  return FormatText("%s: vRefNum = %d%s '%s'",
                    {name, volume.VRefNum(), isOnBootDevice ? " (boot)" : "",
                     SanitizedPath(root ? TString(root->path()) : TString())->utf8()});
}

std::chrono::microseconds TimeUntil(uint64_t deadline) {
  const uint64_t now = TTime::MicrosecondsSinceStartup();
  return std::chrono::microseconds(deadline > now ? deadline - now : 0);
}

}  // namespace

TVolumeSyncThread::TVolumeSyncThread(const TFSVolumeInfo* volume, const char* name)
    : fQueue(DedicatedQueue(volume->VirtualType())) {
  if (!fQueue) fQueue = DispatchQueue::make(Label(name, *volume, volume->Traits().fOnBootDevice));
}

void TVolumeSyncThread::ScheduleVolumeFlush(const std::shared_ptr<TVolumeSyncThread>& thread,
                                            ROSPVolumeID volume, uint64_t deadline) {
  thread->fQueue->after(TimeUntil(deadline), [volume] {
    ExceptionSafeBlock([&] { TFSVolumeInfo::HandleFlushRequest(volume); });
  });
}

dispatch_queue_t TVolumeSyncThread::DedicatedQueue(FSInfoVirtualType type) {
  static DispatchQueue* const tags = DispatchQueue::make("TagsSharedListQueue").detach();
  static DispatchQueue* const cloud = DispatchQueue::make("Cloud Containers").detach();
  static DispatchQueue* const providers = DispatchQueue::make("YBitems").detach();
  static DispatchQueue* const nearby = DispatchQueue::make("NetworkNearbyQueue").detach();
  static DispatchQueue* const remoteDisks = DispatchQueue::make("NetworkRemoteDiskQueue").detach();
  static DispatchQueue* const peers = DispatchQueue::make("SkimletQueue").detach();

  using enum FSInfoVirtualType;
  switch (type) {
    case Tag:
    case AllTags:
      return tags;
    case AllCloudAccounts:
    case AllCloudLibraries:
    case AllDataSeparatedCloudLibraries:
    case CloudLibrariesInBackup:
      return cloud;
    case ProviderDomains:
    case ProviderDomain:
      return providers;
    case NetworkNearby:
    case NetworkSidebar:
      return nearby;
    case NetworkRemoteDisk:
      return remoteDisks;
    case PeerSharing:
      return peers;
    default:
      return nullptr;
  }
}

TFolderSizingThread::TFolderSizingThread(const TFSVolumeInfo* volume)
    : fSlowQueue(
          DispatchQueue::make(Label("Slow TFolderSizingThread::GetFolderSizingQueue", *volume),
                              DispatchQueue::Priority::Background)),
      fFastQueue(
          DispatchQueue::make(Label("Fast TFolderSizingThread::GetFolderSizingQueue", *volume))) {}

void TFolderSizingThread::PostFolderSizingTaskRequest(Block request) const {
  fFastQueue->async([request = std::move(request)] { ExceptionSafeBlock(request); });
}

void TFolderSizingThread::SetTimerToDispatchResizeRequest(Block request, uint64_t fireTime) const {
  fFastQueue->after(TimeUntil(fireTime),
                    [request = std::move(request)] { ExceptionSafeBlock(request); });
}
