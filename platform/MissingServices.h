// The neutral answers of services that this system does not have, in one place.
#pragma once

#include <atomic>
#include <string_view>

// Whether the operating system is an internal build of its maker. It never is; tests may say so.
inline std::atomic<bool> gIsInternalBuild = false;

// Whether a feature of the platform, by its domain and name, is switched on. It has none of them.
constexpr bool QkFeatureEnabled(std::string_view, std::string_view) {
  return false;
}
