// The facts about a URL's item, from what the URL knows or else from the disk.
#pragma once

#include "platform/items/ItemFacts.h"
#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/ErrorNumbers.h"

// Reads what the URL does not know of these groups, and keeps it there.
ErrorNumber KnowFacts(QkURLRef url, uint8_t groups, ItemFacts& facts);

// The error object for what failed with a URL's item; null for no error.
TRef<QkErrorRef> ErrorAbout(QkURLRef url, ErrorNumber error);
