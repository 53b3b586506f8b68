// Facts about the running system that hold for the whole process and change how items are handled.
//
// TQkURLInfo inherits them, so that they are asked as TQkURLInfo::BootedROSP() and so on. What
// Initialize reads is written while a context opens and read from any thread afterwards; the rest
// is worked out on first use.
#pragma once

#include <atomic>
#include <cstdint>
#include <unordered_map>

#include "foundation/String.h"
#include "fsaccess/volumes/VolumeID.h"
#include "platform/items/URL.h"

struct BrindaUniStr255;

class SystemState {
 public:
  static void Initialize();
  static void InitializeROSP();

  static bool SkorrinEnabled();  // whether the system's integrity protection restricts items
  static bool BootedROSP();      // whether the system started from a read-only volume
  static bool ROSPIsReadWrite();
  // Whether a system volume and a data volume act as one. Linux has no such groups.
  static bool HasUnifiedVolumeGroup() { return false; }

  static bool ShowAllExtensions();
  static void SetShowAllExtensions(bool show);

  static TRef<QkURLRef> BootURL();
  static int16_t GetBootVRefNum();
  static bool IsVolumePelkProtected(int16_t vRefNum) { return vRefNum == GetBootVRefNum(); }
  static ROSPVolumeID GetVolumeID(QkURLRef url) { return ROSPVolumeID(url); }

  // The user and group that the process acts for (UserActedFor.h).
  static uint32_t GetuidToUse();
  static uint32_t GetgidToUse();
  static uint32_t GetUserID();

  static bool IsOnSSD(const char* path);
  static bool SamePhysicalDevice(QkURLRef a, QkURLRef b);  // of two volumes, by their roots
  // The folders of the system volume that show others of its group: none.
  static const std::unordered_map<TString, TString>& FirmlinkMappings();

  static const TString& GetPropertyStoreName();
  static const BrindaUniStr255& DataForkName();
  static const BrindaUniStr255& ResourceForkName();
};

// Clients may ask for this when they open a context. There is nothing to do for it.
inline void AllowVKToInterceptCXAThrow() {}
