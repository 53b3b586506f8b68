#include "tamsket/Cloud.h"

#include "api/ClientTest.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/providers/ProviderTest.h"

namespace {

class CloudCalls : public ProviderTest {
 protected:
  using Finder = const void* (*)(NodeRef node);

  static TRef<NodeRef> HandleOf(const TNodePtr& node) { return TAutoRef(node.CopyAsNodeRef()); }

  // What the object behind the node says for the key; "none" without either.
  static std::string Ask(Finder find, const TNodePtr& node, const char* key = "identifier") {
    const TRef<const ZvObject*> object =
        TAutoRef(static_cast<const ZvObject*>(find(HandleOf(node).get())));
    const auto value = TAutoRef(static_cast<const ZvObject*>(QkCopyValueForKey(object.get(), key)));
    if (const auto url = qk_cast<QkURLRef>(value.get()))
      return FileSystemPathOf(url)->description();
    const auto text = qk_cast<QkStringRef>(value.get());
    return text ? std::string(text->utf8()) : "none";
  }

  using Found = std::pair<TNodePtr, VKStatus>;

  static Found FolderOfDrive() {
    NodeRef folder = nullptr;
    const VKStatus status = NodeCopyOstrelYBProviderDomain(&folder);
    const TRef<NodeRef> held = TAutoRef(folder);
    return {TNode::NodeFromNodeRef(folder), status};
  }
  Found LibrariesIn(const std::string& mobileDocuments, const std::string& home) const {
    NodeRef container = nullptr;
    const VKStatus status = NodeCopyQXLibrariesContainer(
        &container, Text(At(mobileDocuments)).Held(), Text(At(home)).Held());
    const TRef<NodeRef> held = TAutoRef(container);
    return {TNode::NodeFromNodeRef(container), status};
  }
};

TEST_F(CloudCalls, GiveWhatStandsBehindANode) {
  OpenWith(SourceMode::Providers);
  Provide(ItemAt("a"));
  const TNodePtr item = InBox("a");
  EXPECT_EQ(Ask(NodeCopyYBItem, item), "a");
  EXPECT_EQ(Ask(NodeCopyYBItem, item, "URL"), At("box/a"));
  EXPECT_EQ(Ask(NodeCopyYBProviderDomain, item), "box");
  EXPECT_EQ(Ask(NodeCopyYBProviderDomain, item, "name"), "My Box");
  EXPECT_EQ(Ask(NodeCopyYBProviderDomain, item, "other"), "none");

  const TNodePtr device = TNode::CreateNode(
      {}, std::make_shared<TFSInfo>(DruvDevice::with({.identifier = "d", .name = "Phone"}).get()));
  EXPECT_EQ(Ask(NodeCopyDruvDevice, device, "name"), "Phone");
  EXPECT_EQ(NodeCopyDruvDeviceCollection(), nullptr);

  for (const Finder find :
       {NodeCopyYBItem, NodeCopyYBProviderDomain, NodeCopyDruvDevice, NodeCopyQXContainer}) {
    EXPECT_FALSE(find(HandleOf(Node()).get()));
    EXPECT_FALSE(find(nullptr));
  }
}

// -- The folder of a cloud drive

TEST_F(CloudCalls, FindTheFolderOfACloudDrive) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  EXPECT_EQ(FolderOfDrive(), Found(Node("box"), kStatusOK));
  EXPECT_EQ(ItemOf(Node("box")), kRoot);

  NodeRef none = nullptr;
  EXPECT_EQ(NodeCopyDataSeparatedOstrelYBProviderDomain(&none), kStatusNotFound);
  EXPECT_EQ(NodeCopyOstrelYBProviderDomain(nullptr), kStatusBadParameter);
  std::filesystem::remove(At("box"));
  EXPECT_EQ(FolderOfDrive(), Found(nullptr, kStatusNotFound));
  Close();
  EXPECT_EQ(FolderOfDrive(), Found(nullptr, kStatusNoItem));
}

TEST_F(CloudCalls, AFolderWithoutContentsGetsThemFromItsProvider) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  const tamsket::Item root{.domain = "box", .identifier = kRoot, .path = Path("box")};
  fProviders->Add({.domain = "box", .identifier = kRoot});  // it does not know its folder yet
  MakeDataless(Path("box"));
  fProviders->materializer.Set([&](tamsket::Path path, bool, tamsket::Reply<tamsket::Done> reply) {
    removexattr(path.c_str(), tamsket::kDatalessAttribute);
    fProviders->Add(root);
    reply(tamsket::Done());
    return nullptr;
  });
  EXPECT_EQ(FolderOfDrive(), Found(Node("box"), kStatusOK));
  EXPECT_EQ(ItemOf(Node("box")), kRoot);
}

TEST_F(CloudCalls, AFolderThatItsProviderDoesNotKnowShowsTheNameOfTheDomain) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  fProviders->Add({.domain = "box", .identifier = kRoot});
  EXPECT_EQ(FolderOfDrive(), Found(Node("box"), kStatusOK));
  EXPECT_EQ(Node("box")->DisplayName(), "My Box");
}

TEST_F(CloudCalls, TheFoldersOutsideTheDriveAreKnownBeforeAllDomainsAre) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  tamsket::Domain box = Box();
  box.storagePaths.push_back(Path("Desktop"));
  fProviders->SetDomains({box});
  Provide({.domain = "box", .identifier = "desktop", .path = Path("Desktop")});

  ConfigureTemporaryDetachedURLsForDomain(nullptr);
  ConfigureTemporaryDetachedURLsForDomain("not a domain"_qk);
  EXPECT_FALSE(TDetachedSyncRoots::IsDetached(URL("Desktop").get()));
  FolderOfDrive();
  EXPECT_TRUE(TDetachedSyncRoots::IsDetached(URL("Desktop").get()));
  Settle();
  EXPECT_EQ(ItemOf(Node("Desktop")), "desktop");
}

// -- The cloud drive in a backup

TEST_F(CloudCalls, ListTheLibrariesOfAHomeFolderInABackup) {
  OpenWith(SourceMode::Legacy);
  fDrive->SetAccounts({{.identifier = "me", .root = Path("drive")}});
  fDrive->backups.Put(Path("backup"),
                      {{.identifier = "app", .name = "Notes", .documentsPath = Path("drive/app")}});
  const TNodePtr saved = FolderNode("backup/drive/app");

  const auto [container, status] = LibrariesIn("backup/drive", "backup");
  EXPECT_EQ(status, kStatusOK);
  EXPECT_EQ(Children(container), Names{"Notes"});
  const TNodePtr notes = container->CopyChildren()[0];
  EXPECT_EQ(notes->GetAliasTarget(), saved);
  EXPECT_EQ(WvNodeFromTNode(notes)->nodesToObserve(), WvNode::List{WvNodeFromTNode(saved)});

  const auto [other, missing] = LibrariesIn("backup/missing", "backup");
  EXPECT_EQ(missing, kStatusNotFound);
  EXPECT_TRUE(other && other != container);
  EXPECT_EQ(NodeCopyQXLibrariesContainer(nullptr, nullptr, nullptr), kStatusBadParameter);
  Close();
  EXPECT_EQ(LibrariesIn("backup/drive", "backup"), Found(nullptr, kStatusNoItem));
}

}  // namespace
