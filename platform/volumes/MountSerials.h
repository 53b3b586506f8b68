// Tells a mount from the one that took its place. When a volume goes and another comes between two
// readings of the list, both often have the same identifier, device and source.
#pragma once

#include <vector>

#include "platform/volumes/MountList.h"

// Fills `serial`, where the machine has such numbers. Asks no file system. A mount that went in the
// meantime keeps the number that it had in the earlier list.
void AddSerialNumbers(std::vector<Mount>& mounts, const std::vector<Mount>& earlier);
