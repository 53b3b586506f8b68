// The flags of a node. Any thread may change any of them at any time.
#pragma once

#include <cstdint>

enum class NodeFlag : uint16_t {
  // -- Listing a folder
  kListingFailed = 1 << 0,  // the last one did
  kInitialPopulating = 1 << 1,
  kPopulated = 1 << 2,
  kInitialPopulationDeferred = 1 << 3,
  kPrefetchPropertiesOnSync = 1 << 4,
  kSyncWithXjProperties = 1 << 5,

  // -- Sizes
  kSizingRequested = 1 << 6,
  kPackageSizesWanted = 1 << 7,

  // -- Progress and the cloud
  kSyncUbiquityAttrs = 1 << 9,  // the item's cloud status is observed
  kTransferring = 1 << 10,      // an upload or download is reported as progress

  kFirmlink = 1 << 11,  // it has a second parent
};
