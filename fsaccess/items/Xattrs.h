// Small helpers for the extended attributes of items. Any thread may call.
#pragma once

#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/FileAttributes.h"

enum XattrOptions : int {
  kXattrFollowLink = 0,
  kXattrNoFollow = 0x1,
  kXattrShowCompression = 0x20,  // no volume here keeps compression in attributes
};

inline Files::AttributeItem XattrItem(const char* path, int options) {
  return options & kXattrNoFollow ? path : Files::AttributeItem::AtEndOfLink(path);
}

// In the order of the disk; none on any failure.
inline std::vector<std::string> ListXattrs(const Files::AttributeItem& item) {
  std::vector<std::string> names;
  Files::ListAttributes(item, names);
  return names;
}

// Nothing when the attribute is missing.
inline std::optional<size_t> XattrSize(const Files::AttributeItem& item, const std::string& name) {
  size_t size = 0;
  return Files::AttributeSize(item, name, size) ? std::nullopt : std::optional(size);
}

// A number in the machine's order. A value of another size is none.
template <class T>
std::optional<T> ReadXattrNumber(const Files::AttributeItem& item, const std::string& name) {
  std::vector<uint8_t> bytes;
  if (Files::ReadAttribute(item, name, bytes) != kNoError || bytes.size() != sizeof(T))
    return std::nullopt;
  T number;
  std::memcpy(&number, bytes.data(), sizeof number);
  return number;
}

template <class T>
ErrorNumber WriteXattrNumber(const Files::AttributeItem& item, const std::string& name, T number) {
  return Files::WriteAttribute(item, name, {reinterpret_cast<uint8_t*>(&number), sizeof number});
}
