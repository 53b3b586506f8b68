// Four-character codes as types. Only a few codes have a plain counterpart among the MIME names.
#pragma once

#include <cstdint>

#include "platform/objects/String.h"

inline ZvString* const kZbTagClassOSType = "com.corvell.ostype"_qk;
inline ZvString* const kZbTypeData = "x-tamsket/data"_qk;  // the identifier of ZbTypeData

// The text of a type's code; null when it has none, and for any other class of tag.
TRef<ZvString*> ZbTypeCopyPreferredTagWithClass(QkStringRef identifier, QkStringRef tagClass);
// The identifier for the text of a code, a dynamic one when no type below `conformingTo` has it.
// Null for any other class of tag.
TRef<ZvString*> ZbTypeCreatePreferredIdentifierForTag(QkStringRef tagClass, QkStringRef tag,
                                                      QkStringRef conformingTo);
bool ZbTypeIsDynamic(QkStringRef identifier);

// A code's text is its four bytes, the highest first, in the Roman encoding, so every code has one.
TRef<ZvString*> ZbCreateStringForOSType(uint32_t code);
// 0 when the text is no code's.
uint32_t ZbGetOSTypeFromString(QkStringRef text);
