// Where a downloaded file came from, as its attribute tells. The bytes are carried as they are.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/Object.h"

class QkQuarantine final : public ZvObject {
 public:
  static TRef<QkQuarantine*> make();

  std::vector<uint8_t> bytes;
  uint32_t flags = 0;  // ours, beside the bytes

 private:
  QkQuarantine() = default;
};
using QkQuarantineRef = QkQuarantine*;
