// The types that the library itself names. They exist whatever the MIME database holds.
#pragma once

#include <cstdint>
#include <iterator>
#include <string_view>

// Each value is also the index of its row in kFixedTypes, so the two lists must change together.
// Add new values before CharacterDevice, because the assertion below the table takes that one for
// the last.
enum class FixedType : uint8_t {
  Item,
  Data,
  Bytes,
  Directory,
  Package,
  Application,
  Font,
  PlainText,
  UTF8PlainText,
  RTF,
  Empty,
  Alias,
  Link,
  Pipe,
  Socket,
  BlockDevice,
  CharacterDevice,
};

// Following `parent` leads from a type to ever more general ones: RTF, PlainText, Bytes, Data,
// Item. Item is its own parent, so a walk upwards must stop there. Every other row names a parent
// that stands before it in the table.
struct FixedTypeRow {
  std::string_view identifier;
  FixedType parent;
  std::string_view description;  // for when the database has none
  std::string_view genericIcon;  // the same
};

// In the order of FixedType.
inline constexpr FixedTypeRow kFixedTypes[] = {
    {"x-tamsket/item", FixedType::Item, "item", "application-x-generic"},
    {"x-tamsket/data", FixedType::Item, "document", "application-x-generic"},
    {"application/octet-stream", FixedType::Data, "unknown", "application-x-generic"},
    {"inode/directory", FixedType::Item, "folder", "folder"},
    {"x-tamsket/package", FixedType::Directory, "package", "package-x-generic"},
    {"x-tamsket/application", FixedType::Package, "application", "application-x-executable"},
    {"x-tamsket/font", FixedType::Bytes, "font", "font-x-generic"},
    {"text/plain", FixedType::Bytes, "plain text document", "text-x-generic"},
    {"text/plain;charset=utf-8", FixedType::PlainText, "UTF-8 text", "text-x-generic"},
    {"application/rtf", FixedType::PlainText, "RTF document", "x-office-document"},
    {"application/x-zerosize", FixedType::Bytes, "empty document", "text-x-generic"},
    {"x-tamsket/alias", FixedType::Data, "alias", "inode-symlink"},
    {"inode/symlink", FixedType::Item, "symbolic link", "application-x-generic"},
    {"inode/fifo", FixedType::Item, "pipe", "application-x-generic"},
    {"inode/socket", FixedType::Item, "socket", "application-x-generic"},
    {"inode/blockdevice", FixedType::Item, "block device", "application-x-generic"},
    {"inode/chardevice", FixedType::Item, "character device", "application-x-generic"},
};
// CharacterDevice is 16, so there must be 17 rows. This checks the number of rows but not their
// order: two swapped rows would still compile and give both types the wrong identifier.
static_assert(std::size(kFixedTypes) == static_cast<size_t>(FixedType::CharacterDevice) + 1);
