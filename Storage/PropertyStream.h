// An image that lies whole in memory. Store files are written from one.
#pragma once

#include <algorithm>
#include <vector>

#include "Storage/IAStoreStream.h"

class TPropertyStream final : public IAStoreStream {
 public:
  explicit TPropertyStream(std::vector<uint8_t> image) : fImage(std::move(image)) {}

  const std::vector<uint8_t>& Image() const { return fImage; }
  std::vector<uint8_t> TakeImage() { return std::move(fImage); }
  // Writing behind it fails.
  void SetLargestSize(uint64_t size) { fLargestSize = std::min(fLargestSize, size); }

  std::unique_ptr<IAStoreStream> Clone() const override;
  bool IsOpen() const override { return true; }
  bool IsWritable() const override { return true; }
  void Initialize() override {}
  void Open(bool) override {}
  void Flush() override { MaybeFlushBuffer(); }
  uint32_t GetEOF() const override { return static_cast<uint32_t>(fImage.size()); }
  void SetEOF(uint32_t) override {}  // the image only grows

  // Fills a gap between the image's end and the address with zeroes.
  uint32_t Write(uint32_t address, const uint8_t* bytes, uint32_t length) override;
  // All of the bytes, or an exception.
  uint32_t Read(uint32_t address, uint8_t* bytes, uint32_t length) override;

 private:
  std::vector<uint8_t> fImage;
  uint64_t fLargestSize = UINT32_MAX;
};
