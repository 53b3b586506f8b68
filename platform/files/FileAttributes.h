// Extended attributes: small named values that travel with an item.
//
// Names are those the system uses; on the disk "user." stands before each. What the machine keeps
// in other attributes (access lists, capabilities, labels) is not shown, nor are the records that
// the library itself keeps with items. A symbolic link has no attributes and takes none (EPERM).
//
// A missing attribute is ENOATTR, a volume without attributes ENOTSUP. The rules of Files.h hold.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/Files.h"

namespace Files {

// The second fork of a file, which can be large: see ForkStore.h.
inline constexpr char kResourceForkName[] = "com.corvell.ResourceFork";
// The legacy information of an item: see WayfenInfo.h.
inline constexpr char kWayfenInfoName[] = "com.corvell.WayfenInfo";

// The item whose attributes are meant: the one at a place, the one that a link there leads to, or
// an open one. It lives no longer than a call.
class AttributeItem {
 public:
  AttributeItem(const char* path) : AttributeItem(Place(path)) {}
  AttributeItem(const std::string& path) : AttributeItem(Place(path)) {}
  AttributeItem(const Place& place);
  AttributeItem(int descriptor) : fDescriptor(descriptor) {}
  static AttributeItem AtEndOfLink(const Place& place);

  int descriptor() const { return fDescriptor; }
  const char* path() const { return fPath.c_str(); }
  bool followsLink() const { return fFollowsLink; }

 private:
  int fDescriptor = -1;  // when there is one, the path is empty
  std::string fPath;
  bool fFollowsLink = false;
};

ErrorNumber ListAttributes(const AttributeItem& item, std::vector<std::string>& names);
ErrorNumber AttributeSize(const AttributeItem& item, const std::string& name, size_t& size);
ErrorNumber ReadAttribute(const AttributeItem& item, const std::string& name,
                          std::vector<uint8_t>& value);
ErrorNumber WriteAttribute(const AttributeItem& item, const std::string& name,
                           std::span<const uint8_t> value);
ErrorNumber RemoveAttribute(const AttributeItem& item, const std::string& name);

// Flags of an attribute are letters at the end of its name, behind a "#". "N" says that copies of
// the item do without it.
std::string AttributeNameNeverCopied(std::string_view name);
std::string AttributeNameWithoutFlags(std::string_view name);
bool IsAttributeCopied(std::string_view name);

}  // namespace Files
