// Tells the library which program it works for.
#pragma once

#include "tamsket/Export.h"

VK_BEGIN_C

// Sets the identifier of the program ("com.example.editor"), as UTF-8; null for none. Some answers
// depend on it and are found once: call it before anything else of the library.
VK_EXPORT void VKSetMainBundleIdentifier(const char* identifier);

VK_END_C
