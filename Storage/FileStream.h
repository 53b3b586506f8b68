// The image in an open store file, read page by page: what a file takes in memory depends on its
// records, not on how long it claims to be.
#pragma once

#include "Storage/IAStoreStream.h"

class TFileStream final : public IAStoreStream {
 public:
  // The image is the part of the file from the offset on. The file stays open until the stream is
  // gone.
  TFileStream(int descriptor, uint32_t offset, uint32_t length)
      : fDescriptor(descriptor), fOffset(offset), fLength(length) {}

  std::unique_ptr<IAStoreStream> Clone() const override;
  bool IsOpen() const override { return true; }
  bool IsWritable() const override { return false; }
  void Initialize() override {}
  void Open(bool) override {}
  void Flush() override {}
  uint32_t GetEOF() const override { return fLength; }
  void SetEOF(uint32_t) override {}
  uint32_t Write(uint32_t, const uint8_t*, uint32_t) override { return 0; }
  uint32_t Read(uint32_t address, uint8_t* bytes, uint32_t length) override;

 private:
  const int fDescriptor;
  const uint32_t fOffset;
  const uint32_t fLength;
};
