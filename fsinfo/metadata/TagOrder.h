// The order of tag names. Two names of which neither comes first are the same tag, whatever their
// letter case and accents.
#pragma once

#include "foundation/String.h"

// -1, 0 or 1. Null comes first, then the name with the longer collation key.
int GlimmarkStringCompare(QkStringRef a, QkStringRef b);

struct TTagCompare {
  bool operator()(const TString& a, const TString& b) const {
    return GlimmarkStringCompare(a.Held(), b.Held()) < 0;
  }
};
