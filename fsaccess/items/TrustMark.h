// The mark on an item from outside that lets it run from where it lies. Its quarantine holds it.
#pragma once

#include "foundation/String.h"

// Gives the mark to the item, or takes it away, and tells whether that has changed anything.
bool ChangeTrustMark(const TString& path, bool gives, bool takes);
