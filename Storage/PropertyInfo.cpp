#include "Storage/PropertyInfo.h"

#include <algorithm>
#include <vector>

#include "Storage/BTree.h"
#include "Storage/IAException.h"
#include "foundation/UniChars.h"

namespace {

constexpr unsigned kNameOrder = kQkCompareCaseInsensitive | kQkCompareForcedOrdering;

// The type under which a value of that type is stored; "null" when there is none.
uint32_t StoredType(PropertyDataType type) {
  switch (PropertyDataTypeToOSType(type)) {
    case "bool"_4cc:
    case "tiny"_4cc:
    case "shor"_4cc:
    case "long"_4cc:
    case "type"_4cc:
    case "comp"_4cc:
    case "tpnt"_4cc:
    case "dutc"_4cc:
    case "ustr"_4cc:
    case "blob"_4cc:
      return PropertyDataTypeToOSType(type);
    case "qkat"_4cc:
      return "dutc"_4cc;
    case "qkst"_4cc:
      return "ustr"_4cc;
    default:
      return "null"_4cc;
  }
}

uint32_t NameLength(const TString& name) {
  return static_cast<uint32_t>(std::min<int64_t>(name.Length(), TPropertyInfo::kLongestName));
}

// What a value without readable bytes gives: none.
uint32_t BlobLength(const TPropertyValue& value) {
  Blob none;
  value.AsBlob(none, nullptr);
  return none.length;
}

void WriteUnits(IAOutputBlock& block, const TString& text, uint32_t length) {
  const ZvString& string = *text.Held();
  if (const char16_t* const units = string.wideText()) {
    block->WriteBufferOfUInt16(units, length);
  } else {
    block->WriteBufferOfUInt16(string.asciiText(), length);
  }
}

void WriteString(IAOutputBlock& block, const TString& text) {
  const uint32_t length = static_cast<uint32_t>(text.Length());
  block->WriteUInt32(length);
  WriteUnits(block, text, length);
}

void WriteBlob(IAOutputBlock& block, const TPropertyValue& value) {
  uint8_t buffer[BTree::kPageSize];
  Blob bytes{sizeof buffer, 0, buffer};
  if (value.AsBlob(bytes, nullptr) != 0) bytes.length = 0;
  block->WriteUInt32(bytes.length);
  block->WriteBytes(buffer, bytes.length);
}

void WriteDate(IAOutputBlock& block, const UTCDateTime& date) {
  block->WriteUInt16(date.highSeconds);
  block->WriteUInt32(date.lowSeconds);
  block->WriteUInt16(date.fraction);
}

QkAbsoluteTime ReadDate(IAInputBlock& block) {
  UTCDateTime date;
  date.highSeconds = block->ReadUInt16();
  date.lowSeconds = block->ReadUInt32();
  date.fraction = block->ReadUInt16();
  QkAbsoluteTime time = kUTCDateTimeEpoch;
  WzConvertUTCDateTimeToQkAbsoluteTime(date, time);
  return time;
}

Point ReadPoint(IAInputBlock& block) {
  Point point;
  point.v = static_cast<int16_t>(block->ReadUInt16());
  point.h = static_cast<int16_t>(block->ReadUInt16());
  return point;
}

// A length is believed only when so much is left to read: whoever damaged it may have written
// anything.
uint32_t CheckedLength(IAInputBlock& block, uint32_t length, uint32_t unit) {
  if (length > block->BytesLeft() / unit) {
    throw IAException("length passes the end of the block", "", TPropertyInfo::kBadRecord);
  }
  return length;
}

}  // namespace

// -- Order

int TPropertyInfo::CompareVKStoreKeys(const TString& a, const TString& b) {
  if (a.Held() == b.Held()) return 0;
  return _QkStringCompareForBrinda(a.Held(), b.Held(), kNameOrder);
}

int TPropertyInfo::CompareVKStoreKeys(std::u16string_view a, std::u16string_view b) {
  return _QkStringCompareForBrinda(a, b, kNameOrder);
}

int TPropertyInfo::Compare(const TPropertyInfo& other) const {
  if (const int order = CompareVKStoreKeys(fName, other.fName)) return order;
  return fProperty < other.fProperty ? -1 : fProperty > other.fProperty;
}

// -- Writing

bool TPropertyInfo::IsStorable() const {
  return StoredType(fValue.DataType()) != "null"_4cc && StoreSize() <= BTree::kLargestRecord;
}

uint32_t TPropertyInfo::FixedLengthOf(uint32_t storedType) {
  switch (storedType) {
    case "bool"_4cc:
    case "tiny"_4cc:
      return 1;
    case "shor"_4cc:
    case "long"_4cc:
    case "type"_4cc:
    case "tpnt"_4cc:
    case "ustr"_4cc:
    case "blob"_4cc:
      return 4;
    case "comp"_4cc:
    case "dutc"_4cc:
      return 8;
    default:
      return 0;
  }
}

