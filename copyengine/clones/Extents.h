// Arithmetic on lists of extents, to find out which data files share. Offsets count as signed
// numbers; -1 stands for one that an extent does not have. Nothing here looks at the disk.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "fsaccess/items/CopyKinds.h"

// -- Any extents

// The parts of `a` that `b` does not cover on the device, or in the file when `a` is a hole. A
// missing part is {-1, -1, 0}.
std::pair<TExtent, TExtent> Subtract(const TExtent& a, const TExtent& b);
// The same with whole lists, for those extents whose ranges in the file overlap.
std::vector<TExtent> Subtract(const std::vector<TExtent>& a, const std::vector<TExtent>& b);
// The parts of `a` whose range in the file `b` does not cover, wherever their data lies.
std::vector<TExtent> FileOffsetSubtract(const std::vector<TExtent>& a,
                                        const std::vector<TExtent>& b);

// Both lists in one, by file offset.
std::vector<TExtent> Add(const std::vector<TExtent>& a, const std::vector<TExtent>& b);
// `a`, with `b` in place of what it covers.
std::vector<TExtent> OverwriteExtents(const std::vector<TExtent>& a, const std::vector<TExtent>& b);

// What overlaps both in the file and on the device. Extents need not be aligned with each other for
// that, so this alone does not tell that two files have the same data.
std::vector<TExtent> Intersect(const std::vector<TExtent>& a, const std::vector<TExtent>& b);
uint64_t SizeOfOverlappingExtents(const std::vector<TExtent>& a, const std::vector<TExtent>& b);

// -- Block maps: the extents of one file in its order, without overlaps

// The parts that are the same in both files: they have the same place in the file, and on the
// device too or are holes in both.
std::vector<TExtent> ExtentsInBoth(const std::vector<TExtent>& a, const std::vector<TExtent>& b);
// The same without the holes.
std::vector<TExtent> SharedData(const std::vector<TExtent>& a, const std::vector<TExtent>& b);
// The parts that lie in the ranges of the file that the second list covers.
std::vector<TExtent> ExtentsWithin(const std::vector<TExtent>& extents,
                                   const std::vector<TExtent>& ranges);

uint64_t SizeOfExtents(const std::vector<TExtent>& extents);
