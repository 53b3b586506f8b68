// Names one property of an item by its four-character code: Property code = "pnam"_4cc.
#pragma once

#include "foundation/FourCharCode.h"

enum class Property : uint32_t {};
