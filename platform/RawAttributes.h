// Extended attributes under the machine's own names. Only the sources of the platform layer use
// this; everybody else goes through FileAttributes.h or FileSecurity.h.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/Files.h"

namespace Files {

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

ErrorNumber ListRawAttributes(const AttributeItem& item, std::vector<std::string>& names);
ErrorNumber RawAttributeSize(const AttributeItem& item, const char* name, size_t& size);
ErrorNumber ReadRawAttribute(const AttributeItem& item, const char* name,
                             std::vector<uint8_t>& value);
ErrorNumber WriteRawAttribute(const AttributeItem& item, const char* name,
                              std::span<const uint8_t> value);
ErrorNumber RemoveRawAttribute(const AttributeItem& item, const char* name);

}  // namespace Files
