/*
 * Reads a folder's entries straight from the kernel, a buffer at a time, and turns each record
 * into a name, an inode number and, where the volume tells, a kind. The list is built aside and
 * handed over at the end, so a failure halfway leaves the caller's list as it was.
 */
#include "platform/files/FolderReader.h"

#include <dirent.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstring>

#include "platform/files/FileCalls.h"

namespace Files {
namespace {

// What the machine writes for each entry.
struct RawEntry {
  uint64_t inode;
  int64_t next;
  uint16_t length;
  uint8_t type;
  char name[1];
};
// The name starts at 8 + 8 + 2 + 1 = 19, while the padded struct is larger. Only these 19 bytes
// are copied, since a record has no fixed size.
constexpr size_t kNameOffset = offsetof(RawEntry, name);

std::optional<ItemKind> KindOf(uint8_t type) {
  switch (type) {
    case DT_REG:
      return ItemKind::File;
    case DT_DIR:
      return ItemKind::Folder;
    case DT_LNK:
      return ItemKind::Link;
    case DT_FIFO:
      return ItemKind::Pipe;
    case DT_SOCK:
      return ItemKind::Socket;
    case DT_BLK:
      return ItemKind::BlockDevice;
    case DT_CHR:
      return ItemKind::CharacterDevice;
    default:
      return std::nullopt;
  }
}

}  // namespace

ErrorNumber ReadFolder(int folder, std::vector<FolderEntry>& entries) {
  if (lseek(folder, 0, SEEK_SET) != 0) return LastErrorNumber();
  std::vector<FolderEntry> found;
  std::vector<char> buffer(64 * 1024);
  while (true) {
    const long size =
        Repeated([&] { return syscall(SYS_getdents64, folder, buffer.data(), buffer.size()); });
    if (size < 0) return LastErrorNumber();
    if (size == 0) break;
    for (long at = 0; at < size;) {
      RawEntry entry;
      std::memcpy(&entry, &buffer[at], kNameOffset);
      const char* const name = &buffer[at + kNameOffset];
      // Leaves out "." and "..", which the kernel lists too.
      if (IsItemName(name)) found.push_back({name, entry.inode, KindOf(entry.type)});
      at += entry.length;
    }
  }
  entries = std::move(found);
  return kNoError;
}

}  // namespace Files
