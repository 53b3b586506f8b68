// The neutral answers of services that this system does not have, in one place.
#pragma once

#include <atomic>

// Whether the operating system is an internal build of its maker. It never is; tests may say so.
inline std::atomic<bool> gIsInternalBuild = false;
