// The home folder of the user that the process runs for.
#pragma once

#include "platform/String.h"

// $HOME, else what the user's account says, else "/".
TRef<ZvString*> ZvHomeDirectory();
