// Favourites whose targets lie on a volume that comes or goes.
#pragma once

#include <cstdint>

class TNode;

// They let go of their targets and are hidden until the volume is back.
void HideSidebarFavoritesForVolumeGoingAway(int16_t vRefNum);
// The same for one whose target has left the graph, which may come before the unmount's notice.
void HideSidebarFavoriteIfVolumeIsGone(TNode& favorite);

// Has the favourites that lack a target look for it again, soon and on another thread.
void ResolveHiddenSidebarFavorites();
