#include "fsinfo/lists/FileListItem.h"
#include "nodes/sidebar/SidebarTest.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

class SidebarProxiesTest : public SidebarTest {
 protected:
  void SetUp() override {
    SidebarTest::SetUp();
    Show(GlobalNode::kPlaces);
  }

  // The favourite that stands for the node, with its index.
  std::pair<TNodePtr, uint32_t> Find(const TNodePtr& node) const {
    std::pair<TNodePtr, uint32_t> found(node, 99);
    const int32_t status = fContainer->FindVirtualProxyIn(node, found.first, found.second);
    EXPECT_EQ(status, found.first ? kStatusOK : kStatusNoSuchThing);
    return found;
  }
  static std::pair<TNodePtr, uint32_t> Place(const TNodePtr& proxy, uint32_t index) {
    return {proxy, index};
  }
  const std::pair<TNodePtr, uint32_t> kNone = {};
};

TEST_F(SidebarProxiesTest, AnEntryGoesInAtItsIndex) {
  Insert(FolderNode("b"), 0);
  Insert(FolderNode("d"), 7);
  Insert(FolderNode("a"), 0);
  Insert(FolderNode("c"), 2);
  EXPECT_EQ(Listed(), "a b c d");
  EXPECT_EQ(Shown(), "a b c d");
  EXPECT_EQ(Find(Node("c")), Place(Entry("c"), 2));
  EXPECT_EQ(Find(Node()), kNone);
}

TEST_F(SidebarProxiesTest, IndicesHoldWhileTheContainerLagsBehindItsList) {
  for (const char* name : {"a", "b", "c"}) Insert(FolderNode(name));
  const StQueuesHeld held(fContainer);
  TNodePtr proxy;
  uint32_t index = 1;
  for (const char* name : {"x", "y", "z"})
    fContainer->CreateNewVirtualChildProxy(FolderNode(name), index++, proxy, nullptr);
  EXPECT_EQ(Listed(), "a x y z b c");

  EXPECT_EQ(Entry("b")->SetIndex(1), kStatusOK);
  EXPECT_EQ(Listed(), "a b x y z c");
}

TEST_F(SidebarProxiesTest, ANewEntryIsAnnouncedOnce) {
  const TNodePtr proxy = Insert(FolderNode("a"));
  EXPECT_EQ(proxy->GetAliasTarget(), Node("a"));
  const SeenEvents events = fClient->Take();
  EXPECT_EQ(std::ranges::count(events, SeenEvent{kEventChildAdded, proxy}), 1);
  EXPECT_THAT(events, testing::Contains(SeenEvent{kEventListUpdated, fContainer}));
}

TEST_F(SidebarProxiesTest, WhatCannotBeInsertedChangesNothing) {
  const TNodePtr gone = FileNode("gone");
  std::filesystem::remove(Path("gone"));
  TNodePtr proxy;
  EXPECT_EQ(fContainer->CreateNewVirtualChildProxy(gone, 0, proxy, nullptr), kStatusNoItem);
  EXPECT_EQ(fContainer->CreateNewVirtualChildProxy({}, 0, proxy, nullptr), kStatusNoItem);
  EXPECT_EQ(Node()->CreateNewVirtualChildProxy(Node(), 0, proxy, nullptr), kStatusNoItem);
  EXPECT_FALSE(proxy);
  EXPECT_EQ(Listed(), "");
}

TEST_F(SidebarProxiesTest, AClientCanDescribeTheEntry) {
  const auto describe = [&](const PropertyMap& wishes) {
    return Insert(Node(), 0, wishes)->GetFSInfo()->GetFileListItem();
  };
  auto entry = describe({{prKind, TPropertyValue(TString("smb://server/share"))},
                         {prName, TPropertyValue(TString("Share"))}});
  EXPECT_EQ(TString(TFileListItem::BookmarkURL(entry->Item())->absoluteString()),
            "smb://server/share");
  EXPECT_EQ(Listed(), "Share");

  entry = describe({{prIsOstrelInSidebar, TPropertyValue(true)},
                    {prIsOstrelLibraryInSidebar, TPropertyValue(false)},
                    {prIsBaylineInSidebar, TPropertyValue(true)},
                    {prObjectIdentifier, TPropertyValue(TString("box"))}});
  EXPECT_TRUE(entry->IsOstrelSidebarEntry() && entry->IsOstrelProviderEntry());
  EXPECT_FALSE(entry->IsOstrelLibrarySidebarEntry());
  EXPECT_EQ(entry->BundleID(), "box");
  EXPECT_TRUE(QkEqual(entry->CopyProperty(kXjSharedFileListSpecialItemIdentifier).get(),
                      kXjSharedFileListSpecialBayline));
}

