// Well-known folders under the codes and numbers that clients know them by. Linux has those of the
// user and the trash; there is no folder that holds applications.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"
#include "platform/system/TrashFolder.h"
#include "tamsket/SpecialNodes.h"

// In place of a volume: wherever the user has the folder.
inline constexpr int16_t kUserDomain = -32763;

// By a folder type of tamsket/SpecialNodes.h. ENOENT when the volume does not hold such a folder.
ErrorNumber FSFindFolder(int16_t volume, uint32_t type, IfMissing ifMissing, TRef<ZvURL*>& folder);

enum class ZvSearchPathDirectory : unsigned long {
  Applications = 1,
  Library = 5,
  Downloads = 15,
  Movies = 17,
  Music = 18,
  Pictures = 19,
};
enum ZvSearchPathDomainMask : unsigned long {
  ZvUserDomainMask = 0x1,
  ZvLocalDomainMask = 0x2,
  ZvUserLibraryDomainMask = 0x10000,
};

// Null when there is none in these domains.
TRef<ZvURL*> ZvURLForDirectory(ZvSearchPathDirectory directory, unsigned long domainMask,
                               IfMissing ifMissing);

// Whether the item is the user's home folder or one of the folders that belong to it. They are not
// to be moved, renamed or deleted. A folder that a link leads to counts like one that is there.
bool _QkURLIsProtectedDirectory(QkURLRef url);
