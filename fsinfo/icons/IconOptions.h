// The request options that mean something to icons only. Those for sizes have no effect, since the
// library draws nothing.
#pragma once

#include "foundation/OptionSets.h"

// Asks the item anew and stores nothing.
inline constexpr NodeRequestOptions kQuickIcon{0x800};
// The item's own icon even while a copy is writing it.
inline constexpr NodeRequestOptions kIconOfBusyItem{0x4000};
