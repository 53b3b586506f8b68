#include "Storage/PropertyStream.h"

#include <algorithm>

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

std::unique_ptr<IAStoreStream> TPropertyStream::Clone() const {
  _IAAssertionFunc(__FILE__, __LINE__, "TPropertyStream::Clone not implemented", "QLLT"_4cc);
}

uint32_t TPropertyStream::Write(uint32_t address, const uint8_t* bytes, uint32_t length) {
  const uint64_t end = uint64_t{address} + length;
  IAAssert(end <= fLargestSize, "TPropertyStream::Write RAM storage full", "QSFu"_4cc);
  if (end > fImage.size()) fImage.resize(end);
  std::copy_n(bytes, length, fImage.begin() + address);
  return length;
}

uint32_t TPropertyStream::Read(uint32_t address, uint8_t* bytes, uint32_t length) {
  if (uint64_t{address} + length > fImage.size()) {
    throw IAException("read past the end of the image", "", kPastEndOfImage);
  }
  std::copy_n(fImage.begin() + address, length, bytes);
  return length;
}
