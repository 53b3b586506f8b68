/*
 * Checks that a path, URL or record leads to the one node that stands for an item, using real
 * files in a test folder. A test makes items on the disk, looks them up, and compares the nodes by
 * identity as well as by path. Lookups that report a status leave their node in fFound, where it
 * stays until the next one. Many tests change the disk between two lookups or in the middle of
 * one, by renames, links, mounts or intercepted system calls.
 */
#include <gmock/gmock.h>

#include <thread>

#include "Storage/PropertyInfo.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/NodeClient.h"

namespace {

using testing::Contains;
using testing::ElementsAre;

class NodeLookupTest : public GraphTest {
 protected:
  int32_t LookUp(const std::string& name, NodeRequestOptions options = kNoOptions) {
    return TNode::GetNodeFromPath(Text(At(name)), fFound, options);
  }
  int32_t LookUpURL(const std::string& name, NodeRequestOptions options = kNoOptions) {
    return TNode::GetNodeFromURL(URL(name).get(), fFound, options);
  }
  // Renaming over the name swaps the item in one step: the path never goes missing, yet what it
  // names afterwards is another file.
  void Replace(const std::string& name) const {
    File("draft");
    std::filesystem::rename(At("draft"), At(name));
  }
  bool IsCurrent(const TNodePtr& node, const std::string& name) const {
    return node->GetFSInfo()->Equal(*Record(name));
  }

