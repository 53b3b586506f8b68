// The shared file lists behind the sidebar's containers. The getters of TNode open them; a change
// of an open list synchronises its container. Any thread may call.
#pragma once

// For the last close: stops observing all lists and forgets them. It waits for no callback.
void ReleaseSidebarLists();
