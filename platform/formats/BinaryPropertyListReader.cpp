// The binary format: "bplist00", the objects, a table of where each begins, and a trailer of 32
// bytes that tells how to read the table. Containers name their contents by number, so that a file
// can hold loops, and a few bytes can stand for more objects than any memory holds.

#include <algorithm>
#include <bit>

#include "platform/formats/PropertyListFormats.h"
#include "platform/objects/Unicode.h"
#include "platform/objects/Values.h"

namespace {

using Bytes = std::span<const uint8_t>;

constexpr size_t kHeaderSize = kBinaryPropertyListMark.size();
constexpr size_t kTrailerSize = 32;

// An unsigned number of at most 8 bytes, the highest first.
uint64_t Unsigned(Bytes bytes) {
  uint64_t value = 0;
  for (const uint8_t byte : bytes) value = value << 8 | byte;
  return value;
}

class Reader {
 public:
  explicit Reader(Bytes file) : fFile(file) {}

  TRef<ZvObject*> ReadFile() {
    if (fFile.size() < kHeaderSize + kTrailerSize) return nullptr;
    const Bytes trailer = fFile.last(kTrailerSize);
    fOffsetSize = trailer[6];
    fReferenceSize = trailer[7];
    const uint64_t count = Unsigned(trailer.subspan(8, 8));
    const uint64_t top = Unsigned(trailer.subspan(16, 8));
    const uint64_t table = Unsigned(trailer.subspan(24, 8));
    const size_t end = fFile.size() - kTrailerSize;
    if (fOffsetSize < 1 || fOffsetSize > 8 || fReferenceSize < 1 || fReferenceSize > 8 ||
        table < kHeaderSize || table > end || count > (end - table) / fOffsetSize || top >= count)
      return nullptr;
    fOffsets = fFile.subspan(table, end - table);
    fFile = fFile.first(table);
    fUnread = table;
    fParts.resize(count);
    const Part* const part = ReadPart(top, 0);
    return part ? part->object : nullptr;
  }

 private:
  // An object that was read, and what it is when everything inside is written out.
  struct Part {
    TRef<ZvObject*> object;
    int height = 0;
    size_t count = 1;  // of objects
    size_t size = 0;   // of strings and data, and of the indentation that XML would have
  };

  // Without shared containers a list has fewer objects than its file has bytes.
  size_t MaxCount() const { return std::max<size_t>(fFile.size(), 1 << 20); }

  // The object of a number, read at the first call; null when it is damaged. A loop ends by its
  // depth.
  const Part* ReadPart(uint64_t number, int depth) {
    if (number >= fParts.size() || depth > kMaxPropertyListDepth) return nullptr;
    Part& part = fParts[number];
    if (part.object) return &part;
    const uint64_t offset = Unsigned(fOffsets.subspan(number * fOffsetSize, fOffsetSize));
    if (offset < kHeaderSize || offset >= fFile.size()) return nullptr;
    const uint8_t marker = fFile[offset];
    const Bytes rest = fFile.subspan(offset + 1);
    switch (marker >> 4) {
      case 0x0:
        if (marker == 0x08) part.object = kQkBooleanFalse;
        if (marker == 0x09) part.object = kQkBooleanTrue;
        break;
      case 0x1:
        part.object = ReadInteger(marker & 0xF, rest);
        break;
      case 0x2:
        if (marker == 0x22 && rest.size() >= 4)
          part.object = ZvNumber::with(static_cast<double>(
              std::bit_cast<float>(static_cast<uint32_t>(Unsigned(rest.first(4))))));
        if (marker == 0x23 && rest.size() >= 8) part.object = ZvNumber::with(ReadDouble(rest));
        break;
      case 0x3:
        if (marker == 0x33 && rest.size() >= 8) part.object = ZvDate::with(ReadDouble(rest));
        break;
      case 0x4:
        if (const auto bytes = Content(marker, rest, 1)) {
          part.object = ZvData::with(*bytes);
          part.size = bytes->size();
        }
        break;
      case 0x5:
        if (const auto bytes = Content(marker, rest, 1)) {
          const std::string_view text(reinterpret_cast<const char*>(bytes->data()), bytes->size());
          if (IsAsciiText(text)) part.object = ZvString::withUTF8(text);
          part.size = bytes->size();
        }
        break;
      case 0x6:
        if (const auto bytes = Content(marker, rest, 2)) {
          std::u16string units;
          for (size_t i = 0; i < bytes->size(); i += 2)
            units.push_back(static_cast<char16_t>(Unsigned(bytes->subspan(i, 2))));
          part.object = ZvString::withCharacters(units);
          part.size = bytes->size();
        }
        break;
      case 0xA:
        if (const auto bytes = Content(marker, rest, fReferenceSize))
          ReadArray(part, *bytes, depth);
        break;
      case 0xD:
        if (const auto bytes = Content(marker, rest, 2 * fReferenceSize))
          ReadDictionary(part, *bytes, depth);
        break;
      default:
        break;
    }
    return part.object ? &part : nullptr;
  }

