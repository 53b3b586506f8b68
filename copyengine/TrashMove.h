// Moves an item into the trash of its volume, and notes there where it came from.
#pragma once

#include "fsaccess/items/URLInfo.h"

// `target` receives the item in the trash. It never replaces anything there: when the name is taken
// the item gets another (TrashName.h). An item that lies in the trash already stays as it is.
// kStatusNoTrash when the volume is read-only, or on a server and without the user's home folder.
int32_t MoveToTrash(const TQkURLInfo::Ptr& source, TQkURLInfo::Ptr& target);
