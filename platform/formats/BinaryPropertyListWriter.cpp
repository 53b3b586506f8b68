/*
 * Writes a property list in the binary format, in two passes. Collect walks the tree first and
 * gives the objects their numbers, because the width of a reference depends on how many there are.
 * Write then puts out the parts in that order, notes where each begins, and adds the offset table
 * and the trailer. A list that is nested too deeply or holds an object of another type gives
 * nothing. The members are not reset, so a Writer serves for one list.
 */
#include <bit>
#include <unordered_map>

#include "platform/formats/PropertyListFormats.h"
#include "platform/objects/Unicode.h"
#include "platform/objects/Values.h"

namespace {

class Writer {
 public:
  std::optional<std::vector<uint8_t>> Write(QkTypeRef list) {
    if (!Collect(list, 0)) return std::nullopt;
    // The highest number is one less than the count, so a size that holds the count holds every
    // reference. 256 parts already take 2 bytes each.
    fReferenceSize = SizeOf(fParts.size());
    fBytes.assign(kBinaryPropertyListMark.begin(), kBinaryPropertyListMark.end());
    std::vector<size_t> offsets;
    for (const Part& part : fParts) {
      offsets.push_back(fBytes.size());
      WritePart(part);
    }
    const size_t table = fBytes.size();
    // The table comes after all objects, so each offset is smaller than its own and fits the same
    // size.
    const size_t offsetSize = SizeOf(table);
    for (const size_t offset : offsets) Append(offset, offsetSize);
    // The trailer must have exactly 32 bytes, 6 + 1 + 1 + 8 + 8 + 8, as the reader finds its
    // fields by their distance from the end of the file.
    Append(0, 6);
    Append(offsetSize, 1);
    Append(fReferenceSize, 1);
    Append(fParts.size(), 8);
    Append(0, 8);  // the first object is the list
    Append(table, 8);
    // A member is not moved on return by itself; without this the whole file would be copied.
    return std::move(fBytes);
  }

 private:
  struct Part {
    QkTypeRef object;
    std::vector<size_t> contents;  // numbers of parts; of a dictionary, all keys before all values
  };

  // Gives the object and everything inside a number. Equal strings share one: keys come again and
  // again. Other values do not, as an integer may equal a real.
  std::optional<size_t> Collect(QkTypeRef object, int depth) {
    if (depth > kMaxPropertyListDepth) return std::nullopt;
    // A shared string counts too, since its container still writes a reference to it.
    ++fReferences;
    const size_t number = fParts.size();
    std::vector<QkTypeRef> contents;
    switch (object->typeID()) {
      case kQkTypeString: {
        // The number noted here is right only if the string gets a part of its own below. When a
        // known string may not be shared, it gets another part and the map keeps the first.
        const auto [known, isNew] = fStrings.try_emplace(object, number);
        if (!isNew && MayShare(*static_cast<QkStringRef>(object))) return known->second;
        break;
      }
      case kQkTypeBoolean:
      case kQkTypeNumber:
      case kQkTypeDate:
      case kQkTypeData:
        break;
      case kQkTypeArray:
        for (const auto& value : *static_cast<QkArrayRef>(object)) contents.push_back(value.get());
        break;
      case kQkTypeDictionary: {
        const auto entries = SortedEntries(*static_cast<QkDictionaryRef>(object));
        if (!entries) return std::nullopt;
        for (const PropertyListEntry& entry : *entries) contents.push_back(entry.key);
        for (const PropertyListEntry& entry : *entries) contents.push_back(entry.value);
        break;
      }
      default:
        return std::nullopt;
    }
    // The part takes its place before its contents do, so that it sits at the number chosen above
    // and the list itself is number 0.
    fParts.push_back({object, {}});
    std::vector<size_t> numbers;
    numbers.reserve(contents.size());
    for (const QkTypeRef inner : contents) {
      const std::optional<size_t> innerNumber = Collect(inner, depth + 1);
      if (!innerNumber) return std::nullopt;
      numbers.push_back(*innerNumber);
    }
    // Collecting the contents has made fParts grow and perhaps move, so the part is looked up
    // again by its number.
    fParts[number].contents = std::move(numbers);
    return number;
  }

