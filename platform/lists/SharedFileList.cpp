/*
 * Carries out the public calls on shared file lists and their items. A type of list is mapped to a
 * source, and one endless list is kept for each source and its arguments, so all callers in the
 * process share its items and observers. Edits run as blocks inside the list's change(), on the
 * newest contents; a block that returns an error leaves the stored list as it was. Questions about
 * an item are answered from the entry it holds, without reading the source.
 */
#include "platform/lists/SharedFileList.h"

#include <map>
#include <mutex>
#include <random>
#include <tuple>

#include "platform/items/Bookmark.h"
#include "platform/items/DisplayName.h"
#include "platform/items/URLFacts.h"
#include "platform/lists/DeviceList.h"
#include "platform/lists/ListFile.h"
#include "platform/lists/LiveList.h"
#include "platform/lists/RecentDocuments.h"
#include "platform/lists/RecentFiles.h"
#include "platform/lists/SambaShares.h"
#include "platform/system/BaseFolders.h"

namespace {

// Only the addresses of these two matter: they mark places and belong to no list. They are
// initialized at compile time, so they exist before any code runs.
constinit EndlessObject<XjSharedFileListItem> gBeforeFirst;
constinit EndlessObject<XjSharedFileListItem> gLast;

// One list for each place on the disk and the rest of its source's arguments.
template <class Source, class... Arguments>
XjSharedFileListRef ListOf(const Arguments&... arguments) {
  // Neither object is ever destroyed, so lists can still be asked for while the program exits.
  // Each kind of source has its own map, and equal paths of two kinds do not meet.
  static auto& lock = *new std::mutex;
  static auto& lists = *new std::map<std::vector<std::string>, XjSharedFileListRef>;
  std::lock_guard guard(lock);
  // The first request makes an empty slot, which is filled under the same lock, so two threads
  // that ask at once get one list.
  XjSharedFileListRef& list = lists[std::vector<std::string>{std::string(arguments)...}];
  if (!list) list = new XjSharedFileList(std::make_unique<Source>(arguments...));
  return list;
}

std::string PathOfList(const char* name) {
  return UserConfigurationFolder() + "/tamsket/" + name + ".plist";
}

XjSharedFileListRef ListOfType(XjSharedFileListType type, QkStringRef option) {
  switch (type) {
    case kXjSharedFileListFavoriteItems:
      return ListOf<ListFile>(PathOfList("FavoriteItems"));
    case kXjSharedFileListFavoriteVolumes:
      return ListOf<DeviceList>(PathOfList("FavoriteVolumes"));
    case kXjSharedFileListWayfenProjectsItems:
      return ListOf<ListFile>(PathOfList("ProjectsItems"));
    case kXjSharedFileListOstrelItems:
      return ListOf<ListFile>(PathOfList("OstrelItems"));
    case kXjSharedFileListSharePoints:
      return ListOf<SambaShares>(SambaShares::kSystemFolder);
    case kXjSharedFileListApplicationRecentDocuments:
      // Without a program there is nothing to list, and the caller gets null as for an unknown
      // type.
      if (!option) return nullptr;
      return ListOf<RecentDocuments>(RecentFiles::path(), std::string(option->utf8()));
  }
  return nullptr;
}

// Random, so that an item which somebody still holds is not taken for a later one, not even when
// the list's file was deleted in between.
uint32_t UnusedIdentifier(const ListContents& contents) {
  std::random_device random;
  for (;;) {
    const uint32_t id = random();
    // The two places in a list carry the identifier 0, so no entry may have it.
    if (id != 0 && !contents.has(id)) return id;
  }
}

ErrorNumber InsertAfter(XjSharedFileListItemRef anchor, ListEntry entry, ListContents& contents) {
  // A null anchor means the end, just as kXjSharedFileListItemLast does.
  auto place = contents.entries.end();
  if (anchor == kXjSharedFileListItemBeforeFirst) {
    place = contents.entries.begin();
  } else if (anchor && anchor != kXjSharedFileListItemLast) {
    place = contents.find(anchor->id());
    // The anchor may have been removed since the caller got it. The error then keeps the whole
    // edit from being stored.
    if (place == contents.entries.end()) return kENOENT;
    ++place;
  }
  contents.entries.insert(place, std::move(entry));
  return kNoError;
}

// Lets `edit` change the contents, given the place of an item in them.
template <class Edit>
ErrorNumber ChangeAtItem(XjSharedFileListRef list, XjSharedFileListItemRef item, const Edit& edit) {
  // This also turns away the two places, whose list is null.
  if (!list || !item || item->list() != list) return kEINVAL;
  return list->change([&](ListContents& contents) -> ErrorNumber {
    // The item is looked up again by its identifier, because the newest contents may have moved or
    // lost it since the caller's snapshot.
    const auto entry = contents.find(item->id());
    return entry != contents.entries.end() ? edit(contents, entry) : kENOENT;
  });
}

TRef<QkErrorRef> Resolve(const ListEntry& entry, TRef<ZvURL*>& url) {
  // An entry without a bookmark has no target to find.
  if (!entry.bookmark) return ErrorAbout(nullptr, kENOENT);
  bool isStale = false;
  return QkURLCreateByResolvingBookmarkData(entry.bookmark.get(), nullptr, url, isStale);
}

}  // namespace

