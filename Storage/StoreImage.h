// The image of a store file made from records, and the records read out of one. It is described in
// docs/store-file.md. Nothing here throws.
#pragma once

#include <memory>
#include <vector>

#include "Storage/IAStoreStream.h"
#include "Storage/PropertySnapshot.h"

// The image, or nothing when memory ran out. Records that a file cannot hold are left out.
std::vector<uint8_t> EncodeStoreImage(const TPropertyRecords& records);

// The image with the snapshot's edits made on it, and the records that it then stands for. For few
// edits of many records this takes a fraction of the time of a new image. Nothing, and no records,
// when a new one is needed: this one is in any way other than this code would have made it, or
// would be half empty.
std::vector<uint8_t> UpdateStoreImage(std::vector<uint8_t> image, const TPropertySnapshot& snapshot,
                                      TPropertyRecords& records);

enum class StoreImageState {
  Sound,
  Damaged,     // the records are those before the damage
  Unreadable,  // for lack of memory or by an error of the disk, which says nothing about the image
};

// The records may stand in any order in the image; of two equal ones the later one counts.
StoreImageState DecodeStoreImage(std::unique_ptr<IAStoreStream> image, TPropertyRecords& records);
