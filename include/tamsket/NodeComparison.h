// The functions with which a client orders two nodes. Each answers a negative number, 0 or a
// positive one as its first value sorts before, with or after the second.
#pragma once

#include <stddef.h>

#include "tamsket/Export.h"

// Two names, each as the number of its UTF-16 units (255 at most) and those units.
typedef int16_t (*NodeStringCollation)(size_t length1, const uint16_t* units1, size_t length2,
                                       const uint16_t* units2);
typedef int16_t (*NodeNumberComparison)(int64_t value1, int64_t value2);
