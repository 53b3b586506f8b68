// The objects behind SharedFileList.h: a list that follows its source, and its items.
//
// A list does all its work on a serial queue of its own, so no lock is held while the disk is read,
// and an older reading never overtakes a newer one. Any thread may call.
#pragma once

#include <atomic>
#include <memory>
#include <unordered_map>

#include "platform/lists/ListSource.h"
#include "platform/lists/SharedFileList.h"
#include "platform/objects/UnfairLock.h"

class XjSharedFileListItem final : public ZvObject {
 public:
  // A place in any list, not an item.
  constexpr XjSharedFileListItem() : ZvObject(Lifetime::Endless) {}
  XjSharedFileListItem(XjSharedFileList* list, ListEntry entry)
      : fList(list), fID(entry.id), fEntry(std::move(entry)) {}

  XjSharedFileList* list() const { return fList; }
  uint32_t id() const { return fID; }
  ListEntry entry() const;
  void setEntry(ListEntry entry);

  // A volume that comes back is a new object, but the same item.
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override { return fID; }

 private:
  XjSharedFileList* const fList = nullptr;
  const uint32_t fID = 0;
  mutable UnfairLock fLock;
  ListEntry fEntry;  // guarded by fLock
};

// Lists are few and endless, so their items and blocks need not hold them.
class XjSharedFileList final : public ZvObject {
 public:
  struct Observer {
    TRef<DispatchQueue*> queue;
    XjSharedFileListCallback callback;
    void* context;
    bool operator==(const Observer&) const = default;
  };

  explicit XjSharedFileList(std::unique_ptr<ListSource> source);

  // Reads the source first, and fails when that does.
  std::optional<XjSharedFileListSnapshot> snapshot();
  // These two do not read it.
  TRef<ZvObject*> property(QkStringRef key);
  TRef<XjSharedFileListItemRef> item(uint32_t id);  // null when there is none

  ErrorNumber change(const ListSource::Edit& edit);

  void addObserver(const Observer& observer);
  void removeObserver(const Observer& observer);

 private:
  struct Registration {
    const Observer observer;
    std::atomic<bool> isRemoved = false;
  };

  ErrorNumber reload();
  void notifyObservers();

  const TRef<DispatchQueue*> fQueue;

  // All that follows belongs to fQueue.
  const std::unique_ptr<ListSource> fSource;
  ListContents fContents;
  bool fIsReadable = false;  // at the last reading
  uint32_t fSeed = 0;        // 0 before the first reading
  std::unordered_map<uint32_t, TRef<XjSharedFileListItemRef>> fItems;
  std::vector<std::shared_ptr<Registration>> fRegistrations;
  ListSource::Watch fWatch;  // while there are observers
};
