// The well-known nodes by their four-character selectors.
#include <algorithm>
#include <array>
#include <variant>

#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "tamsket/SpecialNodes.h"

namespace {

// Each entry point knows its own selectors and those of the ones before it.
enum class EntryPoint { kGraph, kWithStatus, kClient };

// A selector that is known but stands for no node. Its status goes back to the caller, and the
// node passed in is left as it was.
struct Refused {
  int32_t status;
};
using Finder = TNodePtr (*)();

// The answer holds one of three things: a global node to look up, a function to call, or a status
// to return. A row without a third value is known to every entry point, since kGraph is the
// lowest.
struct Row {
  uint32_t selector;
  std::variant<GlobalNode, Finder, Refused> answer;
  EntryPoint knownFrom = EntryPoint::kGraph;
};

using enum GlobalNode;
using enum EntryPoint;

// The order of the rows is free while each selector occurs once; of two equal selectors the search
// would only find the first. Several selectors may share a node, as those for the desktop and the
// home folder both answer kHome.
constexpr auto kRows = std::to_array<Row>({
    {kSpecialNodeRoot, kRoot},
    {kSpecialNodeBoot, kBoot},
    {kSpecialNodeHome, kHome},
    {kSpecialNodeDesktop, kHome},
    {kSpecialNodeApplications, kApplications},
    {kSpecialNodeUtilities, kUtilities},
    {kSpecialNodeDownloads, kDownloads},
    {kSpecialNodeMovies, kMovies},
    {kSpecialNodeMusic, kMusic},
    {kSpecialNodePictures, kPictures},
    {kSpecialNodeFavorites, kPlaces},
    {kSpecialNodeDevices, kDevices},
    {kSpecialNodeSidebarTags, kProjects},
    {kSpecialNodeAllTags, kAllTags},
    {kSpecialNodePublishedFolders, kPublishedFolders},
    {kSpecialNodeRecentDocuments, kRecentDocuments},
    {kSpecialNodeCloudDrive, kCloudDrive},
    {kSpecialNodeSavedSearches, Refused{kStatusBadParameter}},

    {kSpecialNodePeerSharing, kSkimlet, kWithStatus},
    {kSpecialNodeNetworkRemoteDisks, kNetworkRemoteDisk, kWithStatus},
    {kSpecialNodeNetworkSidebar, kNetworkSidebar, kWithStatus},
    {kSpecialNodeNetworkNearby, kNetworkNearby, kWithStatus},
    {kSpecialNodeReserved, Refused{kStatusNoValue}, kWithStatus},

    {kSpecialNodeCloudAccounts, kCloudAccounts, kClient},
    {kSpecialNodeCloudLibraries, kCloudLibraries, kClient},
    {kSpecialNodeDataSeparatedCloudLibraries, kDataSeparatedCloudLibraries, kClient},
    {kSpecialNodeCloudDocuments, &TNode::MobileDocumentsNode, kClient},
    {kSpecialNodeDataSeparatedCloudDocuments, &TNode::DataSeparatedMobileDocumentsNode, kClient},
    {kSpecialNodeProviders, kProviders, kClient},
    {kSpecialNodeMediaDevices, kMediaDevices, kClient},
});

const Row* RowOf(uint32_t selector) {
  const auto row = std::ranges::find(kRows, selector, &Row::selector);
  // The pointer leads into the constant table, so it stays valid for as long as the program runs.
  return row == kRows.end() ? nullptr : &*row;
}

int32_t Select(uint32_t selector, EntryPoint entryPoint, TNodePtr& node) {
  const Row* const row = RowOf(selector);
  // This relies on the order of the enumerators: a row marked kClient (2) is unknown to
  // kWithStatus (1), while one marked kGraph (0) is known to both. The caller gets the same status
  // as for a selector that is in no row.
  if (!row || entryPoint < row->knownFrom) return kStatusNoSuchThing;
  if (const auto* const refused = std::get_if<Refused>(&row->answer)) return refused->status;
  const auto* const finder = std::get_if<Finder>(&row->answer);
  // The result isn't tested, so kStatusOK tells that the selector has an answer, not that the node
  // is there.
  node = finder ? (*finder)() : TGlobalNodes::Get(std::get<GlobalNode>(row->answer));
  return kStatusOK;
}

// The network's containers are the nodes that the second entry point adds. Null for the others.
const GlobalNode* NetworkSlotOf(uint32_t selector) {
  const Row* const row = RowOf(selector);
  // kSpecialNodeReserved is marked kWithStatus too, but it holds a Refused, for which get_if gives
  // null.
  return row && row->knownFrom == kWithStatus ? std::get_if<GlobalNode>(&row->answer) : nullptr;
}

}  // namespace

int32_t TNode::GetSpecialNode(uint32_t selector, TNodePtr& node) {
  return Select(selector, kGraph, node);
}

int32_t TNode::GetSpecialNodeWithStatus(uint32_t selector, TNodePtr& node) {
  return Select(selector, kWithStatus, node);
}

int32_t TNode::GetSpecialNodeForClient(uint32_t selector, TNodePtr& node) {
  return Select(selector, kClient, node);
}

TNodePtr TNode::GetNetworkNode(uint32_t selector) {
  const GlobalNode* const which = NetworkSlotOf(selector);
  return which ? TGlobalNodes::Get(*which) : TNodePtr();
}

bool TNode::IsNetworkNode(uint32_t selector) const {
  return TGlobalNodes::IsNetworkNode(selector, this);
}

bool TGlobalNodes::IsNetworkNode(uint32_t selector, const TNodePtr& node) {
  const GlobalNode* const which = NetworkSlotOf(selector);
  // For the selector of the home folder this is false even when the node is the home node, because
  // that row belongs to the first entry point.
  return which && Is(*which, node);
}
