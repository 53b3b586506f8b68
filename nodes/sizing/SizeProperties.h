// The properties that a container learns by being sized.
#pragma once

#include "nodes/Node.h"

constexpr bool IsSize(Property code) {
  return code == prPhysicalSize || code == prLogicalSize;
}
