/*
 * Keeps the switches in one static object that the first call through Loaded() fills from the
 * preferences. The getters read it, and SetPopulationPrefs() overwrites three of its values for
 * the whole process. UseNWBrowserForSkimlet() stands apart, with an answer of its own that is
 * fixed on its first call.
 */
#include "fsaccess/volumes/ListingSettings.h"

#include <atomic>

#include "foundation/Preferences.h"
#include "platform/system/MissingServices.h"

namespace {

struct Switches {
  std::atomic<bool> noNetworkStores = PrefsBool("VKDontWriteNetworkStores"_qk, false, false);
  std::atomic<bool> canUseReadDir = PrefsBool("UseBareEnumeration"_qk, true, false);
  std::atomic<bool> timeIterations = PrefsBool("RecordIterationTimes"_qk, false, false);
  const bool skipXjProperties = PrefsBool("SkipXjProperties"_qk, true, false);
};

Switches& Loaded() {
  static Switches switches;
  return switches;
}

}  // namespace

bool ListingSettings::ShouldWriteNetworkPropertyStores() {
  return !Loaded().noNetworkStores;
}

bool ListingSettings::ShouldSkipXjProperties() {
  return Loaded().skipXjProperties;
}

bool ListingSettings::ShouldRecordIterationTimes() {
  return Loaded().timeIterations;
}

bool ListingSettings::CanUseReadDir() {
  return Loaded().canUseReadDir;
}

void ListingSettings::SetPopulationPrefs(bool noNetworkStores, bool canUseReadDir,
                                         bool timeIterations) {
  // Loaded() reads the preferences before the first store, so they cannot undo it later. The three
  // stores are separate: another thread may meanwhile see old and new values mixed.
  Loaded().noNetworkStores = noNetworkStores;
  Loaded().canUseReadDir = canUseReadDir;
  Loaded().timeIterations = timeIterations;
}

bool ListingSettings::UseNWBrowserForSkimlet() {
  static const bool use = !PrefsBool("kForceLegacySkimlet"_qk, false, false) &&
                          QkFeatureEnabled("Sharing", "SkimletPrivateContactDiscovery");
  return use;
}
