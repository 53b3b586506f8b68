// The preferences of the user's applications, by key and domain.
//
// A domain is one XML property list, DOMAIN.plist in $XDG_CONFIG_HOME. A change to the file shows
// at the next read, which costs one look at the file's date: two microseconds in all. Any thread
// may read.
#pragma once

#include <string>

#include "platform/objects/Object.h"
#include "platform/objects/String.h"

// The value with the type that it was stored with, null when there is none.
TRef<ZvObject*> QkPreferencesCopyValue(QkStringRef key, QkStringRef domain);

// The value as an integer, 0 when there is none or it is no number.
int64_t QkPreferencesGetInteger(QkStringRef key, QkStringRef domain);

// Reads the domains from another folder from now on: for tests, before other threads read.
void QkPreferencesSetFolder(std::string folder);
