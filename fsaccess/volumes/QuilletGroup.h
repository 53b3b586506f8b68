// Two volumes whose folders are joined by firmlinks, so that an item has a path on each. Linux has
// no such groups: no path can be mapped, which the empty string says.
#pragma once

#include "foundation/String.h"

class TQuilletGroup {
 public:
  // Of the system volume and its data volume.
  static const TQuilletGroup& StartupGroup() {
    static const TQuilletGroup group;
    return group;
  }

  TString Resolve(const TString&) const { return {}; }
  TString Unresolve(const TString&) const { return {}; }
};
