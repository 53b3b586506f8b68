/*
 * Keeps a quarantine in two extended attributes: the bytes as they came, and the flags as four
 * bytes in a record beside them. The bytes decide whether an item counts as quarantined. Flags of
 * zero are stored as no record at all.
 */
#include "platform/files/Quarantine.h"

#include <array>

#include "platform/files/RawAttributes.h"

TRef<QkQuarantine*> QkQuarantine::make() {
  return TAutoRef<QkQuarantine*>(new QkQuarantine);
}

TRef<ZvObject*> QkQuarantine::copy() const {
  const TRef<QkQuarantine*> made = make();
  made->bytes = bytes;
  made->flags = flags;
  return made;
}

namespace Files {
namespace {

constexpr char kFlagsName[] = "user.tamsket.quarantine";
constexpr size_t kFlagsSize = 4;

// The lowest byte first.
std::array<uint8_t, kFlagsSize> Packed(uint32_t flags) {
  std::array<uint8_t, kFlagsSize> bytes;
  for (uint8_t& byte : bytes) {
    byte = static_cast<uint8_t>(flags);
    flags >>= 8;
  }
  return bytes;
}

uint32_t Unpacked(const std::vector<uint8_t>& bytes) {
  // Also the way of a missing record, which leaves the vector empty.
  if (bytes.size() != kFlagsSize) return 0;
  uint32_t flags = 0;
  // From the highest byte down: 02 01 00 00 becomes 0, 0, 0x01 and then 0x0102.
  for (size_t i = kFlagsSize; i-- > 0;) flags = flags << 8 | bytes[i];
  return flags;
}

}  // namespace

ErrorNumber ReadQuarantine(const AttributeItem& item, QkQuarantine& quarantine) {
  std::vector<uint8_t> bytes;
  if (const ErrorNumber error = ReadAttribute(item, kQuarantineName, bytes)) return error;
  std::vector<uint8_t> flags;
  const ErrorNumber error = ReadRawAttribute(item, kFlagsName, flags);
  if (error != kNoError && error != kENOATTR) return error;
  // Both reads are done by now, so a failure leaves the caller's object as it was.
  quarantine.bytes = std::move(bytes);
  quarantine.flags = Unpacked(flags);
  return kNoError;
}

ErrorNumber WriteQuarantine(const AttributeItem& item, const QkQuarantine& quarantine) {
  if (const ErrorNumber error = WriteAttribute(item, kQuarantineName, quarantine.bytes))
    return error;
  if (quarantine.flags != 0) return WriteRawAttribute(item, kFlagsName, Packed(quarantine.flags));
  // A record left from earlier would bring its flags back at the next read.
  const ErrorNumber error = RemoveRawAttribute(item, kFlagsName);
  return error == kENOATTR ? kNoError : error;
}

}  // namespace Files
