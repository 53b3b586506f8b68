// The placeholder of a copy: it reserves the name, and shows users what is coming.
#pragma once

#include "fsaccess/items/URLInfo.h"

// Until the copy is whole, the item is open to its owner alone. `canGoOnLater` is for a folder
// whose copy may be interrupted. After a failure nothing was made.
int32_t CreatePlaceholder(const TQkURLInfo& folder, const TQkURLInfo::Ptr& source,
                          const TString& name, bool canGoOnLater, TQkURLInfo::Ptr& made,
                          FileStatus& status);
