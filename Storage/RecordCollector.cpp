#include "Storage/RecordCollector.h"

#include <algorithm>

size_t RecordCollector::LengthOfFirst(std::span<const uint8_t> bytes) const {
  return StoredRecord::LengthOfFirst(bytes);
}

void RecordCollector::Take(std::span<const uint8_t> bytes) {
  const StoredRecord record(bytes);
  if (!record.HasValue()) fHaveKnownTypes = false;
  if (fAreInOrder && !FollowsPrevious(record)) {
    Finish();
    fAreInOrder = false;
  }
  fLength += bytes.size();
  if (!fAreInOrder) return fRecords.Put(RestoreRecords(bytes, 1).front());

  fLastInRun = fRun.bytes.size();
  fRun.bytes.insert(fRun.bytes.end(), bytes.begin(), bytes.end());
  if (++fRun.count == TPropertyRecords::kLargestChunk) Finish();
}

bool RecordCollector::FollowsPrevious(const StoredRecord& record) {
  const Property previousCode = std::exchange(fCode, record.Code());
  const std::span<const uint8_t> stored = record.StoredName();
  if (fLength > 0 && std::ranges::equal(stored, fStoredName)) return previousCode < fCode;
  fStoredName.assign(stored.begin(), stored.end());
  fName.swap(fNameBefore);
  record.CopyName(fName);
  return fLength == 0 || TPropertyInfo::CompareVKStoreKeys(fNameBefore, fName) < 0;
}

void RecordCollector::Finish() {
  if (fRun.count == 0) return;
  const TPropertyInfoRef last =
      RestoreRecords(std::span(fRun.bytes).subspan(fLastInRun), 1).front();
  // A copy takes no more memory than it needs, and the next run has its buffer already.
  fRecords.Append({fRun.bytes, fRun.count, last});
  fRun.bytes.clear();
  fRun.count = 0;
}
