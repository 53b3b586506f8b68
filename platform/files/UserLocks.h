// What the locks of ordinary users forbid. They are marks (ItemMarks.h) that the machine does not
// know, so the calls of Files.h ask here first and answer EPERM, as the machine does for its own.
//
// A locked item is not written, renamed or removed; a locked folder neither gains nor loses items.
// An item that only takes additions is treated alike, but such a folder may gain items. The lock of
// an item that the user may not read cannot be seen.
#pragma once

#include "platform/files/FileAttributes.h"

namespace Files {

ErrorNumber CheckMayChange(const AttributeItem& item);
ErrorNumber CheckMayAdd(const Place& place);         // a new item at the place
ErrorNumber CheckFolderMayLose(const Place& place);  // the item there, whatever that says
ErrorNumber CheckMayTake(const Place& place);        // the item from its folder

}  // namespace Files
