#include "nodes/children/RecordOrder.h"

#include <algorithm>
#include <numeric>

#include "platform/items/ItemFacts.h"

namespace {

// Telling more of such a pair than their names would read the disk.
bool GoByNameAlone(const TFSInfo& a, const TFSInfo& b) {
  return !a.IsVirtual() && !b.IsVirtual() &&
         (a.Has(RecordFlag::kNeverFetched) || b.Has(RecordFlag::kNeverFetched));
}

// std::sort reads outside its range when an answer changes midway. A heap never does.
void SortByRecords(std::span<uint32_t> positions, std::span<const TFSInfo::Ptr> records) {
  const auto isBefore = [&](uint32_t a, uint32_t b) {
    return IsOrderedBefore(*records[a], *records[b]);
  };
  std::ranges::make_heap(positions, isBefore);
  std::ranges::sort_heap(positions, isBefore);
}

// Real items go by name first. Reading each name once spares two locks for every comparison.
void SortByNames(std::span<uint32_t> positions, std::span<const TFSInfo::Ptr> records) {
  std::vector<TString> names;
  names.reserve(records.size());
  for (const TFSInfo::Ptr& record : records) names.push_back(record->Name());
  std::ranges::sort(positions,
                    [&](uint32_t a, uint32_t b) { return names[a].StringCompare(names[b]) < 0; });

  for (auto run = positions.begin(); run != positions.end();) {
    const auto end = std::find_if(run + 1, positions.end(),
                                  [&](uint32_t next) { return names[next] != names[*run]; });
    if (end - run > 1) SortByRecords({run, end}, records);
    run = end;
  }
}

}  // namespace

uint64_t KnownObjectIdentifier(const TFSInfo& record) {
  const TRef<QkURLRef> url = record.IsVirtual() ? nullptr : record.ItemURL();
  if (!url) return 0;
  ItemFacts facts;
  url->knownValues().getFacts(facts);
  return facts.known & kStatusFacts ? facts.identifier : 0;
}

bool AreOfOneKind(const TFSInfo& a, const TFSInfo& b) {
  return a.IsContainer() == b.IsContainer() && a.IsSymlink() == b.IsSymlink();
}

bool IsOrderedBefore(const TFSInfo& a, const TFSInfo& b) {
  return GoByNameAlone(a, b) ? a.Name().StringCompare(b.Name()) < 0 : a.LessThan(b);
}

bool IsSameItem(const TFSInfo& a, const TFSInfo& b) {
  if (&a == &b) return true;
  if (GoByNameAlone(a, b)) return a.Name() == b.Name() && AreOfOneKind(a, b);
  // A device has no URL for Equal to go by.
  return a.VirtualType() == FSInfoVirtualType::MediaDevice ? a.SameIdentity(b) : a.Equal(b);
}

bool HaveSamePlace(const TFSInfo& a, const TFSInfo& b) {
  return !a.IsVirtual() && !b.IsVirtual() && a.Name() == b.Name() &&
         KnownObjectIdentifier(a) == KnownObjectIdentifier(b);
}

std::vector<uint32_t> SortedPositions(std::span<const TFSInfo::Ptr> records) {
  std::vector<uint32_t> positions(records.size());
  std::iota(positions.begin(), positions.end(), 0);
  if (std::ranges::any_of(records, &TFSInfo::IsVirtual)) {
    SortByRecords(positions, records);
  } else {
    SortByNames(positions, records);
  }
  return positions;
}
