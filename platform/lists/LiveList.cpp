/*
 * Keeps the latest contents of a source and one item object for each identifier, and brings both
 * up to date in reload. Snapshots, changes and the source's watch all lead there, on the list's
 * serial queue, so observers hear of a change whichever way it was noticed. Notices go out to the
 * observers' own queues.
 */
#include "platform/lists/LiveList.h"

#include <algorithm>
#include <mutex>
#include <utility>

ListEntry XjSharedFileListItem::entry() const {
  std::lock_guard guard(fLock);
  return fEntry;
}

void XjSharedFileListItem::setEntry(ListEntry entry) {
  std::lock_guard guard(fLock);
  // The old entry leaves in the parameter, which outlives the guard, so its objects are released
  // after the lock.
  std::swap(fEntry, entry);
}

bool XjSharedFileListItem::isEqual(QkTypeRef other) const {
  const auto* const item = dynamic_cast<const XjSharedFileListItem*>(other);
  // Items without a list equal only themselves. Otherwise the two places in a list, which share
  // the null list and the identifier 0, would be taken for one.
  return item == this || (item && fList && item->fList == fList && item->fID == fID);
}

XjSharedFileList::XjSharedFileList(std::unique_ptr<ListSource> source)
    : ZvObject(Lifetime::Endless),
      fQueue(DispatchQueue::make("SharedFileList")),
      fSource(std::move(source)) {}

std::optional<XjSharedFileListSnapshot> XjSharedFileList::snapshot() {
  std::optional<XjSharedFileListSnapshot> snapshot;
  fQueue->sync([&] {
    if (reload() != kNoError) return;
    snapshot = {.items = {}, .seed = fSeed};
    // The reading just made left an item for each entry, so at() finds them all.
    for (const ListEntry& entry : fContents.entries) snapshot->items.push_back(fItems.at(entry.id));
  });
  return snapshot;
}

TRef<ZvObject*> XjSharedFileList::property(QkStringRef key) {
  TRef<ZvObject*> value;
  fQueue->sync([&] { value = fContents.properties.get(key); });
  return value;
}

TRef<XjSharedFileListItemRef> XjSharedFileList::item(uint32_t id) {
  TRef<XjSharedFileListItemRef> item;
  fQueue->sync([&] {
    if (const auto found = fItems.find(id); found != fItems.end()) item = found->second;
  });
  return item;
}

ErrorNumber XjSharedFileList::change(const ListSource::Edit& edit) {
  ErrorNumber error = kNoError;
  fQueue->sync([&] {
    error = fSource->change(edit);
    // The contents are read again even after a failed change, and the caller gets the error of the
    // change, not of the reading. After a success, item() can find a new entry at once.
    reload();
  });
  return error;
}

void XjSharedFileList::addObserver(const Observer& observer) {
  fQueue->sync([&] {
    fRegistrations.push_back(std::shared_ptr<Registration>(new Registration{observer}));
    if (fRegistrations.size() > 1) return;
    fWatch = fSource->watch(fQueue.get(), [this] { reload(); });
    // The source may have changed while nobody watched it.
    fQueue->async([this] { reload(); });
  });
}

void XjSharedFileList::removeObserver(const Observer& observer) {
  fQueue->sync([&] {
    // The first equal registration goes, so an observer added twice must be removed twice. Its
    // flag also silences notices that are queued but have not begun.
    const auto found = std::ranges::find(fRegistrations, observer, &Registration::observer);
    if (found == fRegistrations.end()) return;
    (*found)->isRemoved = true;
    fRegistrations.erase(found);
    if (fRegistrations.empty()) fWatch.reset();
  });
}

ErrorNumber XjSharedFileList::reload() {
  ListContents contents;
  const ErrorNumber error = fSource->read(contents);
  // Whoever got no snapshot must hear when there is one again, even if it is the old one.
  const bool wasReadable = std::exchange(fIsReadable, error == kNoError);
  // The old contents and items stay in place, and property() and item() go on answering from them.
  if (error) return error;
  if (wasReadable && contents.seed == fContents.seed && contents.holdsTheSameAs(fContents))
    return kNoError;

  std::unordered_map<uint32_t, TRef<XjSharedFileListItemRef>> items;
  for (const ListEntry& entry : contents.entries) {
    // A known item moves to the new map with its new entry, so those who hold it see the change.
    // What is left in the old map has no entry any more; its holders keep the last one.
    if (auto known = fItems.extract(entry.id)) {
      known.mapped()->setEntry(entry);
      items.insert(std::move(known));
    } else {
      items[entry.id] = TAutoRef<XjSharedFileListItemRef>(new XjSharedFileListItem(this, entry));
    }
  }
  fItems = std::move(items);
  // The file's seed alone will not do: volumes come and go without it, and it may be deleted.
  fSeed = std::max(contents.seed, SeedAfter(fSeed));
  fContents = std::move(contents);
  notifyObservers();
  return kNoError;
}

void XjSharedFileList::notifyObservers() {
  for (const std::shared_ptr<Registration>& registration : fRegistrations) {
    // A direct call would run on fQueue, where a callback that asks for a snapshot would wait for
    // itself. The block shares the registration, which may be removed before it runs.
    registration->observer.queue->async([this, registration] {
      const Observer& observer = registration->observer;
      if (!registration->isRemoved) observer.callback(this, observer.context);
    });
  }
}
