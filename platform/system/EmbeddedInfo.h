// The information dictionary inside a program that is a single file.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"

// The property list in the section ".info_plist" of a 64-bit program or library. Null when the file
// has none or is damaged.
TRef<QkDictionaryRef> ReadEmbeddedInfo(QkURLRef file);
