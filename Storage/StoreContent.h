// What a store file holds, read from the open file.
#pragma once

#include "Storage/PropertyRecords.h"
#include "Storage/StoreFileVersion.h"
#include "platform/files/Files.h"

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

// The same, but where it can it copies the image and closes the file before it decodes. flock gives
// a writer no precedence: readers who kept their locks while they decode could keep out every
// flush. A foreign file stays open.
StoreContent ReadStoreContentAndLetGo(OpenFile& file, TPropertyRecords& records,
                                      StoreFileVersion& version);

// The image as it is. Nothing when it cannot be had or would take much memory.
std::vector<uint8_t> ReadStoreImage(int descriptor, StoreFileVersion& version);

// Opens a store file or a draft, and follows no symlink. The errors are those of
// Files::OpenRegularFile, and EAGAIN when somebody else has the lock.
ErrorNumber OpenStoreFile(const Files::Place& place, Files::Access access, Files::Lock lock,
                          OpenFile& file);

// Waits briefly for a flush that holds the file's lock, and keeps further ones away until the file
// is closed. False when the lock was not to be had and the file is being written: what is read now
// may be a mixture of two states.
bool WaitUntilAtRest(int descriptor);
