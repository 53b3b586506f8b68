// What sizing has found out about the items of an operation.
#pragma once

#include <cstdint>

#include "foundation/OptionSets.h"
#include "fsaccess/walking/MergeCounts.h"
#include "tamsket/Operations.h"

// The totals run on over the records; the merge counts and the conflicts are those of one record.
struct DestinationSpaceNeeds {
  int64_t userVisibleItemsTotal = 0;
  int64_t FSItemsTotal = 0;
  int64_t logicalBytesTotal = 0;
  int64_t physicalBytesTotal = 0;
  int64_t conflictPhysicalDelta = 0;  // what the items take that will be replaced
  uint64_t maxFileSize = 0;           // of one file
  OperationConflict conflicts{};

  TMergeCounts merge{};  // of the last record
};
