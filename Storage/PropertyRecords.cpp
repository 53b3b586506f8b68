#include "Storage/PropertyRecords.h"

#include <algorithm>

const TPropertyRecords::Chunk& TPropertyRecords::Part::Records() {
  if (!records) *this = {std::make_shared<Chunk>(RestoreRecords(stored->bytes, stored->count))};
  return *records;
}

TPropertyRecords::TPropertyRecords(const TPropertyRecords& other) {
  *this = other;
}

TPropertyRecords& TPropertyRecords::operator=(const TPropertyRecords& other) {
  for (Part& part : other.fChunks) part.shared = true;
  fChunks = other.fChunks;
  return *this;
}

size_t TPropertyRecords::Count() const {
  size_t count = 0;
  for (const Part& part : fChunks) count += part.Count();
  return count;
}

TPropertyRecords::Iterator TPropertyRecords::LowerBound(const TPropertyInfo& key) const {
  const auto part = std::partition_point(fChunks.begin(), fChunks.end(),
                                         [&](const Part& p) { return p.Last().LessThan(key); });
  if (part == fChunks.end()) return end();
  const Chunk& records = part->Records();
  const auto record = std::partition_point(records.begin(), records.end(),
                                           [&](const auto& r) { return r->LessThan(key); });
  return {*this, static_cast<size_t>(part - fChunks.begin()),
          static_cast<size_t>(record - records.begin())};
}

bool TPropertyRecords::IsAt(const Iterator& place, const TPropertyInfo& key) const {
  return place != end() && place->Equal(key);
}

TPropertyInfoRef TPropertyRecords::Find(const TPropertyInfo& key) const {
  const Iterator place = LowerBound(key);
  return IsAt(place, key) ? *place : nullptr;
}

TPropertyRecords::Chunk& TPropertyRecords::Change(size_t chunk) {
  Part& part = fChunks[chunk];
  const Chunk& records = part.Records();
  if (part.shared) part = {std::make_shared<Chunk>(records)};
  return *part.records;
}

void TPropertyRecords::Put(TPropertyInfoRef record) {
  const bool isLast = fChunks.empty() || fChunks.back().Last().LessThan(*record);
  Iterator place = isLast ? end() : LowerBound(*record);
  if (IsAt(place, *record)) {
    Change(place.fChunk)[place.fIndex] = std::move(record);
    return;
  }
  if (isLast) {
    if (fChunks.empty() || fChunks.back().Count() == kLargestChunk) {
      fChunks.push_back({std::make_shared<Chunk>()});
    }
    Change(fChunks.size() - 1).push_back(std::move(record));
    return;
  }
  Chunk& records = Change(place.fChunk);
  records.insert(records.begin() + static_cast<ptrdiff_t>(place.fIndex), std::move(record));
  if (records.size() > kLargestChunk) {
    const auto middle = records.begin() + kLargestChunk / 2;
    auto back = std::make_shared<Chunk>(middle, records.end());
    records.erase(middle, records.end());
    fChunks.insert(fChunks.begin() + static_cast<ptrdiff_t>(place.fChunk) + 1, {std::move(back)});
  }
}

bool TPropertyRecords::Remove(const TPropertyInfo& key) {
  const Iterator place = LowerBound(key);
  if (!IsAt(place, key)) return false;
  Chunk& records = Change(place.fChunk);
  records.erase(records.begin() + static_cast<ptrdiff_t>(place.fIndex));
  if (records.empty()) fChunks.erase(fChunks.begin() + static_cast<ptrdiff_t>(place.fChunk));
  return true;
}

void TPropertyRecords::Append(TStoredRun run) {
  fChunks.push_back({.stored = std::make_shared<const TStoredRun>(std::move(run))});
}
