// Extended attributes under the machine's own names. Only the sources of the platform layer use
// this; everybody else goes through FileAttributes.h or FileSecurity.h.
#pragma once

#include "platform/files/FileAttributes.h"

namespace Files {

// Attributes of the library's own begin so. Nobody sees them in lists.
inline constexpr char kOwnPrefix[] = "user.tamsket.";
// What the system knows of an item and its volume has no place for: creation date, marks, locks.
// Only a move takes it along, or a copy would be marked as busy like its source.
inline constexpr char kItemRecordName[] = "user.tamsket.item";
// Of the machine: an item's POSIX access list.
inline constexpr char kAccessListName[] = "system.posix_acl_access";
// The list that a folder gives to new items.
inline constexpr char kDefaultAccessListName[] = "system.posix_acl_default";

ErrorNumber ListRawAttributes(const AttributeItem& item, std::vector<std::string>& names);
// The same, faster for a name in an open folder.
ErrorNumber ListRawAttributes(const Place& place, std::vector<std::string>& names);
ErrorNumber RawAttributeSize(const AttributeItem& item, const char* name, size_t& size);
ErrorNumber ReadRawAttribute(const AttributeItem& item, const char* name,
                             std::vector<uint8_t>& value);
ErrorNumber WriteRawAttribute(const AttributeItem& item, const char* name,
                              std::span<const uint8_t> value);
ErrorNumber RemoveRawAttribute(const AttributeItem& item, const char* name);

}  // namespace Files
