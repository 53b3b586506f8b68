#include "platform/files/ForkStore.h"

#include <cerrno>

#include "platform/files/RawAttributes.h"

namespace Files::ForkStore {

ErrorNumber Size(const AttributeItem& item, size_t& size) {
  return RawAttributeSize(item, kRawName, size);
}
ErrorNumber Read(const AttributeItem& item, std::vector<uint8_t>& fork) {
  return ReadRawAttribute(item, kRawName, fork);
}
ErrorNumber Write(const AttributeItem& item, std::span<const uint8_t> fork) {
  const ErrorNumber error = WriteRawAttribute(item, kRawName, fork);
  // The kernel answers E2BIG above 64 KB, and some file systems ERANGE above their own limit.
  return error == ErrorNumberFromMachine(E2BIG) || error == kERANGE ? kENOSPC : error;
}
ErrorNumber Remove(const AttributeItem& item) {
  return RemoveRawAttribute(item, kRawName);
}

}  // namespace Files::ForkStore
