/*
 * Splits and joins free blocks by address arithmetic alone: two buddies of 2^k bytes differ just
 * in bit k of their address.
 */
#include "Storage/BuddyFreeLists.h"

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

uint32_t BuddyFreeLists::Take(unsigned power) {
  IAAssert(power < fLists.size(), "storage full", "QSDF"_4cc);
  if (const auto address = fLists[power].Pop()) return *address;
  const uint32_t address = Take(power + 1);
  // The upper half stays free: taking 32 bytes from a block of 128 at 0 leaves 64 bytes at 64 and
  // 32 at 32.
  fLists[power].Put(address + (uint32_t{1} << power));
  return address;
}

void BuddyFreeLists::Give(uint32_t address, unsigned power) {
  while (power + 1 < fLists.size() && fLists[power].Remove(address ^ (uint32_t{1} << power))) {
    // Clearing the bit gives the start of the pair, whichever half came in: 96 and 64 join at 64.
    address &= ~(uint32_t{1} << power);
    ++power;
  }
  fLists[power].Put(address);
}

void BuddyFreeLists::Give(const AddressLists& blocks) {
  for (unsigned power = 0; power < blocks.size(); ++power) {
    for (const auto* node = blocks[power].First(); node; node = node->Next()) {
      Give(node->entry, power);
    }
  }
}
