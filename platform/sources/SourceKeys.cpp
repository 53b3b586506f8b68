/*
 * Reads the values of one URL that come from registered sources. The policy is asked of the
 * application rules directly, while a cloud key is looked up in a table whose functions each turn
 * the drive's SyncState into an object. The reader keeps that state between calls of Read.
 */
#include "platform/sources/SourceKeys.h"

#include <algorithm>
#include <array>

#include "platform/items/URLFacts.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

using State = const tamsket::SyncState&;
using Value = TRef<ZvObject*>;
using tamsket::ShareRole;

// Being downloaded is tested first, so an item that is current but not downloaded still gives
// NotDownloaded.
Value DownloadingStatus(State state) {
  if (!state.isDownloaded) return kQkURLUbiquitousItemDownloadingStatusNotDownloaded;
  return state.isCurrent ? kQkURLUbiquitousItemDownloadingStatusCurrent
                         : kQkURLUbiquitousItemDownloadingStatusDownloaded;
}

// An item that is not shared has no role, and any role other than Owner counts as participant.
Value Role(State state) {
  if (state.role == ShareRole::None) return nullptr;
  return state.role == ShareRole::Owner ? kQkURLUbiquitousSharedItemRoleOwner
                                        : kQkURLUbiquitousSharedItemRoleParticipant;
}

Value Permissions(State state) {
  if (state.role == ShareRole::None) return nullptr;
  return state.isReadOnlyShare ? ZvURLUbiquitousSharedItemPermissionsReadOnly
                               : ZvURLUbiquitousSharedItemPermissionsReadWrite;
}

// The flag is a template argument because CloudKey holds a plain function pointer, which cannot
// carry a captured member.
template <bool tamsket::SyncState::*flag>
Value Flag(State state) {
  return QkBooleanWith(state.*flag);
}

struct CloudKey {
  QkStringRef name;
  Value (*value)(State);
};

const CloudKey* CloudKeyNamed(QkStringRef name) {
  using tamsket::SyncState;
  static const auto keys = std::to_array<CloudKey>({
      // An item that is kept out of the drive still has an upload state.
      {kQkURLIsUbiquitousItemKey,
       [](State state) -> Value { return QkBooleanWith(!state.isExcludedFromSync); }},
      {kQkURLUbiquitousItemDownloadingStatusKey, DownloadingStatus},
      {kQkURLUbiquitousItemIsUploadedKey, Flag<&SyncState::isUploaded>},
      {kQkURLUbiquitousItemIsUploadingKey, Flag<&SyncState::isUploading>},
      {kQkURLUbiquitousItemIsDownloadingKey, Flag<&SyncState::isDownloading>},
      {_kQkURLUbiquitousItemDownloadRequestedKey, Flag<&SyncState::isDownloadRequested>},
      {kQkURLUbiquitousItemDownloadingErrorKey,
       [](State state) -> Value { return ErrorFrom(state.download.failure); }},
      {kQkURLUbiquitousItemUploadingErrorKey,
       [](State state) -> Value { return ErrorFrom(state.upload.failure); }},
      {kQkURLUbiquitousSharedItemRoleKey, Role},
      {kQkURLUbiquitousSharedItemCurrentUserPermissionsKey, Permissions},
      {kQkURLUbiquitousSharedItemOwnerNameComponentsKey,
       [](State state) -> Value { return NameComponentsFrom(state.owner); }},
      {kQkURLUbiquitousSharedItemMostRecentEditorNameComponentsKey,
       [](State state) -> Value { return NameComponentsFrom(state.editor); }},
  });
  const auto found =
      std::ranges::find_if(keys, [&](const CloudKey& key) { return QkEqual(key.name, name); });
  // The table is static, so the pointer stays valid after the return. Null means that the key is
  // not one of the cloud drive's.
  return found == keys.end() ? nullptr : &*found;
}

Value PolicyOf(QkURLRef url) {
  const auto& source = RegisteredSources().applicationRules;
  const std::optional<tamsket::Path> path = source ? PathForSource(url) : std::nullopt;
  // Without a source the path is none as well, so the source is never reached through null. If it
  // throws, the value is null.
  return path ? AskSource([&] { return ZvNumber::with(source->PolicyOf(*path)); }) : nullptr;
}

}  // namespace

ErrorNumber SourceKeyReader::Read(QkStringRef key, TRef<ZvObject*>& value) {
  // Also clears what the caller passed in, so an unknown key or a failure never leaves an old
  // value behind.
  value = QkEqual(key, _kQkURLApplicationVarnholmPolicyKey) ? PolicyOf(fURL) : nullptr;
  const CloudKey* const cloudKey = CloudKeyNamed(key);
  if (!cloudKey) return kNoError;
  // An empty state is an answer too. The separate flag keeps an item unknown to the drive from
  // being asked about again for each key.
  if (!std::exchange(fHasAsked, true)) fState = CloudStateOf(fURL);
  if (!fState) {
    ItemFacts facts;
    return KnowFacts(fURL, kStatusFacts, facts);
  }
  value = cloudKey->value(*fState);
  return kNoError;
}
