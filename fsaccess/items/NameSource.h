// Where new names come from when the wanted one is taken. The operations offer one that asks the
// client.
#pragma once

#include <cstdint>

class TString;

class INameSource {
 public:
  virtual ~INameSource() = default;
  // Later names are made from the seed, with the suffix of the second name.
  virtual void SetSeed(const TString& seed, const TString& nameForSuffix) = 0;
  virtual int32_t NextUniqueName(TString& name) = 0;
};
