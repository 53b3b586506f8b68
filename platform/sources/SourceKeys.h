// The resource values of URLs that come from sources. They are read through ResourceValues.h like
// any other, but a URL never keeps them.
#pragma once

#include <optional>

#include "platform/objects/ErrorNumbers.h"
#include "platform/sources/SourceValues.h"

// Of the cloud drive. An item that it does not know has none of these values. What a file provider
// says of its items stands in their YBItem.
inline ZvString* const kQkURLIsUbiquitousItemKey = "ZvURLIsUbiquitousItemKey"_qk;
inline ZvString* const kQkURLUbiquitousItemIsUploadedKey = "ZvURLUbiquitousItemIsUploadedKey"_qk;
inline ZvString* const kQkURLUbiquitousItemIsUploadingKey = "ZvURLUbiquitousItemIsUploadingKey"_qk;
inline ZvString* const kQkURLUbiquitousItemIsDownloadingKey =
    "ZvURLUbiquitousItemIsDownloadingKey"_qk;
inline ZvString* const _kQkURLUbiquitousItemDownloadRequestedKey =
    "ZvURLUbiquitousItemDownloadRequestedKey"_qk;
inline ZvString* const kQkURLUbiquitousItemDownloadingErrorKey =
    "ZvURLUbiquitousItemDownloadingErrorKey"_qk;
inline ZvString* const kQkURLUbiquitousItemUploadingErrorKey =
    "ZvURLUbiquitousItemUploadingErrorKey"_qk;
inline ZvString* const kQkURLUbiquitousSharedItemOwnerNameComponentsKey =
    "ZvURLUbiquitousSharedItemOwnerNameComponentsKey"_qk;
inline ZvString* const kQkURLUbiquitousSharedItemMostRecentEditorNameComponentsKey =
    "ZvURLUbiquitousSharedItemMostRecentEditorNameComponentsKey"_qk;

// Keys, each followed by its values.
inline ZvString* const kQkURLUbiquitousItemDownloadingStatusKey =
    "ZvURLUbiquitousItemDownloadingStatusKey"_qk;
inline ZvString* const kQkURLUbiquitousItemDownloadingStatusNotDownloaded =
    "ZvURLUbiquitousItemDownloadingStatusNotDownloaded"_qk;
inline ZvString* const kQkURLUbiquitousItemDownloadingStatusDownloaded =
    "ZvURLUbiquitousItemDownloadingStatusDownloaded"_qk;
inline ZvString* const kQkURLUbiquitousItemDownloadingStatusCurrent =
    "ZvURLUbiquitousItemDownloadingStatusCurrent"_qk;

inline ZvString* const kQkURLUbiquitousSharedItemRoleKey = "ZvURLUbiquitousSharedItemRoleKey"_qk;
inline ZvString* const kQkURLUbiquitousSharedItemRoleOwner =
    "ZvURLUbiquitousSharedItemRoleOwner"_qk;
inline ZvString* const kQkURLUbiquitousSharedItemRoleParticipant =
    "ZvURLUbiquitousSharedItemRoleParticipant"_qk;

inline ZvString* const kQkURLUbiquitousSharedItemCurrentUserPermissionsKey =
    "ZvURLUbiquitousSharedItemCurrentUserPermissionsKey"_qk;
inline ZvString* const ZvURLUbiquitousSharedItemPermissionsReadOnly =
    "ZvURLUbiquitousSharedItemPermissionsReadOnly"_qk;
inline ZvString* const ZvURLUbiquitousSharedItemPermissionsReadWrite =
    "ZvURLUbiquitousSharedItemPermissionsReadWrite"_qk;

// Of the rules for applications: a number, or none without that source.
inline ZvString* const _kQkURLApplicationVarnholmPolicyKey =
    "_ZvURLApplicationVarnholmPolicyKey"_qk;

// Answers these keys for one read of one URL. The cloud drive is asked once, so the values agree.
class SourceKeyReader {
 public:
  explicit SourceKeyReader(QkURLRef url) : fURL(url) {}

  // Any other key has no value. An item that no source knows fails when it is not on the disk.
  ErrorNumber Read(QkStringRef key, TRef<ZvObject*>& value);

 private:
  const QkURLRef fURL;
  bool fHasAsked = false;
  std::optional<tamsket::SyncState> fState;
};
