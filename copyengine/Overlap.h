// Whether an item and the place that it is to go to are in each other's way. Looks at the items
// themselves, so that no symlink, hard link or second mount of a volume hides it.
#pragma once

#include <optional>
#include <string>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

enum class Overlap : uint8_t {
  None,
  IsSource,          // the item is there already
  HoldsSource,       // replacing what is there would delete the item
  LiesInsideSource,  // the item would go into itself
};

struct ReachedItem;

// `existing` learns what stands there.
ErrorNumber FindOverlap(const ReachedItem& source, int folder, const std::string& name,
                        Overlap& overlap, std::optional<FileStatus>& existing);
