// Keeps the machine from going to sleep because nobody uses it.
#pragma once

#include <cstdint>

using QjPMAssertionID = uint32_t;

// Asks the session service to prevent idle sleep until the assertion is released; the name is what
// users see as the reason. 0 when it cannot be had, which does no harm.
QjPMAssertionID QjPMAssertionCreateWithName(const char* name);
void QjPMAssertionRelease(QjPMAssertionID assertion);
