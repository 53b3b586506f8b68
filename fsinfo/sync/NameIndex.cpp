/*
 * Builds a hash table with linear probing over the names of a list of records and looks names up
 * in it. Names are copied and hashed in parallel; the slots are then filled by one thread in list
 * order, so the first of several equal names gets the slot and the later ones go to fDoubles.
 */
#include "fsinfo/sync/NameIndex.h"

#include <bit>

#include "platform/threads/Parallel.h"

namespace {

constexpr size_t kNamesAtOnce = 4096;

uint32_t HashOf(std::string_view name) {
  return static_cast<uint32_t>(std::hash<std::string_view>()(name));
}

}  // namespace

// The slot of the name, or the free one that it would take.
size_t NameIndex::SlotFor(uint32_t hash, const auto& isSameName) const {
  // The mask replaces a modulo because the size is a power of two: 3 records give bit_ceil(7) = 8
  // slots and mask 7. A free slot always remains, which ends the search.
  const size_t mask = fSlots.size() - 1;
  for (size_t at = hash & mask;; at = (at + 1) & mask) {
    const Slot& slot = fSlots[at];
    if (slot.number == 0 || (slot.hash == hash && isSameName(fNames[slot.number - 1]))) return at;
  }
}

NameIndex::NameIndex(std::span<const TFSInfo::Ptr> records)
    : fNames(records.size()), fSlots(std::bit_ceil(2 * records.size() + 1)) {
  std::vector<uint32_t> hashes(records.size());
  ForEachRangeInParallel(records.size(), kNamesAtOnce, [&](size_t begin, size_t end) {
    for (size_t i = begin; i < end; ++i) {
      fNames[i] = records[i]->Name();
      hashes[i] = HashOf(fNames[i].Utf8());
    }
  });
  for (size_t i = 0; i < records.size(); ++i) {
    Slot& slot = fSlots[SlotFor(hashes[i], [&](const TString& name) { return name == fNames[i]; })];
    if (slot.number == 0) {
      slot = {hashes[i], static_cast<uint32_t>(i + 1)};
    } else {
      fDoubles.push_back(i);
    }
  }
}

std::optional<size_t> NameIndex::Find(std::string_view name) const {
  const auto isSameName = [&](const TString& known) { return known.Utf8() == name; };
  const Slot& slot = fSlots[SlotFor(HashOf(name), isSameName)];
  return slot.number == 0 ? std::nullopt : std::optional<size_t>(slot.number - 1);
}
