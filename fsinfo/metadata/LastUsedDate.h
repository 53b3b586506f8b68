// The process-wide setting for items that were never used.
#pragma once

#include <atomic>

// While it is false, such an item gives its modification date as its last-used date.
inline std::atomic<bool> gDontUseModDateAsDefaultOpenDate = false;
