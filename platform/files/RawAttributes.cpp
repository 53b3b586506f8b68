/*
 * Lists, measures, reads, writes and removes extended attributes. An item with a descriptor is
 * reached through it, any other by its path, with the last link followed or not as the item says.
 * Values and lists of names share ReadAll, which replaces the caller's result only after a call
 * has succeeded.
 */
#include "platform/files/RawAttributes.h"

#include <fcntl.h>
#include <linux/limits.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <string_view>

#include "platform/files/FileCalls.h"

namespace Files {
namespace {

// Enough for nearly every value and list of names, so that one call does.
constexpr size_t kFirstSize = 4096;

// The second buffer has the largest size that the machine hands out. Asking for the size would not
// do: the value may grow before it is read.
template <class Bytes, class Call>
ErrorNumber ReadAll(Call call, Bytes& result) {
  const auto readInto = [&](std::span<char> buffer) {
    const ssize_t size = Repeated([&] { return call(buffer.data(), buffer.size()); });
    if (size < 0) return LastErrorNumber();
    result.assign(buffer.begin(), buffer.begin() + size);
    return kNoError;
  };
  char first[kFirstSize];
  // ERANGE alone means that the buffer was too small. A value of 5000 bytes fails here and is read
  // by the second call; any other error is final.
  if (const ErrorNumber error = readInto(first); error != kERANGE) return error;
  std::vector<char> largest(std::max(XATTR_SIZE_MAX, XATTR_LIST_MAX));
  return readInto(largest);
}

template <class Call>
ErrorNumber ReadNames(std::vector<std::string>& names, Call call) {
  std::string list;
  if (const ErrorNumber error = ReadAll(call, list)) return error;
  names.clear();
  // Each name ends with a zero byte. For "user.a" and "user.bc" the list has 15 bytes, and the
  // position goes from 0 to 7 to 15, where the loop ends. An empty list gives no names.
  for (size_t at = 0; at < list.size(); at += names.back().size() + 1)
    names.emplace_back(list.c_str() + at);
  return kNoError;
}

ssize_t Get(const AttributeItem& item, const char* name, void* buffer, size_t size) {
  if (item.descriptor() >= 0) return fgetxattr(item.descriptor(), name, buffer, size);
  const auto get = item.followsLink() ? getxattr : lgetxattr;
  return get(item.path(), name, buffer, size);
}

}  // namespace

// An empty path stays empty, since with the folder in front it would name the folder itself. The
// path built here contains the number of the folder's descriptor, so that must stay open as long
// as the item is used.
AttributeItem::AttributeItem(const Place& place) : fPath(place.path()) {
  // These calls know no folder descriptors, but the machine offers each as a path.
  if (!fPath.empty() && place.isInFolder()) fPath = DescriptorPath(place.folder()) + "/" + fPath;
}

AttributeItem AttributeItem::AtEndOfLink(const Place& place) {
  AttributeItem item(place);
  item.fFollowsLink = true;
  return item;
}

ErrorNumber ListRawAttributes(const AttributeItem& item, std::vector<std::string>& names) {
  return ReadNames(names, [&](char* buffer, size_t size) {
    if (item.descriptor() >= 0) return flistxattr(item.descriptor(), buffer, size);
    return (item.followsLink() ? listxattr : llistxattr)(item.path(), buffer, size);
  });
}

// Linux 6.13 brought the call; before it, the way leads through /proc.
ErrorNumber ListRawAttributes(const Place& place, std::vector<std::string>& names) {
  const auto call = [](int folder, const char* path, char* buffer, size_t size) {
    constexpr long kListxattrat = 465;
    return syscall(kListxattrat, folder, path, AT_SYMLINK_NOFOLLOW, buffer, size);
  };
  // Tried once per process. A size of zero asks just for the length, so no buffer is needed; any
  // failure selects the way through paths for the whole run.
  static const bool hasCall = call(AT_FDCWD, "/proc", nullptr, 0) >= 0;
  if (!hasCall) return ListRawAttributes(AttributeItem(place), names);
  return ReadNames(names, [&](char* buffer, size_t size) {
    return call(place.folder(), place.path(), buffer, size);
  });
}

// An empty value gives size 0 and kNoError, while a missing attribute is an error.
ErrorNumber RawAttributeSize(const AttributeItem& item, const char* name, size_t& size) {
  const ssize_t found = Repeated([&] { return Get(item, name, nullptr, 0); });
  if (found < 0) return LastErrorNumber();
  size = static_cast<size_t>(found);
  return kNoError;
}

ErrorNumber ReadRawAttribute(const AttributeItem& item, const char* name,
                             std::vector<uint8_t>& value) {
  return ReadAll([&](void* buffer, size_t size) { return Get(item, name, buffer, size); }, value);
}

// The 0 at the end of each call lets it create the attribute or replace its value, whichever
// applies.
ErrorNumber WriteRawAttribute(const AttributeItem& item, const char* name,
                              std::span<const uint8_t> value) {
  return Done([&] {
    if (item.descriptor() >= 0)
      return fsetxattr(item.descriptor(), name, value.data(), value.size(), 0);
    const auto set = item.followsLink() ? setxattr : lsetxattr;
    return set(item.path(), name, value.data(), value.size(), 0);
  });
}

// A missing attribute is reported as an error; WriteQuarantine, for one, takes that as success.
ErrorNumber RemoveRawAttribute(const AttributeItem& item, const char* name) {
  return Done([&] {
    if (item.descriptor() >= 0) return fremovexattr(item.descriptor(), name);
    return (item.followsLink() ? removexattr : lremovexattr)(item.path(), name);
  });
}

}  // namespace Files
