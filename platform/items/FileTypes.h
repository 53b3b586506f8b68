// Which file-name extensions name a type of file. A registry of types will take this table's place.
#pragma once

#include "platform/objects/String.h"

bool IsKnownFileExtension(const QkString& extension);  // without its dot, in any case
