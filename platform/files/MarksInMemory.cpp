#include "platform/files/MarksInMemory.h"

#include <algorithm>

#include "platform/volumes/Mounts.h"

MarksInMemory& MarksInMemory::shared() {
  // Never destroyed: other threads may ask while the process ends.
  static auto& marks = *new MarksInMemory;
  return marks;
}

MarksInMemory::Key MarksInMemory::KeyOf(const FileStatus& item) {
  return {item.mount, item.device, item.inode, item.born.value_or(FileTime())};
}

MarksInMemory::Marks MarksInMemory::get(const FileStatus& item) {
  if (fIsEmpty.load(std::memory_order_acquire)) return {};
  std::lock_guard guard(fLock);
  const auto found = fMarks.find(KeyOf(item));
  return found == fMarks.end() ? Marks() : found->second;
}

template <class Change>
void MarksInMemory::change(const FileStatus& item, Change change) {
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  std::lock_guard guard(fLock);
  std::erase_if(fMarks, [&](const auto& entry) {
    const Mount* const mount = mounts->find(entry.first.mount);
    return !mount || mount->device != entry.first.device;
  });
  Marks& marks = fMarks[KeyOf(item)];
  change(marks);
  if (marks == Marks()) fMarks.erase(KeyOf(item));
  fIsEmpty.store(fMarks.empty(), std::memory_order_release);
}

void MarksInMemory::set(const FileStatus& item, const ItemMarks& marks) {
  change(item, [&](Marks& old) { old.marks = marks; });
}

void MarksInMemory::set(const FileStatus& item, const WayfenInfo& info) {
  change(item, [&](Marks& old) { old.wayfenInfo = info; });
}
