// Keys that tell whether two tag names mean the same tag. Any thread may call.
#pragma once

#include "platform/objects/String.h"
#include "platform/objects/Values.h"

enum PwCollationOptions : unsigned {
  kPwCollationIgnoresCase = 1,
  kPwCollationIgnoresDiacritics = 2,
  kPwCollationOfTagNames = kPwCollationIgnoresCase | kPwCollationIgnoresDiacritics,
};

// Keys are compared byte by byte, and do not depend on the locale. The composed and the decomposed
// form of a text always have the same key. Null for a null text.
TRef<ZvData*> _PwStringCopyCollationData(QkStringRef text, unsigned options);
