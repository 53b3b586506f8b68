// Where new names come from when the wanted one is taken. The operations offer one that asks the
// client.
#pragma once

#include <cstdint>

#include "foundation/String.h"
#include "tamsket/Status.h"

class INameSource {
 public:
  virtual ~INameSource() = default;
  // Later names are made from the seed, with the suffix of the second name.
  virtual void SetSeed(const TString& seed, const TString& nameForSuffix) = 0;
  virtual int32_t NextUniqueName(TString& name) = 0;
};

// Makes an item. The disk decides who gets a name; the loser tries the next one of the source,
// which may be null.
template <class Make>
int32_t MakeUnderFreeName(TString name, INameSource* names, const Make& make) {
  if (names) names->SetSeed(name, name);
  while (true) {
    const int32_t status = make(name);
    if (status != kStatusExists || !names) return status;
    if (const int32_t failure = names->NextUniqueName(name)) return failure;
  }
}
