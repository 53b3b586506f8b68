// What clipping and location files have in common. See docs/clipping-files.md.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/FourCharCode.h"
#include "platform/objects/String.h"
#include "platform/objects/Values.h"

inline ZvString* const kClippingURLKey = "URL"_qk;
inline constexpr uint32_t kClippingURLCode = "url "_4cc;
inline constexpr uint32_t kClippingTextCode = "TEXT"_4cc;
// One ID serves all values of a clipping, since each has a resource type of its own.
inline constexpr int16_t kClippingResourceID = 256;

// Copies the bytes, so the text may go away afterwards.
inline TRef<ZvData*> DataOf(std::string_view text) {
  return ZvData::with(std::vector<uint8_t>(text.begin(), text.end()));
}
// The view points into the data and must not outlive it.
inline std::string_view TextOf(const QkData& data) {
  return {reinterpret_cast<const char*>(data.bytes().data()), data.length()};
}
