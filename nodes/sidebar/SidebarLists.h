// The shared file lists behind the sidebar's containers. The getters of TNode open them; a change
// of an open list synchronises its container. Any thread may call.
#pragma once

#include "fsinfo/lists/SidebarLists.h"

// The list behind a container of that kind, which is opened now unless its task has done so. Null
// for other kinds, and while the library is closed.
TRef<XjSharedFileListRef> OpenSidebarList(FSInfoVirtualType kind);

// For the last close: stops observing all lists and forgets them. It waits for no callback.
void ReleaseSidebarLists();
