// Cuts extent lists at each other's edges. Whatever two files share is then an extent of its own in
// both lists, and is found by plain comparison. Nothing here looks at the disk.
#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "fsaccess/items/CopyKinds.h"

// The offset along which extents are cut. Those that do not have it stay whole.
using ExtentOffset = uint64_t TExtent::*;
inline constexpr ExtentOffset ExtentDeviceOffset = &TExtent::deviceOffset;
inline constexpr ExtentOffset ExtentFileOffset = &TExtent::fileOffset;

// Adds where extents begin and end. The edges come out sorted, each once.
void AddExtentEdges(ExtentOffset along, const std::vector<TExtent>& extents,
                    std::vector<int64_t>& edges);
// The extents cut at such edges, in the order of their offsets.
std::vector<TExtent> ChopUpExtentsAlongEdges(ExtentOffset along,
                                             const std::vector<TExtent>& extents,
                                             const std::vector<int64_t>& edges);

// Cuts one list at the edges of another, or many at the edges of all.
void ChopUpBlockMap(ExtentOffset along, std::vector<TExtent>& blockMap,
                    const std::vector<TExtent>& other);
void ChopUpBlockMaps(ExtentOffset along,
                     std::unordered_map<uint64_t, std::vector<TExtent>>& blockMaps);

// What must be copied of a file of that size when its copy begins as a clone of an earlier version:
// each hole, and the data that is not at the same place in both. By file offset. Nothing when the
// lists do not tell, or are too long to be worth it: the whole file is copied then.
std::optional<std::vector<TExtent>> ExtentsToCopy(std::vector<TExtent> source,
                                                  std::vector<TExtent> earlier,
                                                  uint64_t sourceSize);
