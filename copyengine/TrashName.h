// A new name for an item whose own is taken where it is put away: "Report 14-05-09-123.pdf", after
// the time of day.
#pragma once

#include <chrono>

#include "foundation/String.h"
#include "tamsket/UniqueNames.h"

// The suffix is the extension with its dot, whether the name has it or not, or empty. A long name
// is cut. Empty when there is no name, or no room for any of it.
TString NameWithTime(const TString& name, const TString& suffix,
                     std::chrono::system_clock::time_point time);

// The same for now, as TUniqueNamer wants it.
VKStatus MoveToTrashName(QkStringRef name, QkStringRef suffix, NodeClientContext* context,
                         QkStringRef* newName);
