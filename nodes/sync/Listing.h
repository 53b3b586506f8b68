// What a container holds now, according to the disk or to its virtual source.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "nodes/Node.h"

struct TListing {
  // No two real ones have the same name. A file that has not changed is left out: its node's record
  // has got the reading number instead.
  std::vector<TFSInfo::Ptr> records;
  std::vector<TString> unreadNames;  // of items that are there, but could not be read
  uint64_t reading = 0;
  bool isPartial = false;  // only names and kinds were read
};

// Nothing when the listing failed. Call it under no lock.
std::optional<TListing> ListChildren(TNode& container, const TNodePtrs& knownChildren);
