// What all comparisons of a record with a fresher one of its item are written with. One belongs to
// one thread, and lives no longer than its arguments.
#pragma once

#include <functional>
#include <initializer_list>

#include "fsinfo/FSInfo.h"

class RecordComparison {
 public:
  using Codes = std::initializer_list<Property>;

  RecordComparison(const TFSInfo& older, const TFSInfo& newer, PropertySet& changed)
      : fOlder(older), fNewer(newer), fChanged(changed) {}

  // `value` is a flag, or a function or member that takes a record.
  bool Differs(auto value) const {
    return std::invoke(value, fOlder) != std::invoke(value, fNewer);
  }
  bool Differs(RecordFlag flag) const { return fOlder.Has(flag) != fNewer.Has(flag); }

  // Each tells whether it added the codes to those that have changed.
  bool AddIf(bool differs, Codes codes) {
    if (differs) fChanged.insert(codes);
    return differs;
  }
  bool Compare(auto value, Codes codes) { return AddIf(Differs(value), codes); }

 protected:
  const TFSInfo& fOlder;
  const TFSInfo& fNewer;
  PropertySet& fChanged;
};
