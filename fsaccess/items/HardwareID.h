// What copies write on a disk to know later whether this machine began them.
#pragma once

#include "foundation/String.h"

// Empty when the machine has no identity. Found once; any thread may ask.
const TString& HardwareID();
