// Pictures for tests. Only the header of a PNG file is ever read, so the rest is any text.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/formats/BigEndian.h"
#include "platform/icons/Icon.h"

inline std::string SamplePNG(uint32_t pixels, const std::string& rest = "") {
  std::vector<uint8_t> size;
  AppendBigEndian(size, pixels);
  AppendBigEndian(size, pixels);
  return std::string("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", 16) + std::string(size.begin(), size.end()) +
         rest;
}

inline TRef<IconRef> SampleIcon(const std::string& rest) {
  const std::string png = SamplePNG(16, rest);
  return QkIcon::withPicture(ZvData::with(std::vector<uint8_t>(png.begin(), png.end())).get());
}
