// One picture of an icon: a PNG file, of which only the header is read. It never changes.
#pragma once

#include <cstdint>

#include "platform/objects/Values.h"

using JzImageRef = class JzImage*;

class JzImage final : public ZvObject {
 public:
  // Null when the bytes do not begin as a PNG file does.
  static TRef<JzImageRef> withPNG(QkDataRef png);

  QkDataRef png() const { return fPNG.get(); }
  uint32_t pixels() const { return fPixels; }  // along the longer side

 private:
  JzImage(QkDataRef png, uint32_t pixels) : fPNG(png), fPixels(pixels) {}

  const TRef<QkDataRef> fPNG;
  const uint32_t fPixels;
};
