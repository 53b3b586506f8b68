// From an alias file or a symlink to the record of its target.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/NewFileCoordinator.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/ClippingKinds.h"
#include "fsinfo/changes/VirtualAliases.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/files/RealPath.h"
#include "platform/items/AliasFile.h"

namespace {

constexpr int kLongestChain = 10;  // of aliases; it also ends those that lead in a circle
constexpr uint8_t kProviderResolveFlags = 1;

int32_t Bind(TFSInfo& record, QkURLRef url) {
  return record.initialize(url, XjProperties::Fetch);
}

int32_t ResolveSymlink(QkURLRef link, TFSInfo& target) {
  const TString path = link->path();
  std::string real;
  const ErrorNumber error = Files::RealPath(path.Str(), real);
  if (error == kNoError) return target.Initialize(real.c_str());

  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "realpath error: %{public}@: %{public}@", SanitizedPath(path),
               ZvError::withPOSIX(error, nullptr));
  }
  if (error != kEDEADLK) return kStatusNoPath;
  const auto [url, status] = MyYBResolveSymlink(link, kProviderResolveFlags);
  return status != kStatusOK ? status : Bind(target, url.get());
}

int32_t FollowSymlink(const TFSInfo& link, TFSInfo& target) {
  const int32_t status = ResolveSymlink(link.QkURL().get(), target);
  link.Set(RecordFlag::kTargetIsContainer, status == kStatusOK && target.IsContainer());
  link.Set(RecordFlag::kTargetUnknown, false);
  return status;
}

// Waits for contents that are elsewhere. `file` is then the URL that they have arrived at.
TRef<ZvData*> ReadBookmark(const TFSInfo& alias, TRef<QkURLRef>& file) {
  // A new URL, because writing the alias clears its values, and the record's must stay.
  file = QkURLCreateFilePathURL(alias.QkURL().get());
  if (alias.Has(RecordFlag::kPlaceholder) || alias.IsDataless()) {
    const TRef<QkErrorRef> error = NewFileCoordinator()->coordinateReadingWithinLimit(
        alias.QkURL().get(), [&](QkURLRef url) { file = url; });
    if (error) return nullptr;
  }
  return QkURLCreateBookmarkDataFromFile(file.get());
}

bool SaysVolumeIsRemote(QkDataRef bookmark) {
  return QkURLCopyResourcePropertyForKeyFromBookmarkData(kQkURLVolumeIsLocalKey, bookmark).get() ==
         kQkBooleanFalse;
}

// Null when the alias leads nowhere. Resolving never asks the user, so it cannot be cancelled.
TRef<ZvURL*> ResolveAliasFile(const TFSInfo& alias, bool localOnly) {
  if (localOnly && !alias.IsLocalVolume()) return nullptr;
  TRef<QkURLRef> file;
  const TRef<ZvData*> bookmark = ReadBookmark(alias, file);
  if (!bookmark || (localOnly && SaysVolumeIsRemote(bookmark.get()))) return nullptr;

  TRef<ZvURL*> target;
  bool isStale = false;
  if (QkURLCreateByResolvingBookmarkData(bookmark.get(), file.get(), target, isStale))
    return nullptr;
  // An alias that may not be written has led to its target all the same.
  if (TRef<ZvData*> fresh; isStale && !QkURLCreateBookmarkData(target.get(), file.get(), fresh))
    QkURLWriteBookmarkDataToFile(fresh.get(), file.get());
  return target;
}

int32_t FollowAliasFile(const TFSInfo& alias, NodeRequestOptions options, TFSInfo& target) {
  const TRef<ZvURL*> url = ResolveAliasFile(alias, HasAny(options, kLocalVolumesOnly));
  if (!url) return kStatusNoTarget;
  if (url->isFileURL()) return Bind(target, url.get());

  // LATER(network browsers): unless only local volumes count, the record of HqNodeFromURL.
  if (IsNetworkScheme(url->scheme())) return kStatusNoTarget;
  // The system has no service that connects to a server and mounts its share.
  return HasAny(options, kMayInteract) ? kStatusNotSupported : kStatusCancelled;
}

int32_t FollowAliasOrSymlinkDeep(const TFSInfo& first, NodeRequestOptions options,
                                 TFSInfo::Ptr& target) {
  if (!first.IsAlias() || first.IsVirtual()) return kStatusNoItem;
  TFSInfo::Ptr last;
  for (int hop = 0; hop < kLongestChain; ++hop) {
    const TFSInfo& alias = last ? *last : first;
    const auto next = std::make_shared<TFSInfo>();
    if (const int32_t status = alias.IsSymlink() ? FollowSymlink(alias, *next)
                                                 : FollowAliasFile(alias, options, *next))
      return status;
    if (alias.IsSymlink() || !next->IsAlias() || !HasAny(options, kFollowDeeply)) {
      target = next;
      return kStatusOK;
    }
    last = next;
  }
  return kStatusNoTarget;
}

}  // namespace

int32_t TFSInfo::FollowAlias(NodeRequestOptions options, Ptr& target) const {
  InitializeIfQueryHit();
  if (!QkURL()) return FollowVirtualAlias(*this, options, target);
  if (!IsQueryHit()) return FollowAliasOrSymlinkDeep(*this, options, target);

  // Not by its path: another item may stand there by now, and be deleted in the hit's place.
  const auto item = std::make_shared<TFSInfo>();
  const TRef<QkURLRef> fresh = CreateQkURLRef();
  const int32_t status = fresh ? Bind(*item, fresh.get()) : kStatusNotFound;
  if (status == kStatusOK) target = item;
  return status;
}
