/*
 * Searches the section headers of a 64-bit little-endian ELF file for one section and parses its
 * bytes as a property list. ReadEmbeddedInfo goes from the file header to the section table, then
 * to the table of names and last to the section, with offsets and sizes that the file itself
 * states. Its reads go through ProgramFile, which answers a missing file, a short read or an
 * oversized part with nullopt, and that ends in null.
 */
#include "platform/system/EmbeddedInfo.h"

#include <elf.h>

#include <cstring>
#include <optional>

#include "platform/formats/PropertyList.h"

namespace {

constexpr std::string_view kSection = ".info_plist";

// More than any such section or table of names has.
constexpr uint64_t kMaxPartSize = 16 * 1024 * 1024;

class ProgramFile {
 public:
  explicit ProgramFile(QkURLRef url) : fStream(QkReadStream::withURL(url)) {
    if (fStream && !fStream->open()) fStream = nullptr;
  }

  // A part of the file. Nothing when it is not there as a whole.
  std::optional<std::vector<uint8_t>> ReadPart(uint64_t offset, uint64_t size) const {
    // The limit has to be checked before the buffer is allocated, since a damaged header can state
    // any size.
    if (!fStream || offset > INT64_MAX || size > kMaxPartSize) return std::nullopt;
    std::vector<uint8_t> bytes(size);
    fStream->seek(offset);
    if (fStream->read(bytes) != size) return std::nullopt;
    return bytes;
  }

  template <class T>
  std::optional<T> ReadRecord(uint64_t offset) const {
    const auto bytes = ReadPart(offset, sizeof(T));
    if (!bytes) return std::nullopt;
    T record;
    std::memcpy(&record, bytes->data(), sizeof record);
    return record;
  }

 private:
  TRef<QkReadStream*> fStream;  // null when there is no such file
};

}  // namespace

TRef<QkDictionaryRef> ReadEmbeddedInfo(QkURLRef url) {
  const ProgramFile file(url);
  const auto header = file.ReadRecord<Elf64_Ehdr>(0);
  // An index that must be below e_shnum also rules out a file with no sections, so
  // sections[e_shstrndx] below is in range.
  if (!header || std::memcmp(header->e_ident, ELFMAG, SELFMAG) != 0 ||
      header->e_ident[EI_CLASS] != ELFCLASS64 || header->e_ident[EI_DATA] != ELFDATA2LSB ||
      header->e_shentsize != sizeof(Elf64_Shdr) || header->e_shstrndx >= header->e_shnum)
    return nullptr;
  const auto table = file.ReadPart(header->e_shoff, header->e_shnum * sizeof(Elf64_Shdr));
  if (!table) return nullptr;
  std::vector<Elf64_Shdr> sections(header->e_shnum);
  std::memcpy(sections.data(), table->data(), table->size());

  const Elf64_Shdr& namesSection = sections[header->e_shstrndx];
  const auto names = file.ReadPart(namesSection.sh_offset, namesSection.sh_size);
  if (!names) return nullptr;
  const std::string_view allNames(reinterpret_cast<const char*>(names->data()), names->size());
  for (const Elf64_Shdr& section : sections) {
    if (section.sh_type != SHT_PROGBITS || section.sh_name >= allNames.size()) continue;
    const std::string_view name = allNames.substr(section.sh_name);
    // A name ends at its zero byte. Without one, find gives npos and the rest of the table is the
    // name.
    if (name.substr(0, name.find('\0')) != kSection) continue;
    const auto bytes = file.ReadPart(section.sh_offset, section.sh_size);
    const TRef<ZvObject*> list = bytes ? QkPropertyListRead(*bytes) : nullptr;
    if (!list || list->typeID() != kQkTypeDictionary) return nullptr;
    return static_cast<QkDictionaryRef>(list.get());
  }
  return nullptr;
}
