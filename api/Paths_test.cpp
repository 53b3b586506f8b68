#include "tamsket/Paths.h"

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "foundation/LegacyReferences.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/ProviderTest.h"
#include "nodes/sidebar/SidebarTest.h"
#include "platform/sources/MediaDevice.h"
#include "tamsket/Legacy.h"
#include "tests/MountedVolume.h"

namespace {

// A status, with the text of what the call gave; "null" for nothing.
using Answer = std::pair<VKStatus, std::string>;

Answer TextOf(VKStatus status, QkStringRef string) {
  const TAutoRef text(string);
  return {status, text ? TString(text).Str() : "null"};
}

Answer PathOf(NodeRef node, bool isPOSIX = true) {
  QkStringRef path = nullptr;
  const VKStatus status = NodeCopyPathName(node, isPOSIX, /*reserved=*/0, &path);
  return TextOf(status, path);
}
Answer AsPath(NodeRef node, bool* isVirtual = nullptr) {
  QkStringRef path = nullptr;
  const VKStatus status = NodeCopyAsPathName(node, /*isPOSIX=*/true, &path, isVirtual);
  return TextOf(status, path);
}
Answer URLOf(NodeRef node, bool* isVirtual = nullptr) {
  QkURLRef url = nullptr;
  const VKStatus status = NodeCopyAsURL(node, &url, isVirtual);
  return TextOf(status, QkURLCopyString(TAutoRef(url).get()));
}

class PathsTest : public ClientTest {
 protected:
  static TNodePtr Parent(const TRef<NodeRef>& node) {
    return NodeOf(TAutoRef(NodeCopyParentNode(node.get())));
  }
  static TNodePtr PhysicalParent(const TRef<NodeRef>& node) {
    return NodeOf(TAutoRef(NodeCopyPhysicalParentNode(node.get())));
  }
};

TEST_F(PathsTest, AnItemTellsItsPathURLAndParent) {
  const TRef<NodeRef> file = FileHandle("a:b c");
  bool isVirtual = true;
  EXPECT_EQ(PathOf(file.get()), Answer(kStatusOK, At("a:b c")));
  EXPECT_EQ(AsPath(file.get(), &isVirtual), Answer(kStatusOK, At("a:b c")));
  EXPECT_FALSE(isVirtual);
  EXPECT_EQ(URLOf(file.get()), Answer(kStatusOK, "file://" + At("a:b%20c")));
  EXPECT_EQ(Parent(file), Node());
  EXPECT_EQ(PhysicalParent(file), Node());

  const TRef<NodeRef> folder = FolderHandle("folder");
  std::string oldForm = At("folder");
  std::ranges::replace(oldForm, '/', ':');
  EXPECT_EQ(PathOf(folder.get(), /*isPOSIX=*/false),
            Answer(kStatusOK, TGlobalNodes::BootNode()->DisplayName().Str() + oldForm));
}

TEST_F(PathsTest, AVolumeHangsBelowTheComputer) {
  const TRef<NodeRef> boot = HandleOf(TGlobalNodes::BootNode());
  EXPECT_EQ(Parent(boot), TGlobalNodes::RootNode());
  TNodePtr top;
  ASSERT_EQ(TNode::GetNodeFromPath("/usr", top, kNoOptions), kStatusOK);
  EXPECT_EQ(Parent(HandleOf(top)), TGlobalNodes::BootNode());
  EXPECT_FALSE(PhysicalParent(HandleOf(top)));
}

TEST_F(PathsTest, AVirtualNodeHasNoPath) {
  const TRef<NodeRef> places = HandleOf(TGlobalNodes::PlacesNode());
  bool isVirtual = false;
  EXPECT_EQ(AsPath(places.get(), &isVirtual), Answer(kStatusOK, "null"));
  EXPECT_TRUE(isVirtual);
  EXPECT_EQ(PathOf(places.get()), Answer(kStatusNoValue, "null"));
  EXPECT_EQ(URLOf(places.get()), Answer(kStatusOK, "null"));
  EXPECT_EQ(URLOf(places.get(), &isVirtual), Answer(kStatusNoValue, "null"));
}

TEST_F(PathsTest, OlderFormsLeadBackToTheItem) {
  const TRef<NodeRef> file = FileHandle("file");
  FSRef reference;
  ASSERT_EQ(NodeAsFSRef(file.get(), &reference, /*isVirtual=*/nullptr), kStatusOK);
  EXPECT_TRUE(QkEqual(CreateQkURLFromFSRef(&reference).get(), URL("file").get()));
  int16_t volume = 0;
  EXPECT_EQ(NodeGetVRefNum(file.get(), &volume), kStatusOK);
  EXPECT_EQ(volume, NodeOf(file)->GetVRefNum());

  for (const auto copy :
       {+[](NodeRef node, QkDataRef*data) { return NodeCopyAliasHandle(node, data); },
        +[](NodeRef node, QkDataRef*data) {
          return NodeCopyBookmarkData(node, data, /*request=*/nullptr);
        }}) {
    QkDataRef data = nullptr;
    ASSERT_EQ(copy(file.get(), &data), kStatusOK);
    TNodePtr node;
    TNode::GetNodeFromBookmarkData(TAutoRef(data).get(), node, kNoOptions);
    EXPECT_EQ(node, NodeOf(file));
  }

  std::filesystem::remove(At("file"));
  QkDataRef data = nullptr;
  EXPECT_EQ(NodeCopyAliasHandle(file.get(), &data), kStatusNoItem);
  EXPECT_EQ(NodeAsFSRef(file.get(), &reference, /*isVirtual=*/nullptr), kStatusNoPath);
}

TEST_F(PathsTest, ARemovedItemHasNoPlace) {
  for (const TRef<NodeRef>& gone : {RemovedHandle(), TRef<NodeRef>()}) {
    EXPECT_EQ(PathOf(gone.get()), Answer(kStatusNoItem, "null"));
    EXPECT_EQ(AsPath(gone.get()), Answer(kStatusNoItem, "null"));
    EXPECT_EQ(URLOf(gone.get()), Answer(kStatusNoItem, "null"));
    EXPECT_FALSE(Parent(gone) || PhysicalParent(gone));
    FSRef reference;
    EXPECT_EQ(NodeAsFSRef(gone.get(), &reference, /*isVirtual=*/nullptr), kStatusNoItem);
  }
  EXPECT_EQ(NodeCopyPathName(Handle().get(), /*isPOSIX=*/true, /*reserved=*/0, nullptr),
            kStatusNoValue);
  EXPECT_EQ(NodeAsFSRef(Handle().get(), nullptr, nullptr), kStatusNoItem);
}

class PathsAsRoot : public PathsTest {
  void SetUp() override {}
};

TEST_F(PathsAsRoot, AMountedVolumeHangsBelowTheComputerAndLiesInItsFolder) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  NodeContextOpen();
  const TRef<NodeRef> root = Handle(volume.Path());
  EXPECT_EQ(Parent(root), TGlobalNodes::RootNode());
  EXPECT_EQ(PhysicalParent(root), Node(std::filesystem::path(volume.Path()).parent_path()));
  EXPECT_EQ(PathOf(root.get()), Answer(kStatusOK, volume.Path()));
}

