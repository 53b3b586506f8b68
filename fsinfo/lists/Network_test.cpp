/*
 * Builds records from made-up states and announcements and reads their flags and properties back.
 * A State goes into an HqBrowserNode, or an Announcement into an endpoint; Found and Peer make a
 * record of it, and ValueOf reads a property by its code. The last two tests go further: one
 * changes a record after copying it, the other compares records made before and after a change of
 * the same browser node.
 */
#include <functional>

#include "fsinfo/RecordTest.h"
#include "fsinfo/lists/NWNode.h"
#include "platform/icons/ItemIcons.h"

namespace {

using enum RecordFlag;
using State = HqBrowserNode::State;

class NetworkTest : public RecordTest {
 protected:
  static TFSInfo::Ptr Found(const TRef<HqNodeRef>& node) {
    return std::make_shared<TFSInfo>(FSInfoVirtualType::NetworkNearby, node.get());
  }
  static TFSInfo::Ptr Found(const State& state) { return Found(HqBrowserNode::make(state)); }
  static TFSInfo::Ptr Peer(const OS_nw_endpoint::Announcement& device) {
    // The endpoint made here is a temporary. The record's node holds its own reference, so the
    // endpoint lives on after this statement.
    return std::make_shared<TFSInfo>(OS_nw_endpoint::make(device).get());
  }
};

TEST_F(NetworkTest, AServerAnswersWhatItsBrowserFound) {
  const TFSInfo::Ptr server = Found({.displayName = "Attic"_qk,
                                     .secondaryName = "Backups"_qk,
                                     .typeIdentifier = "inode/directory"_qk,
                                     .userName = "ann"_qk,
                                     .priority = 7,
                                     .connectionState = kNetworkConnected,
                                     .isServer = true,
                                     .supportsFileSharing = true});
  EXPECT_EQ(server->Name(), "Attic");
  // It is sorted by index because it is a virtual record with a network node.
  EXPECT_TRUE(server->IsServer() && server->Has(kVisible) && server->IsIndexSorted());
  EXPECT_TRUE(ValueOf<bool>(server, prIsFileShare));
  EXPECT_FALSE(ValueOf<bool>(server, prIsScreenShare));
  EXPECT_EQ(ValueOf<int32_t>(server, prSortingGroup), 7);
  EXPECT_EQ(ValueOf<int32_t>(server, prNetworkConnectionState), kNetworkConnected);
  EXPECT_EQ(ValueOf<TString>(server, prServerUserName), "ann");
  EXPECT_EQ(ValueOf<TString>(server, prNetworkComment), "Backups");
  // The contact is answered but empty, since the record does have a node.
  EXPECT_FALSE(ValueOf<TRef<ZvObject*>>(server, prContact));
  EXPECT_EQ(server->CopyIconRef(), IconOfTypeIdentifier("inode/directory"_qk));
  EXPECT_EQ(server->GetNWNode()->CopySidebarIconRef(),
            IconOfTypeIdentifier("inode/directory"_qk, IconVariant::Sidebar));

  // The user name of a node that is no server is not passed on.
  EXPECT_EQ(ValueOf<TString>(Found({.userName = "ann"_qk}), prServerUserName), "");
}

TEST_F(NetworkTest, WhatIsNoContainerLeadsToOne) {
  const auto shape = [](const State& state) {
    // The mask drops flags such as kVisible, so that the shapes below can be compared exactly.
    return Found(state)->Flags() & (kContainer | kAlias | kTargetIsContainer);
  };
  EXPECT_EQ(shape({.isContainer = true}), kContainer);
  EXPECT_EQ(shape({.isServer = true}), kAlias | kTargetIsContainer);
  // The alias flags come from the node not being a container, and kContainer is added because it
  // is a share point.
  EXPECT_EQ(shape({.isSharePoint = true}), kContainer | kAlias | kTargetIsContainer);

  const TFSInfo::Ptr all = Found({.kinds = ZvSet::with({kHqNodeKindAll})});
  EXPECT_TRUE(all->IsAll() && all->IsNetworkNeighborhood() && !all->IsNetworkRoot());
}

TEST_F(NetworkTest, APeerIsNamedAfterItsDevice) {
  const TFSInfo::Ptr peer =
      Peer({.deviceID = "17"_qk, .deviceName = "Phone"_qk, .priority = 0x10005});
  EXPECT_EQ(peer->Name(), "Phone");
  EXPECT_EQ(peer->VirtualType(), FSInfoVirtualType::PeerSharing);
  EXPECT_TRUE(peer->IsSkimlet() && peer->IsContainer() && !peer->GetHqNode());
  // 0x10005 comes out as 5: the 0x10000 in it is no part of the sorting group.
  EXPECT_EQ(ValueOf<int32_t>(peer, prSortingGroup), 5);
  EXPECT_EQ(Peer({.deviceID = "17"_qk})->Name(), "17");

  // Equality goes by the device ID. The name and the priority differ here, yet both nodes stand
  // for device "17".
  EXPECT_TRUE(*peer->GetNWNode() == *Peer({.deviceID = "17"_qk})->GetNWNode());
  EXPECT_FALSE(*peer->GetNWNode() == *Peer({.deviceID = "18"_qk})->GetNWNode());
  // Nodes made from different sorts of object are not equal.
  EXPECT_FALSE(*peer->GetNWNode() == *Found(State())->GetNWNode());
}

TEST_F(NetworkTest, TheContainerOfPeersHasAURL) {
  // A null browser will do, as the flags and the URL do not depend on it.
  const TFSInfo container(FSInfoVirtualType::PeerSharing, std::shared_ptr<TNWBrowser>());
  EXPECT_TRUE(container.IsContainer() && container.IsNetworkNeighborhood());
  EXPECT_EQ(container.QkURL()->absoluteString()->utf8(), "nwnode://domain-Skimlet");
}

TEST_F(NetworkTest, ACopyHasANodeOfItsOwn) {
  const TFSInfo::Ptr share = Found({.isSharePoint = true});
  // Set before the copy is made, so the copy has index 4 too. What is set after it reaches only
  // the original.
  share->SetIndex(4);
  const TFSInfo::Ptr copy = share->CopyFSInfo();
  share->SetIsNetworkMounted(true);
  share->SetNetworkConnectionState(kNetworkConnected);

  EXPECT_TRUE(ValueOf<bool>(share, prIsMountedSharepoint));
  EXPECT_FALSE(copy->IsNetworkMounted());
  EXPECT_EQ(ValueOf<int32_t>(copy, prNetworkConnectionState), kNetworkNotConnected);
  EXPECT_EQ(copy->GetIndex(), 4);
  // Still equal, because state such as kMounted does not count towards identity.
  EXPECT_TRUE(*copy->GetNWNode() == *share->GetNWNode());
}

TEST_F(NetworkTest, ReportsEachChangeUnderItsCode) {
  // Each row changes one field and expects exactly one code, so a change that is reported under a
  // wrong or an additional code fails.
  const std::pair<Property, std::function<void(State&)>> cases[] = {
      {prSortingGroup, [](State& state) { state.priority = 1; }},
      {prNetworkConnectionState, [](State& state) { state.connectionState = kNetworkConnected; }},
      {prServerUserName, [](State& state) { state.userName = "ann"_qk; }},
      {prNetworkComment, [](State& state) { state.secondaryName = "new"_qk; }},
      {prIsMountedSharepoint, [](State& state) { state.isMounted = true; }},
      {prODSRequiresAsk, [](State& state) { state.supportsAskToUse = true; }},
      {prIsFileShare, [](State& state) { state.supportsFileSharing = true; }},
      {prIsScreenShare, [](State& state) { state.supportsScreenSharing = true; }},
  };
  for (const auto& [code, change] : cases) {
    // It has to be a server, or the change of the user name would not show in the record.
    State state = {.isServer = true};
    const TRef<HqNodeRef> node = HqBrowserNode::make(state);
    // Made before setState, because a record keeps what its node told when the record was made.
    // The newer one below is made from the same node afterwards.
    const TFSInfo::Ptr older = Found(node);
    change(state);
    node->setState(state);
    PropertySet changed;
    older->SynchronizeNetwork(*Found(node), changed);
    EXPECT_EQ(changed, PropertySet({code}));
    // An empty record has no node, so each of these codes is answered with kStatusNoProperty.
    EXPECT_EQ(Get<TPropertyValue>(Record(), code).second, kStatusNoProperty);
  }
}

}  // namespace