  TNodePtr fFound;
};

TEST_F(NodeLookupTest, EverySpellingOfAPathLeadsToOneNode) {
  const TNodePtr file = FileNode("a/b/c\xff");
  ASSERT_TRUE(file);
  std::filesystem::create_symlink("a/b", At("link"));
  // No folder "missing" exists, so the kernel would refuse the second spelling; it can succeed
  // only if "missing/.." is dropped from the text first. The third reaches the file through a link
  // to its folder.
  for (const char* path : {"a//b/./c\xff", "a/missing/../b/c\xff", "link/c\xff"})
    EXPECT_EQ(Node(path), file) << path;
  EXPECT_TRUE(Node("link")->IsSymlink());
  EXPECT_EQ(Node("/"), TGlobalNodes::BootNode());

  EXPECT_EQ(TNode::GetNodeFromFSInfo(Record("a/b/c\xff"), fFound), kStatusOK);
  EXPECT_EQ(fFound, file);
  EXPECT_EQ(Node("a")->GetChildrenList()->ChildrenCount(), 1u);
}

TEST_F(NodeLookupTest, WhatNamesNoItemFindsNothing) {
  File("file");
  for (const std::string& path : {At("missing/a"), At("file/a"), At("").substr(1), std::string()}) {
    // fFound starts with a node, so the check below proves that a failure clears it.
    fFound = Node();
    EXPECT_EQ(TNode::GetNodeFromPath(Text(path), fFound, kNoOptions), kStatusNoPath) << path;
    EXPECT_FALSE(fFound);
  }
  for (const TString& name : NamesThatAreNone())
    EXPECT_FALSE(Node()->FindChild(name, /*resync=*/false, /*doNotProbe=*/false));
  EXPECT_FALSE(Node()->FindChildButDontSynchronize("unknown"));
  for (const TRef<ZvURL*>& url : {TRef<ZvURL*>(), ZvURL::withString("https://example.org/"_qk)})
    EXPECT_EQ(TNode::GetNodeFromURL(url.get(), fFound, kNoOptions), kStatusNoPath);
}

TEST_F(NodeLookupTest, ALinkThatLeadsNowhereIsGivenWithTheFailure) {
  // The link names itself, so following it can never end. The failure still hands over the link's
  // node, which means that a set node is no sign of success.
  std::filesystem::create_symlink("loop", At("loop"));
  EXPECT_NE(LookUp("loop/a"), kStatusOK);
  EXPECT_EQ(fFound, Node("loop"));
}

TEST_F(NodeLookupTest, ADeletedItemIsFoundOnlyWithoutChecking) {
  const TNodePtr file = FileNode("a");
  std::filesystem::remove(At("a"));
  EXPECT_EQ(LookUp("a"), kStatusNoPath);
  EXPECT_EQ(LookUpURL("a"), kStatusNoPath);
  EXPECT_FALSE(fFound);
  // The two failures left the node in the graph, and this option still returns it although the
  // disk has lost the item.
  EXPECT_EQ(LookUpURL("a", kLookupWithoutChecking), kStatusOK);
  EXPECT_EQ(fFound, file);
}

TEST_F(NodeLookupTest, AReplacedItemIsReadAgainForAURLOrOnRequest) {
  const TNodePtr file = FileNode("a");
  Replace("a");
  EXPECT_EQ(LookUp("a"), kStatusOK);
  // A plain path lookup finds the node but leaves its old record; the URL lookup after it reads
  // the record again. That makes it current, so a second Replace is needed to show the same for
  // kLookupSyncsResult.
  EXPECT_FALSE(IsCurrent(file, "a"));
  EXPECT_EQ(LookUpURL("a"), kStatusOK);
  EXPECT_TRUE(IsCurrent(file, "a"));
  Replace("a");
  EXPECT_EQ(LookUp("a", kLookupSyncsResult), kStatusOK);
  EXPECT_TRUE(IsCurrent(file, "a"));
}

TEST_F(NodeLookupTest, APathLeadsThroughWhatHasItsNamesNow) {
  const TNodePtr first = FileNode("first/a"), second = FileNode("second/a");
  const auto link = [&](const char* name, const char* target) {
    std::filesystem::remove_all(At(name));
    std::filesystem::create_symlink(target, At(name));
  };
  FileNode("way");
  link("inner", "first");
  link("way", "inner");
  EXPECT_EQ(Node("way/a"), first);
  // Only the inner link changes. "way" itself stays the same on the disk, so a target remembered
  // for it would still lead to first.
  link("inner", "second");
  EXPECT_EQ(Node("way/a"), second);

  std::filesystem::remove(At("way"));
  ASSERT_TRUE(FileNode("way/a"));
  EXPECT_EQ(Node("way/a")->Path(), Text(At("way/a")));
  link("way", "first");
  EXPECT_EQ(Node("way/a"), first);
}

TEST_F(NodeLookupTest, AMountTriggerOnTheWayIsOpenedAndReadAgain) {
  const TNodePtr trigger = FolderNode("trigger");
  trigger->GetFSInfo()->Set(RecordFlag::kMountTrigger);
  std::filesystem::rename(At("trigger"), At("beneath"));  // as a mount would cover it
  EXPECT_TRUE(FileNode("trigger/a"));
  EXPECT_FALSE(trigger->GetFSInfo()->Has(RecordFlag::kMountTrigger));

  trigger->GetFSInfo()->Set(RecordFlag::kMountTrigger);
  // Execute permission alone lets a path pass through a folder but does not let the folder be
  // opened for reading, so the lookup must report the refusal although "a" exists.
  std::filesystem::permissions(At("trigger"), std::filesystem::perms::owner_exec);
  EXPECT_EQ(LookUp("trigger/a"), kStatusAccessDenied);
  std::filesystem::permissions(At("trigger"), std::filesystem::perms::owner_all);
}

TEST_F(NodeLookupTest, EveryFolderOnTheWayIsListedOnRequest) {
  File("folder/a");
  File("folder/b");
  EXPECT_EQ(LookUp("folder/a", kLookupSyncsEveryFolder), kStatusOK);
  // "b" was never looked up, so only a listing of its folder can have brought it in.
  EXPECT_TRUE(Node("folder")->FindChildButDontSynchronize("b"));
}

TEST_F(NodeLookupTest, RenamedItemsKeepTheirNodesAndANewHardLinkGetsItsOwn) {
  const TNodePtr file = FileNode("old/a");
  std::filesystem::rename(At("old"), At("new"));
  EXPECT_EQ(Node("new/a"), file);
  EXPECT_EQ(file->Path(), Text(At("new/a")));
  EXPECT_FALSE(Node("old"));

  // Both names share one inode, so that number alone would make "b" look like "a" renamed. The old
  // name must stay with the old node.
  std::filesystem::create_hard_link(At("new/a"), At("new/b"));
  EXPECT_NE(Node("new/b"), file);
  EXPECT_EQ(file->Name(), "a");
}

TEST_F(NodeLookupTest, ThreadsThatLookUpOneFileGetOneNode) {
  constexpr size_t kLinks = 100;
  File("file");
  for (size_t i = 0; i < kLinks; ++i)
    std::filesystem::create_hard_link(At("file"), At(std::to_string(i)));
  std::vector<TNodePtrs> found(4);
  {
    // The threads join when this block ends, before found is read. Each writes only to its own
    // element, and found has its full size from the start, so the references stay valid.
    std::vector<std::jthread> threads;
    for (TNodePtrs& nodes : found) {
      threads.emplace_back([&] {
        for (size_t i = 0; i < kLinks; ++i) nodes.push_back(Node(std::to_string(i)));
      });
    }
  }
  for (const TNodePtrs& nodes : found) EXPECT_EQ(nodes, found[0]);
  // "file" was never looked up itself, so the count is 100 links and not 101.
  EXPECT_EQ(Node()->GetChildrenList()->ChildrenCount(), kLinks);
}

TEST_F(NodeLookupTest, AChildIsAnnouncedOnceAndItsDoubleIsRemoved) {
  const TNodePtr folder = Node();
  NodeClient client;
  client.Observe(folder);
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted));
  Settle();
  client.Take();

  const TNodePtr first = FileNode("a");
  // A second node for the same item, made without a lookup. AddChild takes its argument by
  // reference and puts the node that is already listed there, so child turns into first while
  // second is marked removed.
  const TNodePtr second = TNode::CreateNode(folder, Record("a"));
  TNodePtr child = second;
  folder->AddChild(child);
  EXPECT_EQ(child, first);
  EXPECT_TRUE(second->IsRemoved());
  Settle();
  EXPECT_THAT(client.Take(), Contains(SeenEvent{kEventChildAdded, first}).Times(1));
}