const XjSharedFileListItemRef kXjSharedFileListItemBeforeFirst = &gBeforeFirst.value;
const XjSharedFileListItemRef kXjSharedFileListItemLast = &gLast.value;

TRef<XjSharedFileListRef> XjSharedFileListCreate(XjSharedFileListType type, QkStringRef option) {
  const XjSharedFileListRef list = ListOfType(type, option);
  // The list is read at once, so a caller gets null instead of a list that cannot be read. The
  // list itself is kept, and a later call tries again.
  return list && list->snapshot() ? list : nullptr;
}

std::optional<XjSharedFileListSnapshot> XjSharedFileListCopySnapshot(XjSharedFileListRef list) {
  return list ? list->snapshot() : std::nullopt;
}

void XjSharedFileListAddObserverOnQueue(XjSharedFileListRef list, DispatchQueue* queue,
                                        XjSharedFileListCallback callback, void* context) {
  list->addObserver({queue, callback, context});
}

void XjSharedFileListRemoveObserverOnQueue(XjSharedFileListRef list, DispatchQueue* queue,
                                           XjSharedFileListCallback callback, void* context) {
  list->removeObserver({queue, callback, context});
}

TRef<ZvObject*> XjSharedFileListCopyProperty(XjSharedFileListRef list, QkStringRef key) {
  return list ? list->property(key) : nullptr;
}

ErrorNumber XjSharedFileListSetProperty(XjSharedFileListRef list, QkStringRef key,
                                        ZvObject* value) {
  if (!list) return kEINVAL;
  return list->change([&](ListContents& contents) {
    contents.properties.set(key, value);
    return kNoError;
  });
}

TRef<XjSharedFileListItemRef> XjSharedFileListInsertItemURL(XjSharedFileListRef list,
                                                            XjSharedFileListItemRef after,
                                                            QkStringRef name, QkURLRef url,
                                                            QkDictionaryRef properties) {
  // The text of a file reference means nothing to another process.
  TRef<QkURLRef> target = url;
  if (url && url->isFileReferenceURL()) target = QkURLCreateFilePathURL(url);
  // An empty name counts as none, and the display name then comes from the target.
  ListEntry entry{.name = name && name->length() != 0 ? name : nullptr,
                  .properties = ListProperties(properties)};
  // The target is examined before the change begins, so the list's queue does not wait for it.
  if (!list || entry.setTarget(target.get()) != kNoError) return nullptr;

  const ErrorNumber error = list->change([&](ListContents& contents) {
    // The identifier can be chosen only here, where the newest contents are known. InsertAfter
    // gets a copy of the entry, so the identifier is still at hand for the lookup below.
    entry.id = UnusedIdentifier(contents);
    return InsertAfter(after, entry, contents);
  });
  // The change has read the list again, so the new item is normally there. It is null if that
  // reading failed or the entry has already gone.
  return error ? nullptr : list->item(entry.id);
}

ErrorNumber XjSharedFileListItemMove(XjSharedFileListRef list, XjSharedFileListItemRef item,
                                     XjSharedFileListItemRef after) {
  return ChangeAtItem(list, item, [&](ListContents& contents, auto place) {
    // An item that is to follow itself stays where it is. Without this check it would be erased
    // first and then not be found as the anchor.
    if (QkEqual(item, after)) return kNoError;
    ListEntry entry = std::move(*place);
    // The entry goes before the anchor is looked up, so the place is reckoned in the shortened
    // list: with A, B, C, moving A after C leaves B, C and then gives B, C, A. If the anchor is
    // missing, the error discards the erasure too.
    contents.entries.erase(place);
    return InsertAfter(after, std::move(entry), contents);
  });
}

