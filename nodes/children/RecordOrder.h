// The order of a folder's children, for many records at once and without asking the disk.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "fsinfo/FSInfo.h"

// The identifier of a real item's file if the record has read it, else 0.
uint64_t KnownObjectIdentifier(const TFSInfo& record);

// Whether both are containers, both symlinks, or both neither.
bool AreOfOneKind(const TFSInfo& a, const TFSInfo& b);

// TFSInfo::LessThan and TFSInfo::Equal. Where one of two real records was never fetched, their
// names alone decide.
bool IsOrderedBefore(const TFSInfo& a, const TFSInfo& b);
bool IsSameItem(const TFSInfo& a, const TFSInfo& b);
// True only when one record can take the other's place without disturbing the order.
bool HaveSamePlace(const TFSInfo& a, const TFSInfo& b);

// The positions of the records, in the order above. Safe while another thread renames them.
std::vector<uint32_t> SortedPositions(std::span<const TFSInfo::Ptr> records);
