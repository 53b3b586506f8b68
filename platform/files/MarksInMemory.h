// Marks of items on volumes that have no extended attributes, for as long as the volume is mounted.
// Any thread may call.
#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "platform/files/FileStatus.h"
#include "platform/files/ItemMarks.h"
#include "platform/files/WayfenInfo.h"

class MarksInMemory {
 public:
  struct Marks {
    ItemMarks marks;
    WayfenInfo wayfenInfo = {};
    friend bool operator==(const Marks&, const Marks&) = default;
  };

  static MarksInMemory& shared();

  Marks get(const FileStatus& item);
  void set(const FileStatus& item, const ItemMarks& marks);
  void set(const FileStatus& item, const WayfenInfo& info);

 private:
  // The birth time, so that a new item does not pass for a deleted one: that would be taken for
  // unfinished, and replaced.
  struct Key {
    uint64_t mount;
    uint64_t device;
    uint64_t inode;
    FileTime born;
    friend auto operator<=>(const Key&, const Key&) = default;
  };
  static Key KeyOf(const FileStatus& item);
  template <class Change>
  void change(const FileStatus& item, Change change);

  std::atomic<bool> fIsEmpty = true;  // so that nobody waits for the lock where nothing is marked
  std::mutex fLock;
  std::map<Key, Marks> fMarks;  // guarded by fLock
};
