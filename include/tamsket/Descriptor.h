// An event descriptor: bytes and the code of their type, as programs hand them to each other.
#pragma once

#include "tamsket/Core.h"

VK_ENUM(ZqDescType){
    kZqTypeNull = VK_CODE('n', 'u', 'l', 'l'),  // without data
    kZqTypeBookmarkData = VK_CODE('b', 'm', 'r', 'k'),
};

typedef struct ZqDesc {
  uint32_t descriptorType;
  QkDataRef data;  // belongs to the holder of the descriptor, who gives it back with QkRelease
} ZqDesc;
