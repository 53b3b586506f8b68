// Tags: names, with or without a colour, that people give to their files.
#pragma once

#include "tamsket/Core.h"

VK_BEGIN_C

// The keys of the dictionary that describes a tag.
VK_EXPORT extern const QkStringRef kWayfenTagNameKey;       // a string
VK_EXPORT extern const QkStringRef kWayfenTagColorKey;      // data: a label's number in 16 bits
VK_EXPORT extern const QkStringRef kWayfenTagIsVisibleKey;  // a Boolean; true when absent
VK_EXPORT extern const QkStringRef kWayfenTagIsPinnedKey;   // a Boolean; false when absent

VK_END_C
