/*
 * Hands out small byte references that stand for URLs kept in one table of the process. Making one
 * enters the item, or finds its entry again, and packs the random identifier of the process with
 * the index. Reading one checks both before it looks up the item and asks for its present path.
 * Entries are not removed, so an index stays valid once given.
 */
#include "platform/items/FSRef.h"

#include <cstring>
#include <mutex>
#include <unordered_map>

#include "platform/objects/Values.h"

namespace {

struct Contents {
  QkUUID::Bytes process;
  uint64_t index;
};
static_assert(sizeof(Contents) <= sizeof(FSRef));

struct Table {
  const QkUUID::Bytes process = QkUUID::random()->bytes();
  std::mutex lock;
  std::vector<TRef<ZvURL*>> items;                                              // guarded by lock
  std::unordered_map<TRef<ZvURL*>, uint64_t, ObjectHash, ObjectEqual> indices;  // guarded by lock
};

Table& SharedTable() {
  // Never destroyed, so that threads still running at exit can use it.
  static auto& table = *new Table;
  return table;
}

}  // namespace

bool QkURLGetFSRef(QkURLRef url, FSRef* reference) {
  const TRef<ZvURL*> item = reference ? QkURLCreateFileReferenceURL(url) : nullptr;
  if (!item) return false;
  Table& table = SharedTable();
  const std::lock_guard guard(table.lock);
  // With 3 items in the table a new one gets index 3; an equal one later finds 3 again and adds
  // nothing.
  const auto [entry, isNew] = table.indices.emplace(item, table.items.size());
  if (isNew) table.items.push_back(item);
  const Contents contents = {table.process, entry->second};
  *reference = {};
  std::memcpy(reference->hidden, &contents, sizeof contents);
  return true;
}

TRef<ZvURL*> QkURLCreateFromFSRef(const FSRef* reference) {
  if (!reference) return nullptr;
  Contents contents;
  std::memcpy(&contents, reference->hidden, sizeof contents);
  Table& table = SharedTable();
  std::unique_lock guard(table.lock);
  if (contents.process != table.process || contents.index >= table.items.size()) return nullptr;
  const TRef<ZvURL*> item = table.items[contents.index];
  // The disk is asked below without the lock, so a slow volume holds up no other caller.
  guard.unlock();
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(item.get());
  return QkURLResourceIsReachable(url.get()) ? url : nullptr;
}
