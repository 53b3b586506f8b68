/*
 * Keeps an item's resource fork in one raw attribute under a fixed name; each call passes its
 * arguments on with that name and hands back the helper's error unchanged.
 */
#include "platform/ForkStore.h"

#include "platform/RawAttributes.h"

namespace Files::ForkStore {

static constexpr char kName[] = "user.com.corvell.ResourceFork";

ErrorNumber Size(const AttributeItem& item, size_t& size) {
  return RawAttributeSize(item, kName, size);
}
ErrorNumber Read(const AttributeItem& item, std::vector<uint8_t>& fork) {
  return ReadRawAttribute(item, kName, fork);
}
ErrorNumber Write(const AttributeItem& item, std::span<const uint8_t> fork) {
  return WriteRawAttribute(item, kName, fork);
}
ErrorNumber Remove(const AttributeItem& item) {
  return RemoveRawAttribute(item, kName);
}

}  // namespace Files::ForkStore
