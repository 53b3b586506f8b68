// Favourites whose targets lie on a volume that comes or goes.
#pragma once

#include <cstdint>

// They let go of their targets and are hidden until the volume is back.
void HideSidebarFavoritesForVolumeGoingAway(int16_t vRefNum);

// Has the favourites that lack a target look for it again, soon and on another thread.
void ResolveHiddenSidebarFavorites();
