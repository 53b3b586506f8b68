// The attribute cache of a metadata record: values by name, in the literal order of the names. A
// null value is an attribute that is known to be absent. Its owner guards it.
#pragma once

#include <vector>

#include "foundation/String.h"

class TAttributesValues {
 public:
  struct TPwAttributeValue {
    TString name;
    TRef<ZvObject*> value;
  };

  const TPwAttributeValue* Find(const TString& name) const;  // null when the name is not cached
  void AddValue(const TString& name, TRef<ZvObject*> value);
  bool RemoveValueForKey(const TString& name);  // whether it was cached

  auto begin() const { return fEntries.begin(); }
  auto end() const { return fEntries.end(); }

  // The names that only one of the two caches has, or whose values differ.
  std::vector<TString> NamesThatDifferFrom(const TAttributesValues& other) const;

 private:
  std::vector<TPwAttributeValue> fEntries;
};
