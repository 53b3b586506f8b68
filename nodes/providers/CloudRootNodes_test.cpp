#include "nodes/providers/ProviderTest.h"
#include "platform/sources/CloudAccounts.h"

namespace {

class CloudRootNodes : public ProviderTest {
 protected:
  void SetUp() override {
    OpenWith(SourceMode::Legacy);
    Folder(kLive + "/app/Documents");
    fDrive->SetAccounts(
        {{.identifier = "me",
          .root = Path(kLive),
          .containers = {{.identifier = "app", .documentsPath = Path(kLive + "/app/Documents")}}}});
  }

  // What a library with these documents leads to, as a child of the container.
  TNodePtr TargetOfLibrary(const TNodePtr& container, const std::string& documents) const {
    const auto library = QXContainer::with({.identifier = "app", .documentsPath = Path(documents)});
    const TNodePtr node = TNode::CreateNode(container, std::make_shared<TFSInfo>(library.get()));
    TString liveRoot;
    node->ResolveQXContainer(liveRoot);
    const TNodePtr target = node->GetAliasTarget();
    node->ClearAliasTarget(/*notify=*/false);
    return target;
  }

  const std::string kLive = "Library/Mobile Documents";
};

TEST_F(CloudRootNodes, AreThoseOfTheAccountsThatAreLoggedIn) {
  EXPECT_EQ(TNode::MobileDocumentsNode(), Node(kLive));
  EXPECT_FALSE(TNode::DataSeparatedMobileDocumentsNode());

  fDrive->SetAccounts({{.identifier = "work", .isDataSeparated = true, .root = Path("box")}});
  EXPECT_FALSE(TNode::MobileDocumentsNode());
  EXPECT_EQ(TNode::DataSeparatedMobileDocumentsNode(), Node("box"));
}

TEST_F(CloudRootNodes, AnObservedContainerHearsOfAnAccountThatLogsIn) {
  const TNodePtr accounts = TGlobalNodes::AllOstrelAccountsContainerNode();
  NodeClient client;
  client.Observe(accounts);
  Settle();
  ASSERT_EQ(Children(accounts), Names());

  fDrive->SetAccounts({{.identifier = "work", .isDataSeparated = true, .root = Path("box")}});
  EXPECT_TRUE(client.WaitFor(kEventChildAdded));
}

TEST_F(CloudRootNodes, EachContainerHasItsOwnTrash) {
  EXPECT_TRUE(FileNode(kLive + "/app/Documents/.Trash/a")->IsInTrash());
  EXPECT_FALSE(FileNode(kLive + "/unknown/.Trash/a")->IsInTrash());
}

TEST_F(CloudRootNodes, ALibraryInABackupLeadsIntoTheBackup) {
  const std::string documents = kLive + "/app/Documents";
  const auto record = std::make_shared<TFSInfo>(FSInfoVirtualType::CloudLibrariesInBackup);
  const TNodePtr backup = TNode::CreateNode({}, record);
  EXPECT_EQ(TargetOfLibrary(backup, documents), Node(documents));

  const TNodePtr saved = FolderNode("backup/app/Documents");
  record->SetCloudLibDescriptorURLs(URL("backup").get(), URL("backup").get());
  EXPECT_EQ(TargetOfLibrary(backup, documents), saved);
  Folder("backup2/app");
  EXPECT_FALSE(TargetOfLibrary(backup, kLive + "2/app")) << "it only begins like the live root";

  record->SetCloudLibDescriptorURLs(URL("backup").get(), nullptr);
  EXPECT_FALSE(TargetOfLibrary(backup, documents));
}

}  // namespace
