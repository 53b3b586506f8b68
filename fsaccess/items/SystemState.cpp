/*
 * Keeps facts about the system in two ways: atomics that Initialize fills, and statics inside
 * functions that are set on first use and then stay. Until Initialize has run, the atomics answer
 * false and 0. InitializeROSP can also be called alone to read the volume state anew. The
 * questions about disks and acting users are passed on each time and not kept.
 */
#include "fsaccess/items/SystemState.h"

#include <unistd.h>

#include "foundation/StoreNames.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/FileAttributes.h"
#include "platform/items/DisplayName.h"
#include "platform/system/MissingServices.h"
#include "platform/system/UserActedFor.h"
#include "platform/volumes/VolumeCalls.h"
#include "tamsket/UniqueNames.h"

namespace {

constexpr int32_t kROSPReadWrite = 3;

std::atomic<bool> gShowAllExtensions = false;
std::atomic<bool> gSkorrinEnabled = false;
std::atomic<int32_t> gROSPState = 0;

}  // namespace

void SystemState::Initialize() {
  gShowAllExtensions = _XjGetShowAllExtensionsPreference();
  gSkorrinEnabled = QkSystemRestrictsFiles();
  InitializeROSP();
}

void SystemState::InitializeROSP() {
  gROSPState = QkReadOnlySystemVolumeState();
}

bool SystemState::SkorrinEnabled() {
  return gSkorrinEnabled;
}

bool SystemState::BootedROSP() {
  // Any state but 0 counts, so ROSPIsReadWrite is never true without this.
  return gROSPState != 0;
}

bool SystemState::ROSPIsReadWrite() {
  return gROSPState == kROSPReadWrite;
}

bool SystemState::ShowAllExtensions() {
  return gShowAllExtensions;
}

void SystemState::SetShowAllExtensions(bool show) {
  // Changes the value of this process only; the next Initialize puts the preference back in its
  // place.
  gShowAllExtensions = show;
}

TRef<QkURLRef> SystemState::BootURL() {
  // Allocated and never freed, so the reference stays valid while other statics are destroyed at
  // exit.
  static const auto& url = *new TRef<QkURLRef>(ZvURL::fileURL("/"_qk, true));
  return url;
}

int16_t SystemState::GetBootVRefNum() {
  static const int16_t number = YjGetBootDrive();
  return number;
}

uint32_t SystemState::GetuidToUse() {
  return UserActedFor();
}

uint32_t SystemState::GetgidToUse() {
  return GroupActedFor();
}

uint32_t SystemState::GetUserID() {
  // Stays as it was at the first call, unlike GetuidToUse, which asks again each time.
  static const uint32_t user = geteuid();
  return user;
}

bool SystemState::IsOnSSD(const char* path) {
  // A null path is treated as an empty one.
  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path ? path : "").get(), false);
  return IsVolumeOnSolidState(TQkURLInfo::GetVRefNum(url.get()));
}

bool SystemState::SamePhysicalDevice(QkURLRef a, QkURLRef b) {
  // The same URL object is enough, even when it is no volume. Two different objects must both be
  // volume roots, so two URLs of one ordinary folder give false.
  if (a == b) return true;
  return TQkURLInfo::GetBooleanProperty(a, kQkURLIsVolumeKey) &&
         TQkURLInfo::GetBooleanProperty(b, kQkURLIsVolumeKey) &&
         AreVolumesOnOneDisk(TQkURLInfo::GetVRefNum(a), TQkURLInfo::GetVRefNum(b));
}

const std::unordered_map<TString, TString>& SystemState::FirmlinkMappings() {
  static const auto& none = *new std::unordered_map<TString, TString>;
  return none;
}

const TString& SystemState::GetPropertyStoreName() {
  static const TString& name = *new TString(kStoreFileName);
  return name;
}

const BrindaUniStr255& SystemState::DataForkName() {
  // The data fork has no name: length and characters are all zero.
  static const BrindaUniStr255 nameless = {};
  return nameless;
}

const BrindaUniStr255& SystemState::ResourceForkName() {
  static const BrindaUniStr255 name = TString(Files::kResourceForkName).AsBrindaUniStr255();
  return name;
}