  // What is written must be readable, so sharing ends well before the reader's limit. Each
  // reference takes at least a byte of the file.
  bool MayShare(const QkString& string) {
    const size_t size = string.length() * (string.isAscii() ? 1 : 2);
    if (fSharedSize + size > MaxUnfoldedSize(fReferences) / 2) return false;
    fSharedSize += size;
    return true;
  }

  void WritePart(const Part& part) {
    switch (part.object->typeID()) {
      case kQkTypeString:
        WriteString(*static_cast<QkStringRef>(part.object));
        break;
      case kQkTypeBoolean:
        Append(static_cast<QkNumberRef>(part.object)->boolValue() ? 0x09 : 0x08, 1);
        break;
      case kQkTypeNumber: {
        const auto& number = *static_cast<QkNumberRef>(part.object);
        if (number.isDouble()) {
          Append(0x23, 1);
          Append(std::bit_cast<uint64_t>(number.doubleValue()), 8);
        } else {
          WriteInteger(static_cast<uint64_t>(number.int64Value()));
        }
        break;
      }
      case kQkTypeDate:
        Append(0x33, 1);
        Append(std::bit_cast<uint64_t>(static_cast<QkDateRef>(part.object)->absoluteTime()), 8);
        break;
      case kQkTypeData: {
        const std::span<const uint8_t> bytes = static_cast<QkDataRef>(part.object)->bytes();
        WriteMarker(0x40, bytes.size());
        fBytes.insert(fBytes.end(), bytes.begin(), bytes.end());
        break;
      }
      default: {
        const bool isArray = part.object->typeID() == kQkTypeArray;
        // A dictionary counts entries, not references: three entries have six contents and the
        // marker 0xD3.
        WriteMarker(isArray ? 0xA0 : 0xD0, part.contents.size() / (isArray ? 1 : 2));
        for (const size_t number : part.contents) Append(number, fReferenceSize);
      }
    }
  }

  void WriteString(const QkString& string) {
    const std::string_view utf8 = string.utf8();
    if (IsAsciiText(utf8)) {
      WriteMarker(0x50, utf8.size());
      fBytes.insert(fBytes.end(), utf8.begin(), utf8.end());
      return;
    }
    const std::u16string units = string.characters(string.fullRange());
    // The count is of UTF-16 units, so a character that needs a surrogate pair counts as two.
    WriteMarker(0x60, units.size());
    for (const char16_t unit : units) Append(unit, 2);
  }

  // The low four bits hold a count up to 14; 15 says that an integer with the count follows. Data
  // of 20 bytes begins with 0x4F, 0x10, 0x14.
  void WriteMarker(uint8_t kind, size_t count) {
    Append(kind | (count < 15 ? count : 15), 1);
    if (count >= 15) WriteInteger(count);
  }

  // A negative number takes all 8 bytes: shorter ones have no sign.
  void WriteInteger(uint64_t value) {
    const size_t size = SizeOf(value);
    // The low bits tell the size as a power of two: 300 needs 2 bytes and becomes 0x11, 0x01,
    // 0x2C.
    Append(0x10 | static_cast<uint64_t>(std::countr_zero(size)), 1);
    Append(value, size);
  }

  // The bytes that hold a number: 1, 2, 4 or 8.
  static size_t SizeOf(uint64_t value) {
    return value <= UINT8_MAX ? 1 : value <= UINT16_MAX ? 2 : value <= UINT32_MAX ? 4 : 8;
  }

  // Highest byte first. Shifting by 64 or more would be undefined, so bytes beyond the eighth are
  // 0.
  void Append(uint64_t value, size_t size) {
    while (size-- > 0) fBytes.push_back(static_cast<uint8_t>(size < 8 ? value >> (8 * size) : 0));
  }

  std::vector<Part> fParts;
  std::unordered_map<QkTypeRef, size_t, ObjectHash, ObjectEqual> fStrings;
  size_t fReferences = 0;
  size_t fSharedSize = 0;  // what sharing strings has saved
  size_t fReferenceSize = 0;
  std::vector<uint8_t> fBytes;
};

}  // namespace

std::optional<std::vector<uint8_t>> WriteBinaryPropertyList(QkTypeRef list) {
  return Writer().Write(list);
}
