#include "platform/files/MachineText.h"

#include <charconv>

#include "platform/files/Files.h"

namespace Files {

std::string ReadMachineText(int descriptor) {
  for (std::string text(4096, 0);; text.resize(text.size() * 4)) {
    size_t count = 0;
    const std::span bytes(reinterpret_cast<uint8_t*>(text.data()), text.size());
    if (Read(descriptor, 0, bytes, count) != kNoError) return {};
    if (count < text.size()) return text.substr(0, count);
  }
}

std::string ReadMachineText(const std::string& path) {
  OpenFile file;
  if (Open(path, {.links = Links::Follow}, file) != kNoError) return {};
  return ReadMachineText(file.descriptor());
}

}  // namespace Files

std::string Unescaped(std::string_view text) {
  constexpr size_t kEscapeLength = 4;
  std::string plain;
  while (!text.empty()) {
    auto byte = static_cast<uint8_t>(text[0]);
    size_t length = 1;
    if (byte == '\\' && text.size() >= kEscapeLength) {
      const bool isHex = text[1] == 'x';
      std::from_chars(&text[isHex ? 2 : 1], text.data() + kEscapeLength, byte, isHex ? 16 : 8);
      length = kEscapeLength;
    }
    plain.push_back(static_cast<char>(byte));
    text.remove_prefix(length);
  }
  return plain;
}
