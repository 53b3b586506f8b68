// What a record makes of the values that a fetch has read. Nothing here asks the disk.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/String.h"
#include "fsinfo/RecordFlags.h"
#include "platform/items/ResourceValues.h"

struct FetchedState {
  // `resourceFlags` are those of ResourceValues.h. A search hit is always visible and has no codes.
  FetchedState(const _QkURLFilePropertyValues& values, uint32_t resourceFlags, bool isQueryHit);

  void Decide(RecordFlags some, bool value) {
    decided.Set(some);
    flags.Set(some, value);
  }

  RecordFlags decided;  // the record keeps its other flags
  RecordFlags flags;
  uint32_t type = 0;
  uint32_t creator = 0;
  TString name;
  TString displayName;  // empty when it is the name
};

// The fraction that a copy has noted on its folder, as decimal text. 0 when it is no number.
double FractionOf(std::string_view text);
