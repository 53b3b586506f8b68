// Where the second fork of a file is kept, behind the attribute calls of FileAttributes.h.
//
// It is an attribute on the disk. ext4 has room for about 4000 bytes of attributes in a file, so a
// fork that holds icons may not fit: writing then fails with ENOSPC, and nothing is lost, because
// the old fork stays.
#pragma once

#include "platform/files/FileAttributes.h"

namespace Files::ForkStore {

// The machine's name of the attribute. An item without it has no fork.
inline constexpr char kRawName[] = "user.com.corvell.ResourceFork";

ErrorNumber Size(const AttributeItem& item, size_t& size);
ErrorNumber Read(const AttributeItem& item, std::vector<uint8_t>& fork);
ErrorNumber Write(const AttributeItem& item, std::span<const uint8_t> fork);
ErrorNumber Remove(const AttributeItem& item);

}  // namespace Files::ForkStore
