/*
 * Reads icon family data into names and pictures, and writes them back. The parser checks each
 * length against the bytes that are left, passes over unknown tags and sorts the pictures by size;
 * the writer puts the names first and then the pictures, each in their order. Hash and comparison
 * both go by the names and the bytes of the PNG files, which QkIcon needs to find an equal icon
 * that exists already.
 */
#include "platform/icons/IconFamily.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "platform/files/Files.h"
#include "platform/formats/BigEndian.h"

namespace {

constexpr uint32_t kMagic = 0x564B4946;    // 'VKIF'
constexpr uint32_t kPNGTag = 0x706E6720;   // 'png '
constexpr uint32_t kNameTag = 0x6E616D65;  // 'name'
constexpr size_t kHeaderSize = 8;          // of the whole and of each entry

std::string_view AsText(std::span<const uint8_t> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

template <class Bytes>
void AppendEntry(std::vector<uint8_t>& to, uint32_t tag, const Bytes& bytes) {
  // The length counts the content alone, without the 8 bytes of tag and length.
  AppendBigEndian(to, tag);
  AppendBigEndian(to, static_cast<uint32_t>(bytes.size()));
  to.insert(to.end(), bytes.begin(), bytes.end());
}

}  // namespace

std::optional<IconFamily> IconFamily::parse(std::span<const uint8_t> bytes) {
  if (bytes.size() < kHeaderSize || LoadBigEndian<uint32_t>(&bytes[0]) != kMagic)
    return std::nullopt;
  uint32_t entries = LoadBigEndian<uint32_t>(&bytes[4]);
  bytes = bytes.subspan(kHeaderSize);

  std::vector<TRef<ZvObject*>> names;
  std::vector<TRef<JzImageRef>> images;
  // The count is taken from the data, but a huge one does no harm: each entry uses up at least 8
  // bytes, and the loop gives up when fewer are left.
  for (; entries > 0; --entries) {
    if (bytes.size() < kHeaderSize) return std::nullopt;
    const uint32_t tag = LoadBigEndian<uint32_t>(&bytes[0]);
    const uint32_t length = LoadBigEndian<uint32_t>(&bytes[4]);
    // The check above keeps the subtraction from going below zero, whereas a sum of length and
    // header could overflow. With 20 bytes left, a length of 12 passes and 13 is refused.
    if (length > bytes.size() - kHeaderSize) return std::nullopt;
    const std::span<const uint8_t> content = bytes.subspan(kHeaderSize, length);
    bytes = bytes.subspan(kHeaderSize + length);

    if (tag == kPNGTag) {
      images.push_back(JzImage::withPNG(ZvData::with(content).get()));
      if (!images.back()) return std::nullopt;
    } else if (tag == kNameTag) {
      // Clients make file names of these, so a path must not pass for one.
      if (!Files::IsItemName(AsText(content))) return std::nullopt;
      names.push_back(ZvString::withFileName(AsText(content)));
    }
  }
  if (names.empty() && images.empty()) return std::nullopt;
  // Pictures of the same size keep their order, so that data written from this family are read
  // back as an equal one.
  std::ranges::stable_sort(images, {}, [](const auto& image) { return image->pixels(); });
  return IconFamily{ZvArray::with(std::move(names)), std::move(images)};
}

TRef<ZvData*> IconFamily::data() const {
  std::vector<uint8_t> bytes;
  AppendBigEndian(bytes, kMagic);
  AppendBigEndian(bytes, static_cast<uint32_t>(names->count() + images.size()));
  for (const TRef<ZvObject*>& name : *names) {
    // The cast relies on the list holding nothing but strings.
    AppendEntry(bytes, kNameTag, static_cast<QkStringRef>(name.get())->utf8());
  }
  for (const TRef<JzImageRef>& image : images) AppendEntry(bytes, kPNGTag, image->png()->bytes());
  return ZvData::with(std::move(bytes));
}

size_t IconFamily::hash() const {
  size_t hash = 0;
  // The factor makes the order count: hashes 1 and 2 give 31 * 1 + 2 = 33, the other way round 63.
  for (const TRef<ZvObject*>& name : *names) hash = 31 * hash + name->hash();
  for (const TRef<JzImageRef>& image : images) {
    hash = 31 * hash + std::hash<std::string_view>()(AsText(image->png()->bytes()));
  }
  return hash;
}

bool IconFamily::operator==(const IconFamily& other) const {
  return names->isEqual(other.names.get()) &&
         std::ranges::equal(images, other.images, [](const auto& a, const auto& b) {
           return QkEqual(a->png(), b->png());
         });
}
