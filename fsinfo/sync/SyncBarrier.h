// An empty marker file, ".VK_BarrierSync", that stands in a folder for as long as this scope lasts.
// It is a sign for other programs; nothing here reads it.
//
// Nobody waits and nothing is reported: when the marker cannot be made, or something has its name
// already, the scope holds nothing and removes nothing.
#pragma once

#include <string>

#include "platform/files/OpenFile.h"

class TSyncBarrierLock {
 public:
  explicit TSyncBarrierLock(const char* folder);
  ~TSyncBarrierLock();
  TSyncBarrierLock(const TSyncBarrierLock&) = delete;
  TSyncBarrierLock& operator=(const TSyncBarrierLock&) = delete;

 private:
  const std::string fPath;
  OpenFile fMarker;  // open only when this scope made it
};
