// What a file system says of itself: the identifier that it has wherever it is mounted, and its
// name. These may read the volume's disk, but never ask a server. Any thread may call.
#pragma once

#include <string>

struct Mount;

// In upper case. FAT has a short one, "1A2B-3C4D". Empty when there is none.
std::string VolumeUUIDOf(const Mount& volume);

// The label, else the name of the folder where the volume is mounted.
std::string VolumeNameOf(const Mount& volume);
