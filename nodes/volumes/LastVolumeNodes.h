// The node that each volume had last. A listing of the mount point's folder may remove that node
// before the notice of the unmount is handled, and its observers are to hear of the unmount all the
// same. The nodes are held weakly. Any thread may call.
#pragma once

#include <cstdint>

#include "nodes/NodePtr.h"

void NoteLastNodeOfVolume(const TNodePtr& node);

// Forgets it. Empty when the volume had none, or nobody holds that any more.
TNodePtr TakeLastNodeOfVolume(int16_t vRefNum);
