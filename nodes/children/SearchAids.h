// What a children list remembers to speed its searches up. It may forget all of it at any time.
#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>

#include "nodes/children/ChildrenList.h"

struct TChildrenList::SearchAids {
  // The last metadata item that was looked for among the hits of a search, and its child if any.
  TRef<PwItemRef> lastItem;
  TNodePtr lastHit;

  // The children's names, by the identifier of their file and by the hash of the name that a
  // placeholder stands for. Without it, looking up n files of a folder would take n scans. No child
  // is missing here, but an entry may be out of date.
  std::optional<std::unordered_multimap<uint64_t, TString>> names;
};
