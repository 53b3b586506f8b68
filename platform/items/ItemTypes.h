// What a name and the legacy information say about an item. The types of platform/types follow
// these answers.
#pragma once

#include <string_view>

#include "platform/items/ItemFacts.h"
#include "platform/objects/String.h"

// A folder that is shown as one item.
bool IsPackage(const QkString& name, const ItemFacts& facts);
bool IsApplication(const QkString& name, const ItemFacts& facts);
// Whether a folder with this extension, which is without its dot, is an application.
bool IsApplicationExtension(std::string_view extension);
