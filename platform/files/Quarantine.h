// Where a downloaded file came from, as its attribute tells. The bytes are carried as they are; our
// flags stand beside them in a record of their own.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/files/FileAttributes.h"
#include "platform/objects/Object.h"

class QkQuarantine final : public ZvObject {
 public:
  static TRef<QkQuarantine*> make();

  std::vector<uint8_t> bytes;
  uint32_t flags = 0;

  TRef<ZvObject*> copy() const override;  // as changeable as the original

 private:
  QkQuarantine() = default;
};
using QkQuarantineRef = QkQuarantine*;

namespace Files {

inline constexpr char kQuarantineName[] = "com.corvell.quarantine";

// ENOATTR when the item is not quarantined.
ErrorNumber ReadQuarantine(const AttributeItem& item, QkQuarantine& quarantine);
ErrorNumber WriteQuarantine(const AttributeItem& item, const QkQuarantine& quarantine);

}  // namespace Files
