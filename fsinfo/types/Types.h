// Types and kinds that need no record.
#pragma once

#include "foundation/String.h"
#include "platform/types/Type.h"

// The type that an extension, without its dot, suggests. Without one, only a plain folder has any.
TRef<ZbType*> ZbTypeFromSuffix(const TString& suffix, bool isContainer, bool isPackage);

// What the user calls items of the type; empty for null.
TString KindWithoutPlatformFromZbType(const ZbType* type);
