// The sources that the program has registered (tamsket/Sources.h). A service is present exactly
// when its source is. Any thread may ask.
#pragma once

#include "tamsket/Sources.h"

// The first call closes the registration, so the answer never changes. Reach a source through the
// classes of this folder where they offer the call: they keep a faulty source from doing harm.
// LATER(detaching folders): CurrentProcessHasEntitlement, which reads the entitlements from here.
// The helper program has none.
const tamsket::Sources& RegisteredSources();
