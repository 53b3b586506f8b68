// Names one property of an item by its four-character code: Property code = prName. One that has no
// name is written "bwsp"_4cc.
#pragma once

#include "foundation/FourCharCode.h"
#include "tamsket/PropertyCodes.h"

using Property = VKPropertyCode;
