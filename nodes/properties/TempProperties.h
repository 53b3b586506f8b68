// What an item shows in place of its own values while a copy is still writing it: those of the
// copy's source. It never changes once a node has it.
#pragma once

#include "fsinfo/FSInfo.h"
#include "platform/icons/VyIcon.h"

struct TTempProperties {
  // Whether it answers for the code.
  static bool Covers(Property code);
  int32_t GetProperty(Property code, TPropertyReference& value) const;

  QkAbsoluteTime modificationDate = 0;
  QkAbsoluteTime creationDate = 0;
  int64_t logicalSize = kSizeUnknown;
  TString kind;
  TRef<IconRef> icon;
  TRef<VyIcon*> iconObject;
};
