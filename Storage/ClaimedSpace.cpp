/*
 * Marks the 32-byte units of the image that a block covers, and throws when one of them is marked
 * already.
 */
#include "Storage/ClaimedSpace.h"

#include <algorithm>

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

void ClaimedSpace::Claim(IAStorage& storage, uint32_t id) {
  constexpr uint32_t kUnit = 32;
  const uint64_t size = storage.GetBlockSize(id);
  // Without a place the size is 1, and GetReadAddress would throw.
  if (size < kUnit) return;  // a new page, not written yet
  const uint64_t imageEnd = storage.Stream().GetEOF() / kUnit + 1;
  if (fClaimed.size() < imageEnd) fClaimed.resize(imageEnd);

  const uint64_t start = storage.GetReadAddress(id) / kUnit;
  // Cut at the end of the image, a block cannot claim more units than the vector has.
  const uint64_t end = std::min(start + size / kUnit, imageEnd);
  for (uint64_t unit = start; unit < end; ++unit) {
    IAAssert(!fClaimed[unit], "pages share their space", "QLLT"_4cc);
    fClaimed[unit] = true;
  }
}
