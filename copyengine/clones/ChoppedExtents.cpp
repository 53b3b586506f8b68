/*
 * Collects the offsets at which extents begin and end, and splits other extents wherever such an
 * edge lies inside them. ExtentsToCopy does this both ways and along both offsets, until data at
 * the same place in both files forms identical extents, and then drops those from the source. An
 * offset that is missing is all ones; it yields no edges and is never cut along.
 */
#include "copyengine/clones/ChoppedExtents.h"

#include <algorithm>
#include <tuple>

namespace {

constexpr uint64_t kNowhere = ~uint64_t{0};

ExtentOffset OtherOffset(ExtentOffset along) {
  return along == ExtentFileOffset ? ExtentDeviceOffset : ExtentFileOffset;
}

// By the one offset, then by the other.
auto OrderAlong(ExtentOffset along) {
  return [along, other = OtherOffset(along)](const TExtent& a, const TExtent& b) {
    const auto key = [&](const TExtent& extent) {
      // Compared as signed numbers, a missing offset is -1, so holes come first along the device.
      // The length is part of the key too, so only fully equal extents count as equal in a search.
      return std::tuple(static_cast<int64_t>(extent.*along), static_cast<int64_t>(extent.*other),
                        extent.length);
    };
    return key(a) < key(b);
  };
}

}  // namespace

void AddExtentEdges(ExtentOffset along, const std::vector<TExtent>& extents,
                    std::vector<int64_t>& edges) {
  for (const TExtent& extent : extents) {
    const auto start = static_cast<int64_t>(extent.*along);
    // A hole has no place on the device and so adds no edges there.
    if (start < 0) continue;
    edges.push_back(start);
    edges.push_back(static_cast<int64_t>(extent.*along + extent.length));
  }
  // Sorts the whole list, with the edges it had before, so the edges of many lists can be gathered
  // call by call.
  std::sort(edges.begin(), edges.end());
  edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
}

std::vector<TExtent> ChopUpExtentsAlongEdges(ExtentOffset along,
                                             const std::vector<TExtent>& extents,
                                             const std::vector<int64_t>& edges) {
  const ExtentOffset other = OtherOffset(along);
  std::vector<TExtent> sorted = extents;
  std::sort(sorted.begin(), sorted.end(), OrderAlong(along));

  std::vector<TExtent> pieces;
  pieces.reserve(sorted.size());
  for (TExtent& rest : sorted) {
    const auto end = static_cast<int64_t>(rest.*along + rest.length);
    // The first edge after the start. One at the start itself would cut off an empty piece, and
    // the test against the end excludes one there for the same reason.
    auto edge = std::upper_bound(edges.begin(), edges.end(), static_cast<int64_t>(rest.*along));
    for (; rest.*along != kNowhere && edge != edges.end() && *edge < end; ++edge) {
      // With {0, 100, 50} and an edge at 120, the piece is {0, 100, 20} and {20, 120, 30} remains
      // for the next edge.
      const uint64_t length = static_cast<uint64_t>(*edge) - rest.*along;
      pieces.push_back({rest.fileOffset, rest.deviceOffset, length});
      rest.*along += length;
      // Both offsets advance together, but a missing one has to stay missing, or the rest of a
      // hole would seem to have data.
      if (rest.*other != kNowhere) rest.*other += length;
      rest.length -= length;
    }
    // What lies after the last edge, or the whole extent if none fell inside.
    pieces.push_back(rest);
  }
  return pieces;
}

void ChopUpBlockMap(ExtentOffset along, std::vector<TExtent>& blockMap,
                    const std::vector<TExtent>& other) {
  std::vector<int64_t> edges;
  AddExtentEdges(along, other, edges);
  blockMap = ChopUpExtentsAlongEdges(along, blockMap, edges);
}

void ChopUpBlockMaps(ExtentOffset along,
                     std::unordered_map<uint64_t, std::vector<TExtent>>& blockMaps) {
  std::vector<int64_t> edges;
  // All edges are gathered before the first cut, so each list is cut at the edges of every other,
  // whatever the order of the map.
  for (const auto& [file, blockMap] : blockMaps) AddExtentEdges(along, blockMap, edges);
  for (auto& [file, blockMap] : blockMaps)
    blockMap = ChopUpExtentsAlongEdges(along, blockMap, edges);
}

std::optional<std::vector<TExtent>> ExtentsToCopy(std::vector<TExtent> source,
                                                  std::vector<TExtent> earlier,
                                                  uint64_t sourceSize) {
  constexpr uint64_t kLargeFile = 7'000'000'000;
  const size_t limit = sourceSize > kLargeFile ? 80'610 : 18'024;
  const auto isUsable = [&](const std::vector<TExtent>& extents) {
    // The limit itself is already too many: 18,023 extents pass and 18,024 do not.
    return !extents.empty() && extents.size() < limit;
  };
  if (sourceSize == 0 || !isUsable(source) || !isUsable(earlier)) return std::nullopt;

  // The source goes first, so that the earlier list is then cut at the source's own edges and at
  // those the source has just received. The file offset comes last because each pass sorts along
  // its offset, and the search below needs the earlier list in file order.
  for (const ExtentOffset along : {ExtentDeviceOffset, ExtentFileOffset})
    ChopUpBlockMap(along, source, earlier);
  for (const ExtentOffset along : {ExtentDeviceOffset, ExtentFileOffset})
    ChopUpBlockMap(along, earlier, source);
  // Both are in the order of the file now.
  std::erase_if(source, [&](const TExtent& extent) {
    // Holes stay even where both files have the same one. Data goes only if file offset, device
    // offset and length all match, so blocks that have moved within the file are copied.
    return !extent.isHole() &&
           std::binary_search(earlier.begin(), earlier.end(), extent, OrderAlong(ExtentFileOffset));
  });
  return source;
}
