// The space of the pages that one walk through a tree has met.
//
// Pages that share their space would give records more than once, and a file of 120 KB could
// promise 10^63 of them, or have no end.
#pragma once

#include <vector>

#include "Storage/IAStorage.h"

class ClaimedSpace {
 public:
  // Throws when the block lies where an earlier one does.
  void Claim(IAStorage& storage, uint32_t id);

 private:
  std::vector<bool> fClaimed;  // in units of the smallest block
};
