// NameIndex finds records by the names that they had when it was made. It is one flat table, since
// a map's allocations for 100,000 names cost a tenth of their listing. Any thread may search it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "fsinfo/FSInfo.h"

class NameIndex {
 public:
  explicit NameIndex(std::span<const TFSInfo::Ptr> records);

  // The position of the first record with that name, as the disk has it.
  std::optional<size_t> Find(std::string_view name) const;
  // The positions of all others, in ascending order.
  const std::vector<size_t>& Doubles() const { return fDoubles; }

 private:
  struct Slot {
    uint32_t hash = 0;
    uint32_t number = 0;  // one more than the position; 0 while the slot is free
  };

  size_t SlotFor(uint32_t hash, const auto& isSameName) const;

  std::vector<TString> fNames;
  std::vector<Slot> fSlots;  // a power of two, and at most half of them taken
  std::vector<size_t> fDoubles;
};
