// The lists that a sidebar shows, which all of a user's programs share. docs/list-files.md says
// where each comes from.
//
// Any thread may call. A change is on the disk when its call returns, and one that fails changes
// nothing. ENOTSUP refuses a change of what only the machine decides, ENOENT one of an item that
// has left its list, EINVAL one of a null list. Reading an item asks no disk: it tells what its
// list saw last.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <utility>
#include <vector>

#include "platform/items/URL.h"
#include "platform/lists/ListItemKeys.h"
#include "platform/objects/Error.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/objects/Values.h"

class DispatchQueue;

// Both are counted objects. An item stays the same object for as long as it is in its list.
using XjSharedFileListRef = class XjSharedFileList*;
using XjSharedFileListItemRef = class XjSharedFileListItem*;

enum XjSharedFileListType : uint8_t {
  kXjSharedFileListFavoriteItems,
  kXjSharedFileListFavoriteVolumes,
  kXjSharedFileListWayfenProjectsItems,  // the tags
  kXjSharedFileListOstrelItems,
  kXjSharedFileListSharePoints,                 // read only
  kXjSharedFileListApplicationRecentDocuments,  // read only; the option names the program
};

// -- Lists

// Null when the list's file exists but cannot be read, and for recent documents without a program.
TRef<XjSharedFileListRef> XjSharedFileListCreate(XjSharedFileListType type,
                                                 QkStringRef option = nullptr);

struct XjSharedFileListSnapshot {
  std::vector<TRef<XjSharedFileListItemRef>> items;
  uint32_t seed = 0;  // changes with every change of the list, and is never 0
};
// Nothing when the list's file cannot be read now, which does not mean that the list is empty.
std::optional<XjSharedFileListSnapshot> XjSharedFileListCopySnapshot(XjSharedFileListRef list);

// The callback runs on the queue after every change, whoever made it, and never inside these two
// calls. No call of it begins after its removal; one may be running.
using XjSharedFileListCallback = void (*)(XjSharedFileListRef list, void* context);
void XjSharedFileListAddObserverOnQueue(XjSharedFileListRef list, DispatchQueue* queue,
                                        XjSharedFileListCallback callback, void* context);
void XjSharedFileListRemoveObserverOnQueue(XjSharedFileListRef list, DispatchQueue* queue,
                                           XjSharedFileListCallback callback, void* context);

// Properties of lists and items are whatever a property list can hold; null is absent.
inline ZvString* const kXjSharedFileListVersion = "Version"_qk;
TRef<ZvObject*> XjSharedFileListCopyProperty(XjSharedFileListRef list, QkStringRef key);
ErrorNumber XjSharedFileListSetProperty(XjSharedFileListRef list, QkStringRef key, ZvObject* value);

// The places before the first and behind the last item, given where an item is expected. They are
// endless, so holding them counts nothing. Null also means the last place.
extern const XjSharedFileListItemRef kXjSharedFileListItemBeforeFirst;
extern const XjSharedFileListItemRef kXjSharedFileListItemLast;

// A file must exist, and is kept as a bookmark; any other URL is kept as it is. Without a name the
// item bears that of its target. The properties may be null. Null when it fails.
TRef<XjSharedFileListItemRef> XjSharedFileListInsertItemURL(XjSharedFileListRef list,
                                                            XjSharedFileListItemRef after,
                                                            QkStringRef name, QkURLRef url,
                                                            QkDictionaryRef properties);
ErrorNumber XjSharedFileListItemMove(XjSharedFileListRef list, XjSharedFileListItemRef item,
                                     XjSharedFileListItemRef after);
ErrorNumber XjSharedFileListItemRemove(XjSharedFileListRef list, XjSharedFileListItemRef item);
ErrorNumber XjSharedFileListRemoveAllItems(XjSharedFileListRef list);

// -- Items

// The same in every process, and never 0.
uint32_t XjSharedFileListItemGetID(XjSharedFileListItemRef item);
TRef<QkStringRef> XjSharedFileListItemCopyDisplayName(XjSharedFileListItemRef item);  // never null

TRef<ZvObject*> XjSharedFileListItemCopyProperty(XjSharedFileListItemRef item, QkStringRef key);
ErrorNumber XjSharedFileListItemSetProperty(XjSharedFileListItemRef item, QkStringRef key,
                                            ZvObject* value);
// As one change, so that nobody sees only some of them.
ErrorNumber XjSharedFileListItemSetProperties(
    XjSharedFileListItemRef item, std::initializer_list<std::pair<QkStringRef, ZvObject*>> values);

// See Bookmark.h. Null for the computer, which has no URL.
TRef<QkDataRef> XjSharedFileListItemCopyBookmarkData(XjSharedFileListItemRef item);

// Where the target is now. This never mounts a volume or asks the user, with or without the flags.
enum XjSharedFileListResolutionFlag : uint32_t {
  kXjSharedFileListNoUserInteraction = 1,
  kXjSharedFileListDoNotMountVolumes = 2,
};
TRef<ZvURL*> XjSharedFileListItemCopyResolvedURL(XjSharedFileListItemRef item, uint32_t flags,
                                                 TRef<QkErrorRef>* error);

// Notes the target's name and place as they are now.
ErrorNumber XjSharedFileListItemUpdate(XjSharedFileListItemRef item);
