// What a name and the legacy information say about the type of an item. A registry of types will
// take this place.
#pragma once

#include "platform/items/ItemFacts.h"
#include "platform/objects/String.h"

// A folder that is shown as one item.
bool IsPackage(const QkString& name, const ItemFacts& facts);
bool IsApplication(const QkString& name, const ItemFacts& facts);
