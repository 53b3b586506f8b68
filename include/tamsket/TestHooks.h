// Entries that test programs look for. They have no behaviour of their own.
#pragma once

#include "tamsket/Status.h"

VK_BEGIN_C

// Always true.
VK_EXPORT bool VKRunTests(void);

// Always 0.
VK_EXPORT int32_t VK_Unit_Tests(void);

// Always kStatusBadParameter.
VK_EXPORT VKStatus _VK_testBackupImmutableBit(void);
VK_EXPORT VKStatus _VK_testBackupAppendBit(void);

// Does nothing.
VK_EXPORT void VKSetSuppressMainThreadOpenPropertyStoreAssert(bool suppress);

VK_END_C
