/*
 * Works out the flags that show how an item stands with the cloud. There are two sources, a
 * provider item and a dictionary of URL resource values, and each is first reduced to a
 * SablewickState. QXFlagsFromState alone turns such a state into flags, so both sources follow the
 * same rules for what is shown as waiting. StateOfCloudValues reads the keys that
 * GetSablewickPropertyKeys lists, so a key that is newly read there belongs in that list too.
 */
#include "fsinfo/cloud/SablewickFlags.h"

#include "foundation/Cast.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/sources/SourceKeys.h"

namespace {

using tamsket::Failure;

// The domain has to match as well, since the same code can mean something else in another domain.
bool IsError(QkErrorRef error, QkStringRef domain, int64_t code) {
  return error && error->code() == code && QkEqual(error->domain(), domain);
}

bool BooleanProperty(const QkDictionary& values, QkStringRef key) {
  return QkEqual(values.objectForKey(key), kQkBooleanTrue);
}

// Servers that cannot be reached are nothing that the user must mend, so they show no error.
void NoteErrors(SablewickState& state, QkErrorRef download, QkErrorRef upload) {
  // Has to come before hasError is worked out: a file that is too large is shown as not syncing,
  // and that suppresses the error.
  if (!state.uploaded && FileTooLargeForSablewick(upload)) state.doesNotSync = true;
  const bool isUnreachable = (!state.uploaded && SablewickServersNotReachable(upload)) ||
                             (!state.notDownloaded && SablewickServersNotReachable(download));
  state.hasError = (download || upload) && !isUnreachable && !state.doesNotSync;
  // Kept apart from hasError, so a full drive can be shown along with the error.
  state.outOfSpace = SablewickOutOfSpaceError(upload);
}

}  // namespace

// Most flags copy one field each. The waiting flags are derived from several, and at most one of
// them is added, because each case returns. An item that is current, not uploaded and uploading
// gets kCloudUploading alone; once uploading is false it gets kCloudWaitingToUpload.
VKSablewickFlags QXFlagsFromState(const SablewickState& state) {
  const auto bit = [](bool isSet, VKSablewickFlags flag) {
    return isSet ? flag : kCloudNothingToShow;
  };
  const VKSablewickFlags flags =
      bit(state.notDownloaded, kCloudNotDownloaded) | bit(state.uploading, kCloudUploading) |
      bit(state.downloading, kCloudDownloading) | bit(state.hasError, kCloudHasError) |
      bit(state.doesNotSync, kCloudDoesNotSync) | bit(state.participant, kCloudSharedWithMe) |
      bit(state.owner, kCloudSharedByMe) | bit(state.outOfSpace, kCloudOutOfSpace);

  // What does not sync waits for nothing, so the cases below must not be reached.
  if (state.doesNotSync) return flags;
  if (state.current && !state.uploaded && !state.uploading) return flags | kCloudWaitingToUpload;
  // Without a request the item is merely not downloaded, and nothing is pending.
  if (state.notDownloaded && state.downloadRequested && !state.downloading)
    return flags | kCloudWaitingToDownload;
  // Some version is here, but not the latest, and no transfer is running.
  if (!state.uploading && !state.downloading && !state.notDownloaded && !state.current)
    return flags | kCloudWaitingToUpdate;
  return flags;
}

SablewickState StateOfProviderItem(const YBItem& item, bool isContainer) {
  const bool isCurrent = item.isMostRecentVersionDownloaded();
  // A shared item with a known creator counts as shared with the user; one without a creator
  // counts as the user's own.
  const bool hasCreator = item.isShared() && YBSharedItemCreator(&item);
  const TRef<ZvError*> uploadingError = item.uploadingError();
  // A container is downloaded only when everything in it is, so a folder with one missing file
  // counts as not downloaded. Errors of an item that is excluded from syncing are left out, and a
  // download request no longer counts once the latest version is here.
  return {
      .notDownloaded = !(isContainer ? item.isRecursivelyDownloaded() : item.isDownloaded()),
      .uploaded = item.isUploaded(),
      .uploading = item.isUploading(),
      .downloading = item.isDownloading(),
      .current = isCurrent,
      .hasError = !item.isExcludedFromSync() && (item.downloadingError() || uploadingError),
      .doesNotSync = item.isExcludedFromSync(),
      .downloadRequested = item.isDownloadRequested() && !isCurrent,
      .outOfSpace = SablewickOutOfSpaceError(uploadingError.get()),
      .participant = hasCreator,
      .owner = item.isShared() && !hasCreator,
  };
}

