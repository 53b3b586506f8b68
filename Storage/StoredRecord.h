// Records in the form that they have in the file, docs/store-file.md, and the way out of it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Storage/PropertyInfo.h"

// Looks at the bytes of one record, which LengthOfFirst has measured.
class StoredRecord {
 public:
  // Throws when the bytes do not begin with a whole record.
  static size_t LengthOfFirst(std::span<const uint8_t> bytes);

  explicit StoredRecord(std::span<const uint8_t> bytes);

  std::span<const uint8_t> StoredName() const { return fName; }
  void CopyName(std::u16string& name) const;
  Property Code() const { return Property{LoadBigEndian<uint32_t>(fRest.data())}; }
  bool HasValue() const { return fRest.size() > 8; }  // one of an unknown type has none

 private:
  std::span<const uint8_t> fName;
  std::span<const uint8_t> fRest;
};

// Makes that many records, which follow each other in the bytes.
std::vector<TPropertyInfoRef> RestoreRecords(std::span<const uint8_t> bytes, size_t count);
