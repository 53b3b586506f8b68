// The contents of one file. A stream begins at its start and belongs to one thread at a time.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/files/OpenFile.h"
#include "platform/items/URL.h"

class QkReadStream final : public ZvObject {
 public:
  static TRef<QkReadStream*> withURL(QkURLRef url);  // null when the URL names no file

  bool open();  // false when there is no file to read; other kinds of items might never end
  // Goes on from another place of the file.
  void seek(uint64_t offset) { fOffset = offset; }
  // Fills the buffer as far as the file goes. Nothing on a failure.
  std::optional<size_t> read(std::span<uint8_t> buffer);
  // Everything that follows. Nothing on a failure, and when it is more than memory should hold.
  std::optional<std::vector<uint8_t>> readToEnd();
  void close();

 private:
  explicit QkReadStream(QkStringRef path) : fPath(path) {}
  TRef<QkStringRef> fPath;
  OpenFile fFile;
  uint64_t fOffset = 0;
};
using QkReadStreamRef = QkReadStream*;

class QkWriteStream final : public ZvObject {
 public:
  static TRef<QkWriteStream*> withURL(QkURLRef url);  // null when the URL names no file

  // Makes the file or empties the one that is there. A symbolic link is refused: what it leads to
  // is not the file that was named.
  bool open();
  bool write(std::span<const uint8_t> bytes);  // all of them, or false
  bool close();                                // false when what was written may be lost

 private:
  explicit QkWriteStream(QkStringRef path) : fPath(path) {}
  TRef<QkStringRef> fPath;
  OpenFile fFile;
  uint64_t fOffset = 0;
};
using QkWriteStreamRef = QkWriteStream*;
