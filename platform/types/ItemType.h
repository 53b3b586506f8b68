// The type of an item on the disk. The URL's keys for type and kind answer from here.
#pragma once

#include "platform/items/ItemFacts.h"
#include "platform/items/URL.h"
#include "platform/types/Type.h"

// The groups of facts that a type is made of.
inline constexpr uint8_t kTypeFacts = kStatusFacts | kAttributeFacts;

// Touches no disk. Null for a file of which only the contents can tell.
ZbType* TypeFromFacts(const QkString& name, const ItemFacts& facts);

// Reads the first bytes of a regular file. Never null: what cannot be read, or is dataless by now,
// has the likeliest type for its name, or is plain bytes.
ZbType* TypeFromContents(QkURLRef url);