// -- Aliases and entries of the sidebar

class AliasPathsTest : public SidebarTest {
 protected:
  static std::pair<VKStatus, TNodePtr> TargetOf(const TNodePtr& alias, bool deeply = true,
                                                NodeRequestRef request = nullptr) {
    NodeRef target = nullptr;
    const VKStatus status =
        NodeCopyFromAlias(Lend(alias), /*mayInteract=*/false, deeply, &target, request, kNoOptions);
    return {status, TNode::NodeFromNodeRef(TAutoRef(target).get())};
  }
  static std::pair<VKStatus, TNodePtr> Found(const TNodePtr& node) { return {kStatusOK, node}; }

  const TRef<TNodeRequest*> fRequest = TNodeRequest::Make(nullptr);
};

TEST_F(AliasPathsTest, AnAliasLeadsToTheEndOfItsChain) {
  const TNodePtr file = FileNode("file");
  const TNodePtr alias = AliasNode("alias", "file");
  const TNodePtr second = AliasNode("second", "alias");
  EXPECT_EQ(TargetOf(second, /*deeply=*/false), Found(alias));
  NodeRef original = nullptr;
  EXPECT_EQ(NodeGetOriginal(Lend(second), /*mayInteract=*/false, &original), kStatusOK);
  EXPECT_EQ(TAutoRef(original).get(), Lend(alias));
  EXPECT_EQ(TargetOf(second), Found(file));
  EXPECT_EQ(TargetOf(file), Found(file));
  EXPECT_EQ(TargetOf(LinkNode("broken", "nowhere")).second, TNodePtr());

  QkStringRef path = nullptr;
  const VKStatus status = NodeCopyOriginalPath(Lend(alias), &path);
  EXPECT_EQ(TextOf(status, path), Answer(kStatusOK, At("file")));

  Close();
  EXPECT_EQ(TargetOf(alias).first, kStatusNoItem);
}

