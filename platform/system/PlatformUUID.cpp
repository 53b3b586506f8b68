#include "platform/system/PlatformUUID.h"

#include <systemd/sd-id128.h>

#include <algorithm>

#include "platform/objects/Values.h"

TRef<ZvString*> QjPlatformUUID() {
  // The machine's own number is not to leave it, and this one is written to disks that do.
  constexpr sd_id128_t library =
      SD_ID128_MAKE(ea, 92, 6d, 38, cd, 92, 49, f0, b3, d6, c2, 74, ec, 68, 09, fb);
  sd_id128_t machine;
  if (sd_id128_get_machine_app_specific(library, &machine) < 0) return nullptr;
  QkUUID::Bytes bytes;
  std::ranges::copy(machine.bytes, bytes.begin());
  return QkUUID::with(bytes)->text();
}
