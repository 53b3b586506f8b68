// The metadata attributes that are worked out from a file instead of being stored with it.
#pragma once

#include "platform/items/URL.h"

// Returns null when the file has no value.
using AttributeReader = TRef<ZvObject*> (*)(QkURLRef url);

// Null for an attribute that is simply stored.
AttributeReader ReaderOfDerivedAttribute(QkStringRef name);
bool IsReadOnlyAttribute(QkStringRef name);
