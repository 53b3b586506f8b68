// TFSKXKRecursiveIterator would walk what a mobile backup hands over for migration.
//
// Only the backup service knows which items belong to it, and this system has none. So every step
// fails with -1426: an end would pass for a migration that had nothing to copy.
#pragma once

#include "fsaccess/items/URLInfo.h"
#include "tamsket/Status.h"

class TFSKXKRecursiveIterator {
 public:
  TFSKXKRecursiveIterator(QkURLRef /*root*/, bool /*option*/) {}

  int32_t Next(const TQkURLInfo::Ptr& /*item*/, bool& isPresent) {
    isPresent = false;
    return kStatusNotSupported;
  }
};
