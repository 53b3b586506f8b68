// The home folder of the user that the process runs for.
#pragma once

#include <cstdint>

#include "platform/objects/String.h"

// $HOME, else what the user's account says, else "/".
TRef<ZvString*> ZvHomeDirectory();

// The number of the volume that holds it, 0 when it is missing.
int16_t HomeVolume();
