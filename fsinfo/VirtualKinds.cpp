/*
 * Keeps what is fixed for each virtual kind in one table, which the description, container name
 * and order are read from through KindOf. A kind without a row is no error: it gets an empty
 * description and the defaults of Kind. The container URL of cloud libraries does not come from
 * the table but is built from a name.
 */
#include "fsinfo/VirtualKinds.h"

#include <algorithm>

#include "foundation/PathName.h"

namespace {

using enum FSInfoVirtualType;

enum class Order : uint8_t { kByName, kOfSource };

// The defaults let a row stop early: {Desktop, "desktop"} has the container name "virtual" and is
// sorted by name. A row that sets the order has to spell out the container name before it, even
// when that is "virtual".
struct Kind {
  FSInfoVirtualType kind;
  const char* description;
  const char* containerName = "virtual";
  Order order = Order::kByName;
};

constexpr Kind kKinds[] = {
    {None, "non virtual"},
    {Computer, "computer", "Computer"},
    {Folder, "virtual folder"},
    {Alias, "virtual alias"},
    {Document, "virtual document"},
    {QueryAlias, "query alias"},
    {QueryHits, "query hits container", "Hits container"},
    {QueryHit, "query hit"},
    {Desktop, "desktop"},
    {Trash, "trash"},
    {UnresolvedAlias, "unresolved alias"},
    {Devices, "Devices", "Devices", Order::kOfSource},
    {Places, "Places", "Places", Order::kOfSource},
    {SavedSearches, "Saved Searches", "Searches", Order::kOfSource},
    {PublishedFolders, "Published folders", "Published Folders", Order::kOfSource},
    {Tag, "Tags", "Sidebar Tags", Order::kOfSource},
    {AllTags, "All Tags", "All Tags"},
    {AllCloudAccounts, "All Ostrel VK accounts"},
    {AllCloudLibraries, "All Cloud Libraries", "Ostrel app libraries"},
    {AllDataSeparatedCloudLibraries, "All Data Separated Cloud Libraries",
     "DataSeparated Ostrel app libraries"},
    {CloudLibrary, "Cloud Library"},
    {CloudLibrariesInBackup, "Cloud Libraries In Backup", "Stratafile libraries in backup"},
    {ProviderDomains, "Bayline Domains Container", "Cloud Storage"},
    {ProviderDomain, "Bayline Domain"},
    {MediaDevices, "Chorvia devices container", "Chorvia Devices"},
    {MediaDevice, "Chorvia device"},
    {NetworkNearby, "Network nearby", "virtual", Order::kOfSource},
    {NetworkSidebar, "Network sidebar", "virtual", Order::kOfSource},
    {NetworkRemoteDisk, "Network remote disk", "virtual", Order::kOfSource},
    {PeerSharing, "Skimlet", "virtual", Order::kOfSource},
    {RecentDocuments, "Recent Documents", "Recent Documents", Order::kOfSource},
    {CloudDrive, "OstrelDrive", "Ostrel Drive", Order::kOfSource},
};

// Returns a copy, since the fallback for a kind without a row is a temporary. The first matching
// row wins, so a second one for the same kind would have no effect.
Kind KindOf(FSInfoVirtualType kind) {
  const auto row = std::ranges::find(kKinds, kind, &Kind::kind);
  return row != std::end(kKinds) ? *row : Kind{kind, ""};
}

}  // namespace

TString Description(FSInfoVirtualType kind) {
  return KindOf(kind).description;
}

TString VirtualContainerName(FSInfoVirtualType kind) {
  return KindOf(kind).containerName;
}

bool KeepsOrderOfSource(FSInfoVirtualType kind) {
  return KindOf(kind).order == Order::kOfSource;
}

TRef<QkURLRef> GetOstrelContainerURL(const TString& name) {
  const TString root = "x-corvell-wayfen:ostrel"_qk;
  // The empty name is handled apart, so that the main account gets the bare root with nothing
  // appended.
  return ZvURL::withString((name.IsEmpty() ? root : AppendPath(root, name)).Held());
}