ErrorNumber XjSharedFileListItemRemove(XjSharedFileListRef list, XjSharedFileListItemRef item) {
  return ChangeAtItem(list, item, [](ListContents& contents, auto place) {
    contents.entries.erase(place);
    return kNoError;
  });
}

ErrorNumber XjSharedFileListRemoveAllItems(XjSharedFileListRef list) {
  if (!list) return kEINVAL;
  return list->change([](ListContents& contents) {
    // The properties of the list itself stay.
    contents.entries.clear();
    return kNoError;
  });
}

uint32_t XjSharedFileListItemGetID(XjSharedFileListItemRef item) {
  return item->id();
}

TRef<QkStringRef> XjSharedFileListItemCopyDisplayName(XjSharedFileListItemRef item) {
  // One copy serves for both the name and the target's name, so they belong together even if the
  // list is read again meanwhile.
  const ListEntry entry = item->entry();
  if (entry.name) return entry.name;
  const auto* const targetName =
      dynamic_cast<QkStringRef>(entry.properties.get(kXjSharedFileListItemTargetName));
  // A target name that is missing or not a string gives an empty text, not null.
  if (!targetName) return ZvString::empty();
  return DisplayName(*targetName, /*hasHiddenExtension=*/false);
}

TRef<ZvObject*> XjSharedFileListItemCopyProperty(XjSharedFileListItemRef item, QkStringRef key) {
  // An item that has left its list still answers, from the last entry it had.
  return item->entry().properties.get(key);
}

ErrorNumber XjSharedFileListItemSetProperty(XjSharedFileListItemRef item, QkStringRef key,
                                            ZvObject* value) {
  return XjSharedFileListItemSetProperties(item, {{key, value}});
}

ErrorNumber XjSharedFileListItemSetProperties(
    XjSharedFileListItemRef item, std::initializer_list<std::pair<QkStringRef, ZvObject*>> values) {
  return ChangeAtItem(item->list(), item, [&](ListContents&, auto entry) {
    // All values go into one change, so they are stored together or not at all.
    for (const auto& [key, value] : values) entry->properties.set(key, value);
    return kNoError;
  });
}

TRef<QkDataRef> XjSharedFileListItemCopyBookmarkData(XjSharedFileListItemRef item) {
  return item->entry().bookmark;
}

TRef<ZvURL*> XjSharedFileListItemCopyResolvedURL(XjSharedFileListItemRef item, uint32_t,
                                                 TRef<QkErrorRef>* error) {
  TRef<ZvURL*> url;
  const TRef<QkErrorRef> failure = Resolve(item->entry(), url);
  // This is set on success as well, so an older error does not linger in the caller's variable.
  if (error) *error = failure;
  return url;
}

ErrorNumber XjSharedFileListItemUpdate(XjSharedFileListItemRef item) {
  const ListEntry before = item->entry();
  // Derived entries are made anew from the source at each reading, so reading the list is all the
  // update they need.
  if (before.isDerived) return item->list()->snapshot() ? kNoError : kEIO;

  // The target may lie on a slow server, so it is read before the list is locked.
  TRef<ZvURL*> url;
  if (const TRef<QkErrorRef> error = Resolve(before, url))
    return static_cast<ErrorNumber>(error->code());
  // This entry is not stored. It only gathers the new bookmark and the facts about the target, to
  // be copied into the real one.
  ListEntry target;
  if (const ErrorNumber error = target.setTarget(url.get())) return error;

  return ChangeAtItem(item->list(), item, [&](ListContents&, auto entry) {
    // The identifier, the name and any property that is not among the new facts stay as they are
    // in the newest contents, so a change made while the target was being read is not undone.
    entry->bookmark = target.bookmark;
    if (const QkDictionaryRef facts = target.properties.dictionary()) {
      for (const auto& [key, value] : *facts)
        entry->properties.set(static_cast<QkStringRef>(key.get()), value);
    }
    return kNoError;
  });
}
