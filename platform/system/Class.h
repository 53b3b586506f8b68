// Classes by name, for those that a system may lack. A service that is not there has no class, and
// the caller then does what it does without that service.
#pragma once

#include <string_view>

#include "platform/objects/Object.h"

struct ZvClass {
  std::string_view name;
  bool (*isKindOf)(QkTypeRef object);  // whether the object is of this class or of a subclass
};

// Null when there is no such class. Asking for the class of a source closes their registration.
const ZvClass* ZvClassFromString(std::string_view name);
