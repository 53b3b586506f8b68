// Yes-or-no questions about a node, many in one word. The answer has the bits of those that hold.
#pragma once

#include "tamsket/Export.h"

// A caller joins the bits it wants to ask about with `|` and passes the word to NodeIs, which
// overwrites it with those that hold. Asking kNodeIsContainer | kNodeIsPackage is 0x82, and a
// plain folder leaves 0x2. Fill the word anew before each call, since the last answer has replaced
// the questions, and check the status before reading it. A clear bit means no only if that bit was
// asked.
typedef uint64_t NodeAttributes;

static const NodeAttributes kNodeIsVirtual = 1ull << 0;
static const NodeAttributes kNodeIsContainer = 1ull << 1;  // or leads to one
static const NodeAttributes kNodeIsVolume = 1ull << 2;
static const NodeAttributes kNodeIsVisible = 1ull << 3;
// NodeIsAlias also says yes to a symlink, so ask for kNodeIsSymLink too when the two must be told
// apart.
static const NodeAttributes kNodeIsAlias = 1ull << 4;
static const NodeAttributes kNodeIsSymLink = 1ull << 5;
static const NodeAttributes kNodeIsApplication = 1ull << 6;
static const NodeAttributes kNodeIsPackage = 1ull << 7;
static const NodeAttributes kNodeIsClipping = 1ull << 8;
static const NodeAttributes kNodeIsLocation = 1ull << 9;
static const NodeAttributes kNodeHasCustomIcon = 1ull << 10;
static const NodeAttributes kNodeIsOwnedByUser = 1ull << 11;
static const NodeAttributes kNodeIsFullyFormed = 1ull << 12;  // no copy is writing it
// Bit 13 has no name here, nor have 15, 38 to 40, 51 and 56: a constant's place in the list does
// not give its bit.
static const NodeAttributes kNodeIsComputer = 1ull << 14;
static const NodeAttributes kNodeIsQuery = 1ull << 16;
static const NodeAttributes kNodeIsSavedQuery = 1ull << 17;
static const NodeAttributes kNodeIsQueryHit = 1ull << 18;
static const NodeAttributes kNodeIsQueryHitsContainer = 1ull << 19;
static const NodeAttributes kNodeIsSymLinkAlias = 1ull << 20;  // a symlink of the type 'slua'
// For a package this stays clear while kNodeIsContainer is set, so test this one before showing
// children in place.
static const NodeAttributes kNodeOpensAsFolder =
    1ull << 21;  // a container that is no package and no saved search
static const NodeAttributes kNodeIsFontFile = 1ull << 22;
static const NodeAttributes kNodeIsInTrash = 1ull << 23;  // or is the trash itself
static const NodeAttributes kNodeIsServer = 1ull << 24;
static const NodeAttributes kNodeIsPublishedFolder = 1ull << 25;
static const NodeAttributes kNodeIsBackup = 1ull << 26;
static const NodeAttributes kNodeIsUnresolvedAlias = 1ull << 27;
static const NodeAttributes kNodeIsRemoteDisk = 1ull << 28;
static const NodeAttributes kNodeRequiresAsk = 1ull << 29;
static const NodeAttributes kNodeIsAllOfNetwork = 1ull << 30;
// The `ull` matters from here on: a plain `1 << 31` does not fit a 32-bit int.
static const NodeAttributes kNodeIsSharePoint = 1ull << 31;
// From this bit up a 32-bit variable loses the answer: 0x100000000 cut to 32 bits is 0.
static const NodeAttributes kNodeSupportsFileSharing = 1ull << 32;
static const NodeAttributes kNodeSupportsScreenSharing = 1ull << 33;
static const NodeAttributes kNodeIsBurnFolder = 1ull << 34;
static const NodeAttributes kNodeIsNetworkNeighborhood = 1ull << 35;
static const NodeAttributes kNodeIsNetworkMounted = 1ull << 36;
static const NodeAttributes kNodeIsFirmlink = 1ull << 37;
static const NodeAttributes kNodeIsSnapshot = 1ull << 41;
static const NodeAttributes kNodeIsPeerSharing = 1ull << 42;
static const NodeAttributes kNodeIsMobileBackup = 1ull << 43;
static const NodeAttributes kNodeShowsProgress = 1ull << 44;
static const NodeAttributes kNodeIsTag = 1ull << 45;
static const NodeAttributes kNodeIsLabelTag = 1ull << 46;
static const NodeAttributes kNodeIsNearbyNetwork = 1ull << 47;
static const NodeAttributes kNodeIsCloudLibrary = 1ull << 48;
static const NodeAttributes kNodeIsCloudContainer = 1ull << 49;  // of accounts or libraries
static const NodeAttributes kNodeIsRecentDocuments = 1ull << 50;
static const NodeAttributes kNodeIsCloudBackupPlaceholder = 1ull << 52;
static const NodeAttributes kNodeIsOfProvider = 1ull << 53;
static const NodeAttributes kNodeIsOfMediaDevice = 1ull << 54;
static const NodeAttributes kNodeIsSearchIndexHit = 1ull << 55;
static const NodeAttributes kNodeIsAcceptedCollaboration = 1ull << 57;