TEST_F(AliasPathsTest, WithARequestTheTaskHoldsTheTarget) {
  const TNodePtr file = FileNode("file");
  const auto [status, placeholder] =
      TargetOf(AliasNode("alias", "file"), /*deeply=*/true, fRequest->AsHandle());
  EXPECT_EQ(status, kStatusOK);
  EXPECT_TRUE(placeholder);
  Settle();
  EXPECT_EQ(TAutoRef(NodeTaskGetNode(NodeRequestGetTask(fRequest->AsHandle()))).get(), Lend(file));
}

TEST_F(AliasPathsTest, AnAliasFileGetsAnotherTarget) {
  const TNodePtr alias = AliasNode("alias", FileNode("old")->Name().Str());
  for (const NodeRequestRef request : {NodeRequestRef(), fRequest->AsHandle()}) {
    const TNodePtr target = FileNode(request ? "newer" : "new");
    EXPECT_EQ(NodeAliasSetTarget(Lend(alias), Lend(target), request), kStatusOK);
    Settle();
    EXPECT_EQ(Follow(alias, kResolveAgain), target);
  }
  EXPECT_EQ(NodeTaskGetStatus(NodeRequestGetTask(fRequest->AsHandle())), kStatusOK);
  EXPECT_EQ(NodeAliasSetTarget(Lend(Node("old")), Lend(alias), nullptr), kStatusNotAlias);
  EXPECT_EQ(NodeAliasSetTarget(Lend(alias), nullptr, nullptr), kStatusNoItem);
}

TEST_F(AliasPathsTest, AnEntryGivesThePathOrTheURLThatItStandsFor) {
  Show(GlobalNode::kPlaces);
  const NodeRef folder = Lend(Insert(FolderNode("a")));
  EXPECT_EQ(AsPath(folder), Answer(kStatusOK, At("a")));
  EXPECT_EQ(PathOf(folder), Answer(kStatusOK, At("a")));
  EXPECT_EQ(URLOf(folder), Answer(kStatusOK, "file://" + At("a")));

  const TNodePtr server = Insert(Node(), 1,
                                 {{prKind, TPropertyValue(TString("smb://server/share"))},
                                  {prName, TPropertyValue(TString("Share"))}});
  EXPECT_EQ(AsPath(Lend(server)), Answer(kStatusOK, "null"));
  EXPECT_EQ(PathOf(Lend(server)), Answer(kStatusNoValue, "null"));
  EXPECT_EQ(URLOf(Lend(server)), Answer(kStatusOK, "smb://server/share"));
}

// -- Items of providers, and media devices

using VirtualURLStrings = ProviderTest;

TEST_F(VirtualURLStrings, LeadBackToTheirNodes) {
  OpenWith();
  Provide(ItemAt("100% mine"));
  const TNodePtr item = InBox("100% mine");
  const TNodePtr devices = TGlobalNodes::ChorviaDevicesContainerNode();
  TNodePtr phone = TNode::CreateNode(
      devices, std::make_shared<TFSInfo>(DruvDevice::with({"My 50% phone", "Phone"}).get()));
  devices->AddChild(phone);

  const auto find = [](const TString& text) {
    NodeRef node = nullptr;
    const VKStatus status = NodeCopyNodeFromVirtualURLString(text.Held(), &node);
    return std::pair(status, TNodePtr(TNode::NodeFromNodeRef(TAutoRef(node).get())));
  };
  for (const TNodePtr& node : {item, phone}) {
    const TAutoRef text(NodeCopyVirtualURLStringForNode(Lend(node)));
    EXPECT_EQ(find(text), std::pair(kStatusOK, node)) << TString(text).Str();
  }
  // Others may not encode them, or write the scheme in lower case.
  EXPECT_EQ(find("x-wayfen-chorvia:My 50% phone").second, phone);
  EXPECT_EQ(find("x-wayfen-Chorvia:other"), std::pair(kStatusOK, TNodePtr()));
  for (const char* other : {"", "x-wayfen-provider", "file:///"})
    EXPECT_EQ(find(other).first, kStatusBadParameter) << other;
  EXPECT_EQ(NodeCopyNodeFromVirtualURLString(nullptr, nullptr), kStatusBadParameter);
}

}  // namespace
