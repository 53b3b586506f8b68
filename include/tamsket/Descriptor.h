// Two forms in which older programs hand each other an item: file references and event descriptors.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Status.h"

VK_BEGIN_C

// A file reference. It follows its item when that moves, is copied by value and needs no release.
// It says nothing to other processes.
typedef struct FSRef {
  uint8_t hidden[80];
} FSRef;

VK_ENUM(ZqDescType){
    kZqTypeNull = VK_CODE('n', 'u', 'l', 'l'),           // without data
    kZqTypeBookmarkData = VK_CODE('b', 'm', 'r', 'k'),   // bookmark data
    kZqTypeFileReference = VK_CODE('f', 's', 'r', 'f'),  // an FSRef
    kZqTypeFileURL = VK_CODE('f', 'u', 'r', 'l'),        // the text of a URL, as UTF-8
};

// An event descriptor: bytes, and the code of their type.
typedef struct ZqDesc {
  uint32_t descriptorType;  // a ZqDescType
  QkDataRef data;           // belongs to whoever holds the descriptor, until ZqDisposeDesc
} ZqDesc;

// Copies the bytes into a new descriptor. kStatusNoValue when `out` is null, or `bytes` is null and
// `length` is not 0.
VK_EXPORT VKStatus ZqCreateDesc(uint32_t type, const void* bytes, size_t length, ZqDesc* out);

// Releases the data and leaves an empty descriptor of kZqTypeNull. Null is ignored.
VK_EXPORT void ZqDisposeDesc(ZqDesc* descriptor);

VK_END_C
