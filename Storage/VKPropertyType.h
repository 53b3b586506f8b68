// The types that clients of a folder's store know.
#pragma once

#include "foundation/PropertyKind.h"

enum class VKPropertyType : int32_t {
  Object = 0,  // of any kind; it has no bytes
  Other = 1,   // "bool" among them
  Byte = 2,
  Int16 = 3,
  Int32 = 4,
  Int64 = 5,
  Code = 6,
  Point = 7,
  Date = 8,
  Time = 9,
  String = 10,
  Blob = 11,
};

VKPropertyType PropertyDataTypeToVKPropertyType(PropertyDataType type);
