/*
 * Turns extents into signed half-open ranges, in the file or on the device, and builds
 * subtraction, merging and intersection on them. Both list subtractions run through one loop,
 * which cuts what is left by each extent of the second list in turn; they differ in the function
 * that cuts. The functions for block maps walk two lists side by side instead, and so need them
 * sorted by file offset and without overlaps. No state is kept between calls.
 */
#include "copyengine/clones/Extents.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr uint64_t kNowhere = ~uint64_t{0};
constexpr TExtent kNoExtent = {kNowhere, kNowhere, 0};

struct Range {
  int64_t start;
  int64_t end;
};

// The end is added up unsigned and wraps around, so an extent with file offset -1 and length 50
// gives -1 to 49.
Range FileRange(const TExtent& extent) {
  return {static_cast<int64_t>(extent.fileOffset),
          static_cast<int64_t>(extent.fileOffset + extent.length)};
}
Range DeviceRange(const TExtent& extent) {
  return {static_cast<int64_t>(extent.deviceOffset),
          static_cast<int64_t>(extent.deviceOffset + extent.length)};
}
// Ranges that do not meet give an end at or before the start, as 0 to 10 and 20 to 30 give 20 to
// 10; callers have to check.
Range Overlap(const Range& a, const Range& b) {
  return {std::max(a.start, b.start), std::min(a.end, b.end)};
}

// `from` counts from the extent's start, and both offsets move by it. A hole keeps its mark, which
// adding would turn into an ordinary offset.
TExtent Part(const TExtent& extent, int64_t from, int64_t length) {
  const auto skipped = static_cast<uint64_t>(from);
  return {extent.fileOffset + skipped,
          extent.isHole() ? TExtent::kHole : extent.deviceOffset + skipped,
          static_cast<uint64_t>(length)};
}

// What is left of an extent, whose range is `whole`, without another range.
std::pair<TExtent, TExtent> CutOut(const TExtent& extent, const Range& whole, const Range& cut) {
  if (whole.start >= cut.end || cut.start >= whole.end) return {extent, kNoExtent};
  // With device range 4096 to 12288 and the cut at 6144 to 7168, this part starts 3072 bytes into
  // the extent and has 5120 left.
  const TExtent after =
      cut.end < whole.end ? Part(extent, cut.end - whole.start, whole.end - cut.end) : kNoExtent;
  if (cut.start <= whole.start) return {after, kNoExtent};
  return {Part(extent, 0, cut.start - whole.start), after};
}

std::pair<TExtent, TExtent> SubtractInFile(const TExtent& a, const TExtent& b) {
  return CutOut(a, FileRange(a), FileRange(b));
}

template <class Cut>
std::vector<TExtent> SubtractEach(std::vector<TExtent> left, const std::vector<TExtent>& taken,
                                  Cut cut) {
  std::vector<TExtent> next;
  for (const TExtent& b : taken) {
    next.clear();
    for (const TExtent& a : left) {
      const Range overlap = Overlap(FileRange(a), FileRange(b));
      // Ranges in the file decide whether a piece is cut at all, even when `cut` goes by the
      // device.
      if (overlap.start >= overlap.end) {
        next.push_back(a);
        continue;
      }
      const auto [first, second] = cut(a, b);
      if (first.length > 0) next.push_back(first);
      if (second.length > 0) next.push_back(second);
    }
    left.swap(next);
  }
  return left;
}

// Calls with the two parts for each stretch of the file that both block maps tell of.
template <class Call>
void ForEachOverlap(const std::vector<TExtent>& a, const std::vector<TExtent>& b, Call call) {
  for (size_t i = 0, j = 0; i < a.size() && j < b.size();) {
    const Range first = FileRange(a[i]);
    const Range second = FileRange(b[j]);
    const auto [start, end] = Overlap(first, second);
    if (start < end) {
      call(Part(a[i], start - first.start, end - start),
           Part(b[j], start - second.start, end - start));
    }
    // The extent that ends first can meet nothing further. At equal ends `b` moves on, and the
    // finished extent of `a` is passed over in the next round, since its overlap is then empty.
    first.end < second.end ? ++i : ++j;
  }
}

}  // namespace

