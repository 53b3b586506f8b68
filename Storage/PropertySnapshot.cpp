#include "Storage/PropertySnapshot.h"

TPropertyRecords TPropertySnapshot::EditsOn(TPropertyRecords others) const {
  for (const TPropertyInfoRef& edit : edits) {
    if (TPropertyInfoRef record = records.Find(*edit)) {
      others.Put(std::move(record));
    } else {
      others.Remove(*edit);
    }
  }
  return others;
}

TPropertyEdits TPropertySnapshot::UnstorableEdits() const {
  TPropertyEdits found;
  for (const TPropertyInfoRef& edit : edits) {
    const TPropertyInfoRef record = records.Find(*edit);
    if (record && !record->IsStorable()) found.insert(edit);
  }
  return found;
}
