// The folder that keeps what the user deletes on a volume until the trash is emptied: ".Trash" in
// the home folder on the volume that holds it, the user's own folder in ".Trashes" elsewhere.
//
// Anybody may have made these folders on a disk that travels. So a trash counts only when every
// part of it is a real folder and the last one belongs to the user and is closed to all others;
// else the volume has no trash, and nothing is ever moved into somebody else's hands.
#pragma once

#include <cstdint>
#include <string>

#include "platform/files/OpenFile.h"
#include "platform/items/URL.h"
#include "platform/objects/ErrorNumbers.h"

enum class IfMissing : uint8_t { Fail, Make };

// ENOENT when there is none, EROFS when there can be none, EACCES when what stands in its place
// does not count.
ErrorNumber FindTrashFolder(int16_t volume, IfMissing ifMissing, TRef<ZvURL*>& trash);

// For whoever changes the trash that a path is said to lead to. ENOENT when the volume's trash is
// another folder.

// To read it. Its path may lead elsewhere a moment later, the descriptor does not.
ErrorNumber OpenTrashFolder(int16_t volume, const std::string& path, OpenFile& folder);
// Closes it to all others, so that it counts again. EACCES when it is somebody else's.
ErrorNumber RepairTrashFolder(int16_t volume, const std::string& path);
