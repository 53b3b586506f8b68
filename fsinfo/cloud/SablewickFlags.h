// The sync state of an item as one word, from whichever source describes it. Any thread may call.
#pragma once

#include "fsinfo/FSInfoOverflow.h"
#include "platform/objects/Error.h"

inline constexpr VKSablewickFlags kCloudShared = kCloudSharedWithMe | kCloudSharedByMe;

struct SablewickState {
  bool notDownloaded = false;
  bool uploaded = false;
  bool uploading = false;
  bool downloading = false;
  bool current = false;
  bool hasError = false;
  bool doesNotSync = false;
  bool downloadRequested = false;  // never of a current item
  bool outOfSpace = false;
  bool participant = false;
  bool owner = false;
};

VKSablewickFlags QXFlagsFromState(const SablewickState& state);

SablewickState StateOfProviderItem(const YBItem& item, bool isContainer);

// The keys of what the cloud drive says of a URL, and the state that their values describe. None
// for an item that the drive does not know.
QkArrayRef GetSablewickPropertyKeys();
std::optional<SablewickState> StateOfCloudValues(const QkDictionary& values, bool isPlaceholder);

// The flags of an item that a query of the cloud drive has found, from its values for those keys.
// LATER(cloud observers): its query's items hand their attributes to this.
VKSablewickFlags ComputeFlagsFromItem(const QkDictionary& attributes);

// Each is false for null.
bool SablewickOutOfSpaceError(QkErrorRef error);
bool FileTooLargeForSablewick(QkErrorRef error);
bool SablewickServersNotReachable(QkErrorRef error);
