// What holds for all records of one virtual kind.
#pragma once

#include "foundation/String.h"
#include "fsaccess/volumes/VirtualType.h"
#include "platform/items/URL.h"

// For diagnostics. Empty for a number that is no kind.
TString Description(FSInfoVirtualType kind);

// The name of the kind's container; "virtual" when it has none.
TString VirtualContainerName(FSInfoVirtualType kind);

// Whether its children keep the order of their source instead of being sorted by name.
bool KeepsOrderOfSource(FSInfoVirtualType kind);

// The URL of a cloud account's libraries; with an empty name, of the main account's.
TRef<QkURLRef> GetOstrelContainerURL(const TString& name);