  static double ReadDouble(Bytes rest) { return std::bit_cast<double>(Unsigned(rest.first(8))); }

  // 1, 2 and 4 bytes hold unsigned numbers, 8 and 16 signed ones.
  static TRef<ZvObject*> ReadInteger(int sizePower, Bytes rest) {
    if (sizePower > 4 || rest.size() < size_t{1} << sizePower) return nullptr;
    if (sizePower < 4) {
      const uint64_t value = Unsigned(rest.first(size_t{1} << sizePower));
      return ZvNumber::with(static_cast<int64_t>(value));
    }
    const auto high = static_cast<int64_t>(Unsigned(rest.first(8)));
    const auto value = static_cast<int64_t>(Unsigned(rest.subspan(8, 8)));
    return high == (value < 0 ? -1 : 0) ? ZvNumber::with(value) : nullptr;
  }

  // The content of an object that tells how many elements it has. Nothing when they are not there.
  // No two objects of a sound file share bytes: all contents together fit into it.
  std::optional<Bytes> Content(uint8_t marker, Bytes rest, size_t elementSize) {
    uint64_t count = marker & 0xF;
    if (count == 0xF) {
      if (rest.empty() || rest[0] < 0x10 || rest[0] > 0x13) return std::nullopt;
      const size_t size = size_t{1} << (rest[0] & 0xF);
      if (rest.size() <= size) return std::nullopt;
      count = Unsigned(rest.subspan(1, size));
      rest = rest.subspan(1 + size);
    }
    if (count > rest.size() / elementSize) return std::nullopt;
    const Bytes content = rest.first(count * elementSize);
    if (content.size() > fUnread) return std::nullopt;
    fUnread -= content.size();
    return content;
  }

  // Reads the next object that a container names, and counts it in.
  const Part* ReadInner(Part& container, Bytes& references, int depth) {
    const Part* const inner = ReadPart(Unsigned(references.first(fReferenceSize)), depth + 1);
    references = references.subspan(fReferenceSize);
    if (!inner) return nullptr;
    container.height = std::max(container.height, inner->height + 1);
    container.count += inner->count;
    container.size += inner->size + inner->count;
    const bool tooLarge = container.height > kMaxPropertyListDepth ||
                          container.count > MaxCount() ||
                          container.size > MaxUnfoldedSize(fFile.size());
    return tooLarge ? nullptr : inner;
  }

  void ReadArray(Part& array, Bytes references, int depth) {
    std::vector<TRef<ZvObject*>> objects;
    objects.reserve(references.size() / fReferenceSize);
    while (!references.empty()) {
      const Part* const value = ReadInner(array, references, depth);
      if (!value) return;
      objects.push_back(value->object);
    }
    array.object = ZvArray::with(std::move(objects));
  }

  // All keys stand before all values.
  void ReadDictionary(Part& dictionary, Bytes references, int depth) {
    Bytes keys = references.first(references.size() / 2);
    Bytes values = references.subspan(references.size() / 2);
    QkDictionary::Map entries;
    while (!keys.empty()) {
      const Part* const key = ReadInner(dictionary, keys, depth);
      if (!key || key->object->typeID() != kQkTypeString) return;
      const Part* const value = ReadInner(dictionary, values, depth);
      if (!value) return;
      entries.insert_or_assign(key->object, value->object);
    }
    dictionary.object = ZvDictionary::with(std::move(entries));
  }

  Bytes fFile;  // without table and trailer
  Bytes fOffsets;
  size_t fOffsetSize = 0;
  size_t fReferenceSize = 0;
  std::vector<Part> fParts;
  size_t fUnread = 0;
};

}  // namespace

TRef<ZvObject*> ReadBinaryPropertyList(std::span<const uint8_t> bytes) {
  return Reader(bytes).ReadFile();
}
