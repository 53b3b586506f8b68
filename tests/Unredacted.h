// Switches redaction off for as long as it lives.
#pragma once

#include "platform/system/MissingServices.h"

class Unredacted {
 public:
  Unredacted() { gIsInternalBuild = true; }
  ~Unredacted() { gIsInternalBuild = false; }
};
