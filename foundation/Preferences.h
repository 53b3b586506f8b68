// The switches that users set for the system, read on every call. Any thread may read them; code
// that needs one answer for the life of the process keeps it.
#pragma once

#include "platform/String.h"

// A Boolean preference of the framework's domain, "com.corvell.tamsket", or of the file browser's,
// "com.corvell.wayfen". The strings "true", "1" and "YES" in any case are true, other strings
// false; a number is true when it is not 0. Anything else, and nothing, gives the default.
bool PrefsBool(QkStringRef key, bool defaultValue, bool fileBrowserDomain);

// Whether the framework's domain holds one of those three strings. Booleans and numbers are false.
bool UserDefaultsKey_(QkStringRef key);
