/*
 * Answers questions about a file URL by asking the cloud drive, after turning a placeholder's name
 * into that of its item. LogicalPathOf does this first step for the queries and yields nothing
 * without a source, so they then give false, null or no state. Location is judged by comparing
 * paths with account roots and container folders, while sharing, creator and put-back details come
 * from one sync state. The functions that change something tell the source about a put-back or a
 * move.
 */
#include "platform/sources/CloudURLs.h"

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/items/Placeholder.h"
#include "platform/items/URLFacts.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

// None without a cloud drive, so that nothing is worked out for it.
std::optional<tamsket::Path> LogicalPathOf(QkURLRef url) {
  if (!RegisteredSources().cloudDrive) return std::nullopt;
  return PathForSource(qx_logicalURL(url).get());
}

}  // namespace

TRef<ZvString*> qx_containerID(QkURLRef url) {
  const std::optional<tamsket::Path> path = LogicalPathOf(url);
  if (!path) return nullptr;
  TRef<ZvString*> deepest;
  // The length of the best folder so far. Starting at 0 means that an empty folder path never
  // matches.
  size_t length = 0;
  for (const auto& account : QXAccountDescriptor::allLoggedInAccountDescriptors()) {
    for (const tamsket::Container& container : account->value().containers) {
      const std::optional<tamsket::Path>& folder = container.documentsPath;
      // Containers may be nested, and the longest folder wins in whatever order they come. For
      // /a/b/c, a container at /a/b replaces one at /a, but not the reverse. Of two equally long
      // ones the first stays.
      if (!folder || folder->size() <= length || !IsAtOrBelow(*path, *folder)) continue;
      deepest = ZvString::withFileName(container.identifier);
      length = folder->size();
    }
  }
  return deepest;
}

// Compares with the root of every account, data-separated ones included.
bool qx_isInMobileDocuments(QkURLRef url) {
  const std::optional<tamsket::Path> path = LogicalPathOf(url);
  return path && std::ranges::any_of(QXAccountDescriptor::allLoggedInAccountDescriptors(),
                                     [&](const auto& account) {
                                       return IsAtOrBelow(*path, account->value().root);
                                     });
}

// The second test is for container folders that lie outside all account roots. It runs only if the
// first fails.
bool qx_isInSyncedLocation(QkURLRef url) {
  return qx_isInMobileDocuments(url) || qx_containerID(url);
}

// By the name alone: what a placeholder file says of its item is never followed.
TRef<ZvURL*> qx_logicalURL(QkURLRef url) {
  const TRef<ZvURL*> same = static_cast<ZvURL*>(const_cast<QkURL*>(url));
  if (!_QkURLIsFileURL(url)) return same;
  const TRef<ZvString*> name = url->lastPathComponent();
  // A placeholder's name has one character in front and the suffix behind. With a suffix of 7
  // characters, a name of 20 would leave 12.
  const size_t added = 1 + kPlaceholderSuffix->length();
  // A name no longer than the two additions would leave nothing, so it counts as an ordinary one.
  if (!_QkURLIsPromiseName(name.get()) || name->length() <= added) return same;

  const std::string_view logical = name->utf8().substr(1, name->utf8().size() - added);
  // The rest goes into a path, so it must be a valid item name by itself. If not, the URL stays as
  // it is.
  if (!Files::IsItemName(std::string(logical))) return same;
  const TRef<ZvString*> folder = url->path()->deletingLastPathComponent();
  const TRef<ZvURL*> item =
      URLFrom(std::string(folder->utf8()).append("/").append(logical), /*isDirectory=*/false);
  // Falls back to the URL that was passed in, so callers need not handle a failed conversion.
  return item ? item : same;
}

std::optional<tamsket::SyncState> CloudStateOf(QkURLRef url) {
  const std::optional<tamsket::Path> path = LogicalPathOf(url);
  if (!path) return std::nullopt;
  // The source needs no test here: LogicalPathOf gives a path only when there is one.
  return AskSource([&] { return RegisteredSources().cloudDrive->StateOf(*path); });
}

// An unknown state counts as not shared.
bool qx_isTopLevelSharedItem(QkURLRef url) {
  const std::optional<tamsket::SyncState> state = CloudStateOf(url);
  return state && state->isTopLevelShare;
}

bool qx_isModifiedSinceShared(QkURLRef url) {
  const std::optional<tamsket::SyncState> state = CloudStateOf(url);
  return state && state->isModifiedSinceShared;
}

TRef<ZvPersonNameComponents*> qx_creatorNameComponents(QkURLRef url) {
  const std::optional<tamsket::SyncState> state = CloudStateOf(url);
  return state ? NameComponentsFrom(state->creator) : nullptr;
}

TRef<ZvURL*> qx_putBackURLForTrashedItemAtURL(QkURLRef url) {
  const std::optional<tamsket::SyncState> state = CloudStateOf(url);
  return state ? URLFrom(state->putBackPath, /*isDirectory=*/false) : nullptr;
}

void qx_setPutBackInfoOnItemAtURL(QkURLRef url) {
  const std::optional<tamsket::Path> path = LogicalPathOf(url);
  // Narrower than qx_isInSyncedLocation: a container folder outside the account roots is not
  // enough.
  if (!path || !qx_isInMobileDocuments(url)) return;
  AskSource([&] {
    RegisteredSources().cloudDrive->NotePutBack(*path);
    return true;
  });
}

bool qx_moveNeedsContents(QkURLRef from, QkURLRef to) {
  const std::optional<tamsket::Path> oldPath = LogicalPathOf(from);
  const std::optional<tamsket::Path> newPath = LogicalPathOf(to);
  // Only the old place has to be synced. The new one may lie anywhere that has a path.
  if (!oldPath || !newPath || !qx_isInSyncedLocation(from)) return false;
  return AskSource(
      [&] { return RegisteredSources().cloudDrive->MoveNeedsContents(*oldPath, *newPath); });
}

TRef<QkErrorRef> qx_movePromisedItemAtURL(QkURLRef from, QkURLRef to) {
  const auto& source = RegisteredSources().cloudDrive;
  // LogicalPathOf would also yield nothing without a source, but testing it first keeps "not
  // supported" apart from "invalid path".
  if (!source) return ErrorAbout(from, kENOTSUP);
  const std::optional<tamsket::Path> oldPath = LogicalPathOf(from);
  const std::optional<tamsket::Path> newPath = LogicalPathOf(to);
  if (!oldPath || !newPath) return ErrorAbout(from, kEINVAL);
  return ErrorFrom(source->MovePlaceholder(*oldPath, *newPath));
}
