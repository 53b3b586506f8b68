// Yes-or-no questions about an item, many in one word. The answer has the bits of those that hold.
// These are the ones that a record answers; the node graph adds its own.
#pragma once

#include <cstdint>

using NodeAttributes = uint64_t;

enum NodeAttribute : NodeAttributes {
  kNodeIsVirtual = 1ull << 0,
  kNodeIsContainer = 1ull << 1,  // or leads to one
  kNodeIsVolume = 1ull << 2,
  kNodeIsVisible = 1ull << 3,
  kNodeIsAlias = 1ull << 4,
  kNodeIsSymLink = 1ull << 5,
  kNodeIsApplication = 1ull << 6,
  kNodeIsPackage = 1ull << 7,
  kNodeIsClipping = 1ull << 8,
  kNodeIsLocation = 1ull << 9,
  kNodeHasCustomIcon = 1ull << 10,
  kNodeIsOwnedByUser = 1ull << 11,
  kNodeIsFullyFormed = 1ull << 12,  // no copy is writing it
  kNodeIsComputer = 1ull << 14,
  kNodeIsQuery = 1ull << 16,
  kNodeIsSavedQuery = 1ull << 17,
  kNodeIsQueryHit = 1ull << 18,
  kNodeIsQueryHitsContainer = 1ull << 19,
  kNodeIsSymLinkAlias = 1ull << 20,  // a symlink of the type 'slua'
  kNodeOpensAsFolder = 1ull << 21,   // a container that is no package and no saved search
  kNodeIsFontFile = 1ull << 22,
  kNodeIsServer = 1ull << 24,
  kNodeIsPublishedFolder = 1ull << 25,
  kNodeIsUnresolvedAlias = 1ull << 27,
  kNodeIsRemoteDisk = 1ull << 28,
  kNodeRequiresAsk = 1ull << 29,
  kNodeIsAllOfNetwork = 1ull << 30,
  kNodeIsSharePoint = 1ull << 31,
  kNodeSupportsFileSharing = 1ull << 32,
  kNodeSupportsScreenSharing = 1ull << 33,
  kNodeIsBurnFolder = 1ull << 34,
  kNodeIsNetworkNeighborhood = 1ull << 35,
  kNodeIsNetworkMounted = 1ull << 36,
  kNodeIsPeerSharing = 1ull << 42,
  kNodeShowsProgress = 1ull << 44,
  kNodeIsTag = 1ull << 45,
  kNodeIsLabelTag = 1ull << 46,
  kNodeIsCloudLibrary = 1ull << 48,
  kNodeIsCloudContainer = 1ull << 49,  // of accounts or libraries
  kNodeIsRecentDocuments = 1ull << 50,
  kNodeIsCloudBackupPlaceholder = 1ull << 52,
  kNodeIsOfProvider = 1ull << 53,
  kNodeIsOfMediaDevice = 1ull << 54,
  kNodeIsSearchIndexHit = 1ull << 55,
  kNodeIsAcceptedCollaboration = 1ull << 57,
};