TEST_F(NodeLookupTest, ANewChildGetsItsFirstProperties) {
  TNodePtr child = TNode::CreateNode(Node(), FileRecord("a"));
  const auto properties = std::make_shared<PropertyMap>();
  properties->emplace(prWayfenComment, TString("first"));
  Node()->AddChild(child, {}, properties);
  EXPECT_EQ(ValueOf<TString>(child, prWayfenComment), "first");
}

TEST_F(NodeLookupTest, TheListIsNeverLockedWhileTheDiskIsRead) {
  const TNodePtr renamed = FileNode("old");
  std::filesystem::rename(At("old"), At("new"));
  File("other");
  std::recursive_mutex& mutex = Node()->GetChildrenList()->Mutex();
  Settle();
  int calls = 0;
  const auto check = [&] {
    ++calls;
    // The mutex is recursive, and its holder could take it again, so this proves something only on
    // a thread other than the one that looks up.
    EXPECT_TRUE(std::unique_lock(mutex, std::try_to_lock));
    return kLetCallPass;
  };
  const auto work = [&] {
    EXPECT_EQ(Node("new"), renamed);
    Node("other")->Remove(/*removeStoreProperties=*/true, nullptr);
  };
  if (!InterceptCalls({SYS_statx, SYS_openat}, check, work)) GTEST_SKIP();
  EXPECT_GT(calls, 0);
}

TEST_F(NodeLookupTest, AnItemThatGoesWhileItIsLookedUpLeavesNoNode) {
  File("a");
  const TNodePtr folder = Node();
  const auto removeOnceItHasJoined = [&] {
    // The file goes at a statx that comes after its node has joined the list, so a lookup that did
    // not check again would return a node for nothing.
    if (folder->FindChildButDontSynchronize("a")) std::filesystem::remove(At("a"));
    return kLetCallPass;
  };
  if (!InterceptCalls({SYS_statx}, removeOnceItHasJoined, [&] { EXPECT_FALSE(Node("a")); }))
    GTEST_SKIP();
  EXPECT_TRUE(folder->CopyChildren().empty());
}

