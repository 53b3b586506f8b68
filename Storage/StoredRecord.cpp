#include "Storage/StoredRecord.h"

#include "Storage/IAException.h"
#include "Storage/PropertyStream.h"

size_t StoredRecord::LengthOfFirst(std::span<const uint8_t> bytes) {
  const auto check = [&](bool holds) {
    IAAssert(holds, "no whole record", static_cast<uint32_t>(TPropertyInfo::kBadRecord));
  };
  const auto wordAt = [&](uint64_t offset) -> uint64_t {
    check(offset + 4 <= bytes.size());
    return LoadBigEndian<uint32_t>(&bytes[offset]);
  };
  check(wordAt(0) <= TPropertyInfo::kLongestName);
  uint64_t length = 12 + 2 * wordAt(0);
  const auto type = static_cast<uint32_t>(wordAt(length - 4));
  if (type == "ustr"_4cc) length += 2 * wordAt(length);
  if (type == "blob"_4cc) length += wordAt(length);
  length += TPropertyInfo::FixedLengthOf(type);
  check(length <= bytes.size());
  return length;
}

StoredRecord::StoredRecord(std::span<const uint8_t> bytes)
    : fName(bytes.subspan(4, 2 * LoadBigEndian<uint32_t>(bytes.data()))),
      fRest(bytes.subspan(4 + fName.size())) {}

void StoredRecord::CopyName(std::u16string& name) const {
  name.resize(fName.size() / 2);
  const uint8_t* const stored = fName.data();
  char16_t* const units = name.data();
  for (size_t i = 0, count = name.size(); i < count; ++i) {
    units[i] = LoadBigEndian<uint16_t>(stored + 2 * i);
  }
}

std::vector<TPropertyInfoRef> RestoreRecords(std::span<const uint8_t> bytes, size_t count) {
  TPropertyStream stream({bytes.begin(), bytes.end()});
  IAInputBlock block(stream);
  TPropertyInfoReader reader;
  std::vector<TPropertyInfoRef> records(count);
  for (TPropertyInfoRef& record : records) {
    record = std::static_pointer_cast<const TPropertyInfo>(reader.Restore(block));
  }
  return records;
}
