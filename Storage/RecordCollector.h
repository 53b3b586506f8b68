// Gathers the records that the scan of an image meets.
//
// As long as they come in their order, which they nearly always do, they are kept in their stored
// form and nothing is made of them. Of two equal ones the later one stays.
#pragma once

#include <string>

#include "Storage/PropertyRecords.h"

class RecordCollector final : public IAStoredRecordVisitor {
 public:
  explicit RecordCollector(TPropertyRecords& records) : fRecords(records) {}

  size_t LengthOfFirst(std::span<const uint8_t> bytes) const override;
  void Take(std::span<const uint8_t> record) override;
  // Only after this are all that were taken among the records.
  void Finish();

  // Whether they came in their order, no two of them equal, and all have a type that files have.
  bool AreOrderly() const { return fAreInOrder && fHaveKnownTypes; }
  uint64_t Length() const { return fLength; }  // of all, in their stored form

 private:
  bool FollowsPrevious(const StoredRecord& record);

  TPropertyRecords& fRecords;
  TStoredRun fRun;  // not among the records yet
  size_t fLastInRun = 0;
  // Of the record taken last. The name before it is kept for its memory.
  std::vector<uint8_t> fStoredName;
  std::u16string fName;
  std::u16string fNameBefore;
  Property fCode{};
  uint64_t fLength = 0;
  bool fAreInOrder = true;
  bool fHaveKnownTypes = true;
};
