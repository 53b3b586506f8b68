// Icon family data: the form in which a custom icon is stored with an item.
//
//   "VKIF", number of entries, then for each entry: tag, length, bytes
//
// Numbers have 32 bits and are big-endian. An entry "png " is a PNG file, which tells its own size.
// An entry "name" is a name of the icon theme: many themes have only vector pictures, and an icon
// made from one of these is known by its names alone. Entries with other tags are passed over.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/icons/JzImage.h"
#include "platform/objects/Collections.h"

struct IconFamily {
  // The bytes may come from anywhere. Nothing when they are damaged or hold no name and no picture.
  static std::optional<IconFamily> parse(std::span<const uint8_t> bytes);
  TRef<ZvData*> data() const;

  size_t hash() const;
  bool operator==(const IconFamily& other) const;

  TRef<ZvArray*> names = ZvArray::with({});   // strings, the best first
  std::vector<TRef<JzImageRef>> images = {};  // the smallest first
};
