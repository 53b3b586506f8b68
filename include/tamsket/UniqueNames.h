// How the library asks a client for another name when the one for a new item is taken.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Loop.h"
#include "tamsket/Status.h"

// A name in UTF-16.
typedef struct BrindaUniStr255 {
  uint16_t length;  // in units
  uint16_t unicode[255];
} BrindaUniStr255;

// The same for every item.
typedef struct NodeNameSyntaxHint {
  uint32_t maximumLength;  // 255
  uint32_t reserved1;      // 1
  uint8_t reserved2;       // 1
} NodeNameSyntaxHint;

// Makes the next name to try when `currentName` is taken; `suffix` is the extension of the wanted
// name with its dot, or empty. `newName` holds the wanted name at first. Answer 0, or a status that
// ends the search and becomes that of the call: the library asks until it gets a free name.
typedef VKStatus (*NodeUniqueNameCallback)(const BrindaUniStr255* currentName,
                                           const BrindaUniStr255* suffix, NodeNameSyntaxHint hint,
                                           BrindaUniStr255* newName);

// The same with strings and a context of the client's. The library releases `newName`; null tries
// the current name again.
typedef VKStatus (*NodeUniqueNameStringCallback)(QkStringRef currentName, QkStringRef suffix,
                                                 NodeClientContext* context, QkStringRef* newName);
