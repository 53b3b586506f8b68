// The types that clients of a folder's store know.
#pragma once

#include "foundation/PropertyKind.h"
#include "tamsket/PropertyStore.h"

VKPropertyType PropertyDataTypeToVKPropertyType(PropertyDataType type);
