// The notice that a property of a volume has changed, such as its icon. It goes through the
// distributed centre.
#pragma once

#include "platform/objects/String.h"

inline ZvString* const kFSFileManagerVolumePropertyChanged =
    "com.corvell.FileManager.VolumePropertyChanged"_qk;
inline ZvString* const kFSFileManagerVolumeRefNumKey = "VolumeRefNum"_qk;  // in its dictionary
