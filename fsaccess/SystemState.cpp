/*
 * Answers which user and group the process runs as, and holds a switch that any thread may set.
 */
#include "fsaccess/SystemState.h"

#include <unistd.h>

namespace {

std::atomic<bool> gShowAllExtensions = false;

}  // namespace

bool SystemState::ShowAllExtensions() {
  return gShowAllExtensions;
}

void SystemState::SetShowAllExtensions(bool show) {
  gShowAllExtensions = show;
}

uint32_t SystemState::GetuidToUse() {
  return getuid();
}

uint32_t SystemState::GetgidToUse() {
  return getgid();
}

uint32_t SystemState::GetUserID() {
  // Read once: a later change of the effective user does not show here, whereas GetuidToUse asks
  // anew for the real one.
  static const uint32_t user = geteuid();
  return user;
}

const TString& SystemState::GetPropertyStoreName() {
  static const TString& name = *new TString(".VK_Store"_qk);
  return name;
}