TEST_F(SidebarProxiesTest, AnEntryMovesToItsNewIndex) {
  for (const char* name : {"a", "b", "c", "d", "e"}) Insert(FolderNode(name));
  const std::pair<uint32_t, const char*> kMoves[] = {{3, "a c d b e"}, {1, "a b c d e"},
                                                     {1, "a b c d e"}, {4, "a c d e b"},
                                                     {0, "b a c d e"}, {9, "a c d e b"}};
  for (const auto& [index, order] : kMoves) {
    EXPECT_EQ(Entry("b")->SetIndex(index), kStatusOK);
    EXPECT_TRUE(ComesToShow(order)) << "after the move to " << index;
  }
  EXPECT_EQ(Node("b")->SetIndex(0), kStatusNoItem);
}

TEST_F(SidebarProxiesTest, AnEntryIsRemovedUnlessItIsLocked) {
  const TNodePtr loose = Insert(FolderNode("loose"));
  const TNodePtr locked = Insert(FolderNode("locked"));
  ASSERT_EQ(Put(locked, prLockedInSidebar, true), kStatusOK);
  Sync(fContainer);

  EXPECT_EQ(locked->RemoveVirtualNode(), kStatusNotRemovable);
  EXPECT_EQ(Node("loose")->RemoveVirtualNode(), kStatusNoItem);
  EXPECT_EQ(loose->RemoveVirtualNode(), kStatusOK);
  EXPECT_TRUE(ComesToShow("locked"));
  EXPECT_TRUE(Has("loose"));
}

TEST_F(SidebarProxiesTest, TwoAliasesThatLeadToEachOtherHangNothing) {
  File("a");
  WriteAlias("b", "a");
  WriteAlias("a", "b");
  const TNodePtr a = Node("a");
  const TNodePtr b = Node("b");
  const TNodePtr favourite = Insert(a);
  ASSERT_EQ(Follow(a), b);
  ASSERT_EQ(Follow(b), a);

  EXPECT_EQ(Find(b), Place(favourite, 0));
  EXPECT_EQ(Find(FileNode("other")), kNone);
  TNodePtr below;
  EXPECT_NE(TNode::GetNodeFromPath(Text(Path("a/below")), below, kNoOptions), kStatusOK);

  // The news of a change does not go round either.
  ASSERT_EQ(a->SetNameAndExtension("c", /*setExtensionHidden=*/false, /*extensionHidden=*/false,
                                   /*operation=*/nullptr),
            kStatusOK);
  EXPECT_TRUE(ComesToShow("c"));
  EXPECT_FALSE(Follow(a, kFollowDeeply | kResolveAgain));
}

TEST_F(SidebarProxiesTest, DevicesAndDomainsAreFoundByTheirIdentifiers) {
  const auto device = [](const char* identifier) {
    return TNode::CreateNode(
        {}, std::make_shared<TFSInfo>(DruvDevice::with({identifier, "Phone"}).get()));
  };
  const auto domain = [&](const char* identifier) {
    const auto made = YBProviderDomain::with({.identifier = identifier, .storagePaths = {Path()}});
    const auto root = YBItem::with(
        {.domain = identifier, .identifier = tamsket::kRootItemIdentifier, .path = Path()});
    return TNode::CreateNode({}, std::make_shared<TFSInfo>(made.get(), root.get()));
  };
  const TNodePtr phone = Insert(device("7"));
  const TNodePtr box = Insert(Node(), 1,
                              {{prIsBaylineInSidebar, TPropertyValue(true)},
                               {prObjectIdentifier, TPropertyValue(TString("box"))}});
  EXPECT_EQ(Find(device("7")), Place(phone, 0));
  EXPECT_EQ(Find(device("8")), kNone);
  EXPECT_EQ(Find(domain("box")), Place(box, 1));
  EXPECT_EQ(Find(domain("other")), kNone);
  EXPECT_EQ(device("7")->CopyVirtualURLStringForNode(), "x-wayfen-Chorvia:7");
  EXPECT_EQ(domain("box")->CopyVirtualURLStringForNode(), "x-wayfen-provider:box");
}

TEST_F(SidebarProxiesTest, TheComputerLeadsToTheRoot) {
  Show(GlobalNode::kDevices);
  const TNodePtr root = TGlobalNodes::RootNode();
  const auto [computer, index] = Find(root);
  ASSERT_TRUE(computer);
  EXPECT_EQ(index, 0u);
  EXPECT_EQ(Follow(computer), root);
  EXPECT_EQ(computer->GetAliasTarget(), root);
}

TEST_F(SidebarProxiesTest, TheEntryOfRemoteDiscsLeadsNowhereWithoutTheirContainer) {
  const auto item = XjSharedFileListInsertItemURL(
      fList.get(), nullptr, nullptr, URL().get(),
      ZvDictionary::with(
          {{kXjSharedFileListSpecialItemIdentifier, kXjSharedFileListItemIsRemoteDisc}})
          .get());
  const TNodePtr entry =
      TNode::CreateNode({}, std::make_shared<TFSInfo>(FSInfoVirtualType::Devices, item.get()));
  TNodePtr target = TGlobalNodes::NetworkRemoteDiskNode();  // it does not outlast a close
  Close();
  Open();
  EXPECT_EQ(entry->FollowAlias(target, nullptr, kNoOptions), kStatusNoTarget);
  EXPECT_FALSE(target || entry->GetAliasTarget());
}

}  // namespace
