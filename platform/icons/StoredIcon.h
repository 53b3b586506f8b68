// Where an item's custom icon is stored. A file has it as a resource in its own resource fork, a
// folder in that of a child, and a volume root as the whole data of a child. It counts only while
// the item bears kWayfenHasCustomIcon.
#pragma once

#include <cstdint>

#include "platform/files/Files.h"
#include "platform/icons/Icon.h"

struct ItemFacts;

inline constexpr uint32_t kIconFamilyResourceType = 0x69636E73;  // 'icns'
inline constexpr int16_t kCustomIconResourceID = -16455;
inline constexpr char kFolderIconFileName[] = "Icon\r";
inline constexpr char kVolumeIconFileName[] = ".VolumeIcon.icns";

// Null when there is none, or one that is damaged or cannot be read. Follows no symlink.
TRef<IconRef> ReadStoredIcon(const QkString& path, const ItemFacts& facts);

// The icon family data, unchecked, in a file's resource fork and as a file's whole contents.
TRef<QkDataRef> ReadIconResource(const Files::Place& place);
TRef<QkDataRef> ReadIconFile(const Files::Place& place);
