// Records for tests and benchmarks.
#pragma once

#include <string>

#include "Storage/PropertyRecords.h"

template <class T>
void Put(TPropertyRecords& records, const TString& name, Property code, const T& value) {
  records.Put(std::make_shared<const TPropertyInfo>(name, code, TPropertyValue(value)));
}

inline TString SampleName(size_t item) {
  const std::string number = std::to_string(item);
  const std::string zeros(number.size() < 5 ? 5 - number.size() : 0, '0');
  return "Holiday picture " + zeros + number + ".jpeg";
}

// What a folder holds whose items were placed by hand: a position and the date added for each, and
// a comment for every third. 3,000 items have 7,000 records.
inline TPropertyRecords SampleRecords(size_t items) {
  TPropertyRecords records;
  for (size_t i = 0; i < items; ++i) {
    const TString name = SampleName(i);
    uint8_t place[16] = {0, 0, 0, static_cast<uint8_t>(i), 0, 0, static_cast<uint8_t>(i >> 8)};
    Put(records, name, "Iloc"_4cc, Blob{sizeof place, sizeof place, place});
    Put(records, name, "pAdd"_4cc, QkAbsoluteTime{7e8 + static_cast<double>(i)});
    if (i % 3 == 0) Put(records, name, "cmmt"_4cc, TString("Taken on the second day"));
  }
  return records;
}

// "name:code name:code"
inline std::string Describe(const TPropertyRecords& records) {
  std::string text;
  for (const TPropertyInfoRef& record : records) {
    const uint32_t code = static_cast<uint32_t>(record->Code());
    if (!text.empty()) text += ' ';
    text += record->Name().Str() + ':';
    for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(code >> shift);
  }
  return text;
}
