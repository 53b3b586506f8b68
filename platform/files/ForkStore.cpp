#include "platform/files/ForkStore.h"

#include "platform/files/RawAttributes.h"

namespace Files::ForkStore {

ErrorNumber Size(const AttributeItem& item, size_t& size) {
  return RawAttributeSize(item, kRawName, size);
}
ErrorNumber Read(const AttributeItem& item, std::vector<uint8_t>& fork) {
  return ReadRawAttribute(item, kRawName, fork);
}
ErrorNumber Write(const AttributeItem& item, std::span<const uint8_t> fork) {
  return WriteRawAttribute(item, kRawName, fork);
}
ErrorNumber Remove(const AttributeItem& item) {
  return RemoveRawAttribute(item, kRawName);
}

}  // namespace Files::ForkStore
