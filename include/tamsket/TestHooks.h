// Entries that test programs look for. They have no behaviour of their own.
#pragma once

#include "tamsket/Export.h"

// Always true.
extern "C" VK_EXPORT bool VKRunTests();

// Does nothing, whatever it is called with.
extern "C" VK_EXPORT void VKSetSuppressMainThreadOpenPropertyStoreAssert(...);
