// Where the value of each resource key comes from.
#pragma once

#include "platform/items/ItemFacts.h"
#include "platform/items/URL.h"
#include "platform/objects/Values.h"

enum class ResourceKey : uint8_t;

// The groups of facts that the value is made of; 0 when it is made of none, and is read by itself.
uint8_t FactsFor(ResourceKey key);

// Whether the value is made of the item's type: see platform/types/ItemType.h.
bool IsPartOfType(ResourceKey key);

// The value, made of facts that are known. Null when the item has none.
TRef<ZvObject*> ValueFromFacts(ResourceKey key, QkURLRef url, const ItemFacts& facts);

// A new object, because callers change it.
TRef<QkFileSecurity*> SecurityFromFacts(const ItemFacts& facts);

// The flags of ResourceValues.h as far as the mask asks for them, and the facts that they need.
uint8_t FactsForFlags(uint32_t mask);
uint32_t FlagsFromFacts(uint32_t mask, QkURLRef url, const ItemFacts& facts);
