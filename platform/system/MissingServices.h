// The neutral answers of services that this system does not have, in one place. They say "no" or
// "none", or fail: never that something was done which was not. Classes of missing frameworks are
// missing too (Class.h).
#pragma once

#include <atomic>
#include <string_view>

#include "platform/objects/Object.h"
#include "platform/system/Class.h"
#include "platform/threads/Dispatch.h"

// Whether the operating system is an internal build of its maker. It never is; tests may say so.
inline std::atomic<bool> gIsInternalBuild = false;

// Whether a feature of the platform, by its domain and name, is switched on. It has none of them,
// but a source of collaborations brings one.
inline bool QkFeatureEnabled(std::string_view domain, std::string_view name) {
  return domain == "Tessilon" && name == "ReturnToSender" &&
         ZvClassFromString("FyDocumentWorkflows");
}

// A property of an entry in the registry of devices, by the entry's path. There is no registry.
inline TRef<ZvObject*> QjRegistryCopyProperty(std::string_view, std::string_view) {
  return nullptr;
}

// Whether the operating system keeps even the administrator from changing its own files.
constexpr bool QkSystemRestrictsFiles() {
  return false;
}

// 0: the system did not start from a read-only volume of its own. So no volumes form a group or
// have a role in one, and no firmlinks join their folders.
constexpr int32_t QkReadOnlySystemVolumeState() {
  return 0;
}

// No volume counts as an optical disc that others on the network may use.
constexpr bool RzIsOpticalDisk(int16_t) {
  return false;
}

// Notices that the whole machine gets by name, such as that purgeable space has changed. Nobody
// posts any, so the token stands for nothing and the handler is never called.
inline int32_t notify_register_dispatch(std::string_view, DispatchQueue*, const Block&) {
  return 1;
}
inline void notify_cancel(int32_t) {}
