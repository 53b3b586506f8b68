// The neutral answers of services that this system does not have, in one place. They say "no" or
// "none", or fail: never that something was done which was not. Classes of missing frameworks are
// missing too (Class.h).
#pragma once

#include <atomic>
#include <string_view>

#include "platform/Object.h"

// Whether the operating system is an internal build of its maker. It never is; tests may say so.
inline std::atomic<bool> gIsInternalBuild = false;

// Whether a feature of the platform, by its domain and name, is switched on. It has none of them.
constexpr bool QkFeatureEnabled(std::string_view, std::string_view) {
  return false;
}

// A property of an entry in the registry of devices, by the entry's path. There is no registry.
inline TRef<ZvObject*> QjRegistryCopyProperty(std::string_view, std::string_view) {
  return nullptr;
}
