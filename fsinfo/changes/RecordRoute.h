// Leads from a record to its item, and to no other.
//
// A record may be old: its item may be gone, and another may have its path by now. Whatever changes
// an item begins here, and then goes on by descriptor. Both functions answer -8058 for a record
// without a path.
#pragma once

#include <cstdint>

#include "fsaccess/items/URLInfo.h"

class TFSInfo;

// Binds `item` so that its operations answer -43 unless they find the item that the record saw.
int32_t BindToItemOf(const TFSInfo& record, TQkURLInfo& item);

// Holds the item and its folder. -43 when it is gone or was replaced.
int32_t ReachItemOf(const TFSInfo& record, ReachedItem& item);

// Whether an open file is the item that was reached, and not one that has just taken its place.
bool IsOpenItem(int descriptor, const ReachedItem& item);
