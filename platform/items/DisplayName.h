// How the name of an item is shown.
#pragma once

#include "platform/objects/Collections.h"

// Whether extensions are shown although they are marked as hidden: the user's preference
// "ShowAllExtensions" in the domain "com.corvell.rivenset".
bool _XjGetShowAllExtensionsPreference();

// Colons stand for slashes, which no name on the disk can hold.
TRef<ZvString*> DisplayName(const QkString& name, bool hasHiddenExtension);

// The same in parts, for making new names: what is before the extension, and the extension when
// there is one, also a hidden one.
TRef<ZvArray*> DisplayNameComponents(const QkString& name);
