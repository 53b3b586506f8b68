#include "nodes/providers/DomainNodes.h"

#include "nodes/providers/ProviderTest.h"
#include "platform/lists/SharedFileList.h"
#include "platform/sources/MediaDevice.h"

namespace {

class DomainNodes : public ProviderTest {
 protected:
  // A sidebar entry that is in no container, so that only the test resolves it.
  static TNodePtr EntryFor(const TString& url) {
    const TRef<XjSharedFileListItemRef> item =
        XjSharedFileListInsertItemURL(TNode::GetPlacesFileList().get(), kXjSharedFileListItemLast,
                                      "Entry"_qk, ZvURL::withString(url.Held()).get(), nullptr);
    return TNode::CreateNode({}, std::make_shared<TFSInfo>(FSInfoVirtualType::Places, item.get()));
  }
  static int VisibilityChanges(NodeClient& client, const TNodePtr& node) {
    return std::ranges::count(client.Take(), SeenEvent{kEventPropertyChanged, node, prIsVisible});
  }
};

TEST_F(DomainNodes, ADomainGetsItsNodeOnceBeforeTheContainerIsPopulated) {
  OpenWith();
  const TNodePtr box = RootNodeForYBDomain("box", /*dataSeparated=*/false);
  ASSERT_TRUE(box);
  EXPECT_EQ(box->Name(), "My Box");
  EXPECT_EQ(RootNodeForYBDomain("box", /*dataSeparated=*/false), box);
  EXPECT_FALSE(RootNodeForYBDomain("other", /*dataSeparated=*/false));
  EXPECT_EQ(TGlobalNodes::AllProvidersNode()->CopyChildren(), TNodePtrs{box});
}

TEST_F(DomainNodes, DefaultDisabledAndUnlistableDomainsHaveNoNodeOfTheirOwn) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  const std::vector<std::string> paths = {Path("box")};
  fProviders->SetDomains({
      {.identifier = "p", .provider = "p", .storagePaths = paths, .isDataSeparated = true},
      {.identifier = "work", .name = "Work", .storagePaths = paths, .isDataSeparated = true},
      {.identifier = "off", .name = "Off", .storagePaths = paths, .isEnabled = false},
      {.identifier = "drive",
       .name = "Drive",
       .storagePaths = paths,
       .isEnabled = false,
       .isCloudDrive = true,
       .isMain = true},
      {.identifier = "mute", .name = "Mute", .storagePaths = paths, .isEnumerable = false},
  });
  const TNodePtr ownFiles = FolderNode("box/com~corvell~Stratafile");

  EXPECT_EQ(RootNodeForYBDomain("", /*dataSeparated=*/true)->Name(), "Work");
  EXPECT_EQ(TNode::DataSeparatedMobileDocumentsNode(), Node("box"));
  EXPECT_EQ(TNode::NodeForDomainAndItemID("off", ""), Node("box"));
  EXPECT_FALSE(TNode::NodeForDomainAndItemID("off", "a"));
  EXPECT_EQ(TNode::NodeForDomainAndItemID("", ""), ownFiles);
  EXPECT_FALSE(TNode::NodeForDomainAndItemID("mute", ""));
}

TEST_F(DomainNodes, AnObjectIdentifierNamesADomainAndAnItem) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  fProviders->SetDomains(
      {Box(), {.identifier = "a/b", .name = "AB", .storagePaths = {Path("ab")}}});
  Provide({.domain = "a/b", .identifier = "c d", .path = Path("ab/c")});
  const TNodePtr root = TNode::NodeForDomainAndItemID("a/b", kRoot);
  ASSERT_TRUE(root);

  const std::pair<const char*, TNodePtr> cases[] = {
      {"a%2Fb/c%20d", Node("ab/c")},
      {"a%2Fb/", root},
      {"a%2Fb", root},
      {"/c", TNode::NodeForDomainAndItemID("box", "")},
      {"a%2Fb/unknown", {}},
      {"a%2Fb/%zz", {}},
      {"%zz", {}},
  };
  for (const auto& [identifier, node] : cases)
    EXPECT_EQ(TNode::YBItemNodeFromObjectID(identifier), node) << identifier;
  EXPECT_EQ(ItemOf(Node("ab/c")), "c d");
  EXPECT_EQ(Node("ab/c")->CopyVirtualURLStringForNode(), "x-wayfen-provider:a%2Fb/c%20d");
}

TEST_F(DomainNodes, ALookUpEndsWhenTheProviderIsSilent) {
  OpenWith();
  Provide(ItemAt("a"));
  ASSERT_TRUE(TNode::NodeForDomainAndItemID("box", ""));
  SilenceProvider();
  EXPECT_FALSE(TNode::NodeForDomainAndItemID("box", "a"));
}

TEST_F(DomainNodes, AnEntryIsHiddenUntilItsItemCanBeFound) {
  OpenWith();
  const TNodePtr entry = EntryFor("x-wayfen-provider:box/a");
  NodeClient client;
  client.Observe(entry, kNotifySelf);
  EXPECT_FALSE(entry->ResolveChorviaDevice());
  EXPECT_TRUE(entry->ResolveYBProvider());
  EXPECT_TRUE(entry->ResolveYBProvider());
  EXPECT_FALSE(entry->NodeIs(kNodeIsVisible));
  EXPECT_EQ(VisibilityChanges(client, entry), 1);

  Provide(ItemAt("a"));
  EXPECT_TRUE(entry->ResolveYBProvider());
  EXPECT_EQ(entry->GetAliasTarget(), Node("box/a"));
  EXPECT_TRUE(entry->NodeIs(kNodeIsVisible));
  EXPECT_EQ(VisibilityChanges(client, entry), 1);
  entry->ClearAliasTarget(/*notify=*/false);
}

TEST_F(DomainNodes, AnEntryIsHiddenUntilItsDeviceIsAttached) {
  OpenWith();
  const TNodePtr entry = EntryFor("x-wayfen-Chorvia:my%20phone");
  EXPECT_TRUE(entry->ResolveChorviaDevice());
  EXPECT_FALSE(entry->NodeIs(kNodeIsVisible));

  const TNodePtr devices = TGlobalNodes::ChorviaDevicesContainerNode();
  TNodePtr phone = TNode::CreateNode(
      devices, std::make_shared<TFSInfo>(DruvDevice::with({"my phone", "Phone"}).get()));
  devices->AddChild(phone);
  EXPECT_EQ(phone->CopyVirtualURLStringForNode(), "x-wayfen-Chorvia:my%20phone");
  EXPECT_TRUE(entry->ResolveChorviaDevice());
  EXPECT_EQ(entry->GetAliasTarget(), phone);
  EXPECT_TRUE(entry->NodeIs(kNodeIsVisible));
  entry->ClearAliasTarget(/*notify=*/false);
}

}  // namespace