uint32_t TPropertyInfo::StoreSize() const {
  const uint32_t type = StoredType(fValue.DataType());
  uint64_t size = 12 + 2 * NameLength(fName) + FixedLengthOf(type);
  if (type == "ustr"_4cc) size += 2 * static_cast<uint64_t>(fValue.As<TString>().value.Length());
  if (type == "blob"_4cc) size += BlobLength(fValue);
  return static_cast<uint32_t>(std::min<uint64_t>(size, UINT32_MAX));
}

void TPropertyInfo::Store(IAOutputBlock& block) const {
  block->WriteUInt32(NameLength(fName));
  WriteUnits(block, fName, NameLength(fName));
  block->WriteUInt32(static_cast<uint32_t>(fProperty));
  const uint32_t type = StoredType(fValue.DataType());
  block->WriteUInt32(type);
  switch (type) {
    case "bool"_4cc:
      return block->WriteUInt8(fValue.As<bool>(false).value);
    case "tiny"_4cc:
      return block->WriteUInt8(fValue.As<uint8_t>(0).value);
    case "shor"_4cc:
      return block->WriteUInt32(static_cast<uint32_t>(int32_t{fValue.As<int16_t>(0).value}));
    case "long"_4cc:
      return block->WriteUInt32(static_cast<uint32_t>(fValue.As<int32_t>(0).value));
    case "type"_4cc:
      return block->WriteUInt32(fValue.As<uint32_t>(0).value);
    case "comp"_4cc:
      return block->WriteUInt64(static_cast<uint64_t>(fValue.As<int64_t>(0).value));
    case "tpnt"_4cc: {
      const Point point = fValue.As<Point>({}).value;
      block->WriteUInt16(static_cast<uint16_t>(point.v));
      return block->WriteUInt16(static_cast<uint16_t>(point.h));
    }
    case "dutc"_4cc:
      return WriteDate(block, fValue.As<UTCDateTime>({}).value);
    case "ustr"_4cc:
      return WriteString(block, fValue.As<TString>().value);
    case "blob"_4cc:
      return WriteBlob(block, fValue);
  }
}

// -- Reading

IAOrderedStorableRef TPropertyInfoReader::Restore(IAInputBlock& block) {
  TString name = ReadName(block);
  const Property property{block->ReadUInt32()};
  const auto record = [&](auto&& value) {
    return std::make_shared<const TPropertyInfo>(std::move(name), property,
                                                 TPropertyValue(std::move(value)));
  };
  switch (block->ReadUInt32()) {
    case "bool"_4cc:
      return record(block->ReadUInt8() != 0);
    case "tiny"_4cc:
      return record(block->ReadUInt8());
    case "shor"_4cc:
      return record(static_cast<int16_t>(block->ReadUInt32()));
    case "long"_4cc:
      return record(static_cast<int32_t>(block->ReadUInt32()));
    case "type"_4cc:
      return record(block->ReadUInt32());
    case "comp"_4cc:
      return record(static_cast<int64_t>(block->ReadUInt64()));
    case "tpnt"_4cc:
      return record(ReadPoint(block));
    case "dutc"_4cc:
      return record(ReadDate(block));
    case "ustr"_4cc:
      return record(ReadString(block));
    case "blob"_4cc:
      return record(ReadBlob(block));
    default:
      return record(TPropertyValue());
  }
}

TString TPropertyInfoReader::ReadName(IAInputBlock& block) {
  const uint32_t length = block->ReadUInt32();
  if (length > TPropertyInfo::kLongestName) {
    throw IAException("name too long", "", TPropertyInfo::kBadRecord);
  }
  fUnits.resize(length);
  block->ReadBufferOfUInt16(fUnits.data(), length);
  if (fUnits != fNameUnits) {
    fName.SetFromUniChars(fUnits.data(), length);
    fNameUnits.swap(fUnits);
  }
  return fName;
}

TString TPropertyInfoReader::ReadString(IAInputBlock& block) {
  const uint32_t length = CheckedLength(block, block->ReadUInt32(), sizeof(char16_t));
  fUnits.resize(length);
  block->ReadBufferOfUInt16(fUnits.data(), length);
  TString text;
  text.SetFromUniChars(fUnits.data(), length);
  return text;
}

TPropertyValue TPropertyInfoReader::ReadBlob(IAInputBlock& block) {
  const uint32_t length = CheckedLength(block, block->ReadUInt32(), 1);
  uint8_t small[256];
  std::vector<uint8_t> large(length > sizeof small ? length : 0);
  uint8_t* const bytes = large.empty() ? small : large.data();
  block->ReadBytes(bytes, length);
  return TPropertyValue(Blob{length, length, bytes});
}
