// Two threads may read one item at once, and the slower may have the older values. The numbers tell
// which of them began later.
#include "fsinfo/FSInfo.h"

uint64_t TFSInfo::NextReading() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

void TFSInfo::ConfirmAt(uint64_t reading) const {
  uint64_t known = fReading;
  while (known < reading && !fReading.compare_exchange_weak(known, reading)) {
  }
}
