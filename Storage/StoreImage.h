// The image of a store file made from records, and the records read out of one. It is described in
// docs/store-file.md. Nothing here throws.
#pragma once

#include <memory>
#include <vector>

#include "Storage/IAStoreStream.h"
#include "Storage/PropertyRecords.h"

// The image, or nothing when memory ran out. Records that a file cannot hold are left out.
std::vector<uint8_t> EncodeStoreImage(const TPropertyRecords& records);

enum class StoreImageState {
  Sound,
  Damaged,     // the records are those before the damage
  Unreadable,  // for lack of memory or by an error of the disk, which says nothing about the image
};

// The records may stand in any order in the image; of two equal ones the later one counts.
StoreImageState DecodeStoreImage(std::unique_ptr<IAStoreStream> image, TPropertyRecords& records);
