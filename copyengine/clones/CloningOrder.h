// In which order the files of a family are made again, and from which earlier one each is cloned,
// so that every file finds in its base what it shares with others. Nothing here looks at the disk.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "fsaccess/items/CopyKinds.h"

struct CloningOrder {
  std::vector<uint64_t> members;  // by their identifiers
  // For each the position of its base; the first, which is copied, has itself. Empty when no order
  // was found.
  std::vector<size_t> bases;
};

// Tries one order after another, which takes too long for some large families: give up when
// `mustStop` says so. Once it has, it must not change its mind.
CloningOrder ComputeCloningOrder(const std::vector<uint64_t>& members,
                                 std::unordered_map<uint64_t, std::vector<TExtent>> blockMaps,
                                 const std::function<bool()>& mustStop);