// -- Any extents

std::pair<TExtent, TExtent> Subtract(const TExtent& a, const TExtent& b) {
  if (a.isHole()) return SubtractInFile(a, b);
  if (a.fileOffset == kNowhere) return {kNoExtent, kNoExtent};
  return CutOut(a, DeviceRange(a), DeviceRange(b));
}

std::vector<TExtent> Subtract(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  return SubtractEach(a, b,
                      [](const TExtent& from, const TExtent& cut) { return Subtract(from, cut); });
}

std::vector<TExtent> FileOffsetSubtract(const std::vector<TExtent>& a,
                                        const std::vector<TExtent>& b) {
  return SubtractEach(a, b, SubtractInFile);
}

std::vector<TExtent> Add(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  std::vector<TExtent> all = a;
  all.insert(all.end(), b.begin(), b.end());
  std::sort(all.begin(), all.end(), [](const TExtent& first, const TExtent& second) {
    return FileRange(first).start < FileRange(second).start;
  });
  return all;
}

std::vector<TExtent> OverwriteExtents(const std::vector<TExtent>& a,
                                      const std::vector<TExtent>& b) {
  // Clearing the place first keeps a block map free of overlaps, provided `b` has none of its own.
  return Add(FileOffsetSubtract(a, b), b);
}

std::vector<TExtent> Intersect(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  std::vector<TExtent> common;
  for (const TExtent& first : a) {
    for (const TExtent& second : b) {
      const Range file = Overlap(FileRange(first), FileRange(second));
      if (file.end <= file.start) continue;
      const Range device = Overlap(DeviceRange(first), DeviceRange(second));
      const bool hasFileOffset = first.fileOffset != kNowhere;
      const int64_t inFile = file.end - file.start;
      const int64_t onDevice = first.isHole() ? 0 : std::max<int64_t>(0, device.end - device.start);
      // The shorter overlap counts: {0, 1000, 300} and {100, 1200, 300} share 200 bytes in the
      // file but 100 on the device, which gives {100, 1200, 100}.
      int64_t length = std::min(inFile, onDevice);
      if (!hasFileOffset) length = onDevice;
      // A hole has no device range, so the file alone decides, even if the other extent is data.
      if (first.isHole()) length = hasFileOffset ? inFile : 0;
      if (length <= 0) continue;
      common.push_back({hasFileOffset ? static_cast<uint64_t>(file.start) : kNowhere,
                        onDevice > 0 ? static_cast<uint64_t>(device.start) : kNowhere,
                        static_cast<uint64_t>(length)});
    }
  }
  return common;
}

uint64_t SizeOfOverlappingExtents(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  return SizeOfExtents(Intersect(a, b));
}

// -- Block maps

std::vector<TExtent> ExtentsInBoth(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  std::vector<TExtent> common;
  ForEachOverlap(a, b, [&](const TExtent& first, const TExtent& second) {
    // Both parts were cut to the same stretch, so extents that are split differently in the two
    // files can still match.
    if (first == second) common.push_back(first);
  });
  return common;
}

std::vector<TExtent> SharedData(const std::vector<TExtent>& a, const std::vector<TExtent>& b) {
  std::vector<TExtent> shared = ExtentsInBoth(a, b);
  std::erase_if(shared, [](const TExtent& extent) { return extent.isHole(); });
  return shared;
}

std::vector<TExtent> ExtentsWithin(const std::vector<TExtent>& extents,
                                   const std::vector<TExtent>& ranges) {
  std::vector<TExtent> within;
  ForEachOverlap(extents, ranges,
                 [&](const TExtent& part, const TExtent&) { within.push_back(part); });
  return within;
}

uint64_t SizeOfExtents(const std::vector<TExtent>& extents) {
  return std::accumulate(extents.begin(), extents.end(), uint64_t{0},
                         [](uint64_t size, const TExtent& extent) { return size + extent.length; });
}
