// Where a volume keeps what is thrown away.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/objects/Error.h"
#include "platform/system/TrashFolder.h"

TString TFSVolumeInfo::TrashPath(bool create) const {
  std::unique_lock guard(fLock);
  // The owner of ".Trashes" can put a folder of his own in the place of ours at any time.
  if (fTrashPath && !create) return *fTrashPath;
  const bool isOfAnUpdate = fMountPoint.BeginsWith("/System/Volumes/Update/"_qk);
  guard.unlock();
  const TRef<QkURLRef> root = CurrentRoot();
  if (!root || isOfAnUpdate) return {};

  TRef<ZvURL*> trash;
  const ErrorNumber error =
      FindTrashFolder(VRefNum(), create ? IfMissing::Make : IfMissing::Fail, trash);
  const TString path = trash ? trash->path() : nullptr;
  if (!error && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Debug, "%{public}s volume trash: %{public}@",
               create ? "Created" : "Found", SanitizedPath(path));
  } else if (error != kEROFS && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "Failed to %{public}s trash on volume: %{public}@. error: %{public}@",
               create ? "create" : "get", SanitizedURL(root.get()),
               ZvError::withPOSIX(error, nullptr));
  }

  const bool mayComeLater = error && error != kEROFS && !create;
  guard.lock();
  if (!mayComeLater) fTrashPath = path;
  return path;
}