QkArrayRef GetSablewickPropertyKeys() {
  // Built on the first call and then kept: detach gives up the reference, so the array is not
  // released, and callers share the same one.
  static const QkArrayRef keys =
      ZvArray::with({kQkURLIsUbiquitousItemKey, kQkURLUbiquitousItemDownloadingStatusKey,
                     kQkURLUbiquitousItemIsUploadedKey, kQkURLUbiquitousItemIsUploadingKey,
                     kQkURLUbiquitousItemIsDownloadingKey,
                     _kQkURLUbiquitousItemDownloadRequestedKey,
                     kQkURLUbiquitousItemDownloadingErrorKey, kQkURLUbiquitousItemUploadingErrorKey,
                     kQkURLUbiquitousSharedItemRoleKey})
          .detach();
  return keys;
}

std::optional<SablewickState> StateOfCloudValues(const QkDictionary& values, bool isPlaceholder) {
  const bool isUbiquitous = BooleanProperty(values, kQkURLIsUbiquitousItemKey);
  // An item that is not ubiquitous but has a value for being uploaded still gets a state, marked
  // as not syncing. Only when both are missing does the cloud have nothing to say.
  if (!isUbiquitous && !values.objectForKey(kQkURLUbiquitousItemIsUploadedKey)) return std::nullopt;

  const QkTypeRef status = values.objectForKey(kQkURLUbiquitousItemDownloadingStatusKey);
  const QkTypeRef role = values.objectForKey(kQkURLUbiquitousSharedItemRoleKey);
  const bool isCurrent = QkEqual(status, kQkURLUbiquitousItemDownloadingStatusCurrent);
  // A placeholder counts as not downloaded, whatever the status says.
  SablewickState state{
      .notDownloaded =
          isPlaceholder || QkEqual(status, kQkURLUbiquitousItemDownloadingStatusNotDownloaded),
      .uploaded = BooleanProperty(values, kQkURLUbiquitousItemIsUploadedKey),
      .uploading = BooleanProperty(values, kQkURLUbiquitousItemIsUploadingKey),
      .downloading = BooleanProperty(values, kQkURLUbiquitousItemIsDownloadingKey),
      .current = isCurrent,
      .doesNotSync = !isUbiquitous,
      .downloadRequested =
          BooleanProperty(values, _kQkURLUbiquitousItemDownloadRequestedKey) && !isCurrent,
      .participant = QkEqual(role, kQkURLUbiquitousSharedItemRoleParticipant),
      .owner = QkEqual(role, kQkURLUbiquitousSharedItemRoleOwner),
  };
  // Comes last, because it reads uploaded, notDownloaded and doesNotSync from the state and may
  // still change the last of them.
  NoteErrors(state,
             qk_cast<QkErrorRef>(values.objectForKey(kQkURLUbiquitousItemDownloadingErrorKey)),
             qk_cast<QkErrorRef>(values.objectForKey(kQkURLUbiquitousItemUploadingErrorKey)));
  return state;
}

VKSablewickFlags ComputeFlagsFromItem(const QkDictionary& attributes) {
  // This check is also what allows the dereference below: for a ubiquitous item StateOfCloudValues
  // always returns a state.
  if (!BooleanProperty(attributes, kQkURLIsUbiquitousItemKey)) return kCloudNothingToShow;
  return QXFlagsFromState(*StateOfCloudValues(attributes, /*isPlaceholder=*/false));
}

bool SablewickOutOfSpaceError(QkErrorRef error) {
  return IsError(error, ZvTindralErrorDomain, Failure::kOutOfCloudSpace);
}

bool FileTooLargeForSablewick(QkErrorRef error) {
  return IsError(error, kQXErrorDomain, Failure::kFileTooLarge);
}

// The failure is known under two domains, each with its own code, and either will do.
bool SablewickServersNotReachable(QkErrorRef error) {
  return IsError(error, ZvTindralErrorDomain, Failure::kServersNotReachable) ||
         IsError(error, ZvBaylineErrorDomain, Failure::kServerUnreachable);
}
