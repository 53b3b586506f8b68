// The records of a store at one moment, and what of them its file does not know yet.
#pragma once

#include <set>

#include "Storage/PropertyRecords.h"
#include "Storage/StoreFileVersion.h"

struct PropertyInfoOrder {
  bool operator()(const TPropertyInfoRef& a, const TPropertyInfoRef& b) const {
    return a->LessThan(*b);
  }
};
// Says which records were set or removed: those that exist were set.
using TPropertyEdits = std::set<TPropertyInfoRef, PropertyInfoOrder>;

struct TPropertySnapshot {
  TPropertyRecords records;
  TPropertyEdits edits;
  StoreFileVersion seen;  // the file that the edits were made on

  // The records of another origin with the edits made on them.
  TPropertyRecords EditsOn(TPropertyRecords others) const;
  // The edits that set a record which no file can hold.
  TPropertyEdits UnstorableEdits() const;
};
