/*
 * Reads from the shared descriptor at the image's offset, and treats anything less than the full
 * length as an error.
 */
#include "Storage/FileStream.h"

#include "Storage/IAException.h"
#include "platform/files/Files.h"

std::unique_ptr<IAStoreStream> TFileStream::Clone() const {
  return std::make_unique<TFileStream>(fDescriptor, fOffset, fLength);
}

uint32_t TFileStream::Read(uint32_t address, uint8_t* bytes, uint32_t length) {
  size_t count = 0;
  if (Files::Read(fDescriptor, uint64_t{fOffset} + address, {bytes, length}, count) != kNoError) {
    throw IAException("the file cannot be read", "", kReadFailed);
  }
  // The file may go on behind the image: 16 bytes at 120 of an image of 128 can be read, but 136 >
  // 128.
  if (count < length || uint64_t{address} + length > fLength) {
    throw IAException("read past the end of the image", "", kPastEndOfImage);
  }
  return length;
}