TEST_F(NodeLookupTest, OnlySomeVirtualRecordsLeadToANode) {
  const auto libraries = std::make_shared<TFSInfo>(FSInfoVirtualType::AllCloudLibraries);
  EXPECT_EQ(TNode::GetNodeFromFSInfo(libraries, fFound), kStatusOK);
  EXPECT_TRUE(TGlobalNodes::Is(GlobalNode::kCloudLibraries, fFound));
  EXPECT_EQ(TNode::GetNodeFromFSInfo(std::make_shared<TFSInfo>("Work", 0, 0), fFound),
            kStatusNoItem);
  EXPECT_FALSE(fFound);
}

class ProvidedLookupTest : public GraphTest {
  void SetUp() override {}  // sources are registered before the library opens
};

TEST_F(ProvidedLookupTest, TheRootOfADomainBringsTheDomainsNode) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    Folder("box");
    sources.providers->SetDomains(
        {{.identifier = "box", .name = "Box", .storagePaths = {At("box")}}});
    sources.providers->Add(
        {.domain = "box", .identifier = tamsket::kRootItemIdentifier, .path = At("box")});
    Open();
    std::jthread([&] { Node("box"); }).join();  // the main thread would attach its item later
    const TNodePtrs domains = TGlobalNodes::AllProvidersNode()->CopyChildren();
    ASSERT_EQ(domains.size(), 1u);
    EXPECT_EQ(domains[0]->VirtualType(), FSInfoVirtualType::ProviderDomain);
    std::filesystem::remove_all(Path());
  });
}

using NodeLookupAsRoot = NodeLookupTest;

TEST_F(NodeLookupAsRoot, AVolumeOnTheWayJoinsTheSuperRootAndLeavesItWithItsNode) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  const TNodePtr file = FileNode(volume.Path("a"));
  const TNodePtr root = file->GetParent();
  EXPECT_EQ(file->Path(), Text(volume.Path("a")));
  EXPECT_FALSE(TNode::NodesOnSameVolume(file, Node()));
  // The volume is a child twice, of the super root and of the folder above its mount point, while
  // GetParent names the folder.
  EXPECT_EQ(TNode::GetSuperRootNode()->FindChildButDontSynchronize(root->DisplayName()), root);
  EXPECT_EQ(root->GetParent(), Node(volume.Path("..")));

  // Removing only the node leaves the folder on the disk. For the sibling to be back, the lookup
  // with kLookupSyncsMountFolders must have listed the folder above the mount point.
  const TNodePtr sibling = FolderNode(volume.Path("../sibling"));
  sibling->RemoveSelf(nullptr);
  EXPECT_EQ(LookUp(volume.Path("a"), kLookupSyncsMountFolders), kStatusOK);
  EXPECT_TRUE(root->GetParent()->FindChildButDontSynchronize("sibling"));

  root->Remove(/*removeStoreProperties=*/false, nullptr);
  EXPECT_THAT(TNode::GetSuperRootNode()->CopyChildren(), testing::Not(Contains(root)));
}

TEST_F(NodeLookupAsRoot, AVolumeThatIgnoresCaseGivesTheNameOnTheDisk) {
  File("image");
  Folder("fat");
  std::filesystem::resize_file(At("image"), 8 << 20);
  const std::string imageAndFolder = At("image") + " " + At("fat");
  if (!MountedVolume::Run("mkfs.vfat " + At("image")) ||
      (!MountedVolume::Run("mount -o loop " + imageAndFolder) &&
       !MountedVolume::Run("fusefat -o rw+ " + imageAndFolder)))
    GTEST_SKIP();
  File("fat/ReadMe");
  // Neither spelling asked for matches "ReadMe", yet both give one node, which has the name from
  // the disk.
  const TNodePtr file = Node("fat/readme");
  EXPECT_EQ(Node("fat/README"), file);
  EXPECT_THAT(Children(Node("fat")), ElementsAre("ReadMe"));
  EXPECT_THAT(Node("fat")->CopyChildren(), ElementsAre(file));
  umount2(At("fat").c_str(), MNT_DETACH);
}

}  // namespace
