// What a store file holds, read from the open file.
#pragma once

#include "Storage/PropertyRecords.h"
#include "Storage/StoreFileVersion.h"
#include "platform/Files.h"

// Four bytes before the image.
inline constexpr uint32_t kStorePrefix = 1;
inline constexpr uint32_t kStorePrefixSize = 4;

enum class StoreContent {
  Sound,
  Damaged,     // read whole; the records are those before the damage
  Foreign,     // read whole, and no store file
  Unreadable,  // at this moment: an error, lack of memory, or somebody who is writing it
};

// The version is the one that the records are of.
StoreContent ReadStoreContent(int descriptor, TPropertyRecords& records, StoreFileVersion& version);

// The image as it is. Nothing when it cannot be had or would take much memory.
std::vector<uint8_t> ReadStoreImage(int descriptor, StoreFileVersion& version);

// Opens a regular file, and never waits for the other end of a pipe that stands in its place.
// EINVAL for other items; ENOENT only when nothing is there.
ErrorNumber OpenRegularFile(const Files::Place& place, Files::Access access, Files::Lock lock,
                            OpenFile& file);
