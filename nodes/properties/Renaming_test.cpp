#include "nodes/globals/GlobalNodes.h"
#include "nodes/properties/PropertyTest.h"
#include "nodes/properties/RenameOperation.h"
#include "tests/FakeHelper.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;

// Has the rights that the user lacks: it opens the folder for a moment.
class OpeningOperation final : public IRenameOperation {
 public:
  static int32_t RenameAt(const std::filesystem::path& path, const TString& name) {
    chmod(path.parent_path().c_str(), 0700);
    std::filesystem::rename(path, path.parent_path() / name.Str());
    return kStatusOK;
  }
  int32_t Rename(const TNodePtr& node, const TString& name, bool, bool) override {
    return RenameAt(node->Path().Str(), name);
  }
};

class OpeningHelper final : public FakeHelper {
 public:
  static std::unique_ptr<IHelper> Make(bool) { return std::make_unique<OpeningHelper>(); }
  static inline int32_t gStatusOfConnecting = kStatusOK;

  int32_t Connect() override { return gStatusOfConnecting; }
  int32_t RenamePath(const TString& path, const TString& name, bool, bool) override {
    return OpeningOperation::RenameAt(path.Str(), name);
  }
};

class RenamingTest : public PropertyTest {
 protected:
  static int32_t SetName(const TNodePtr& node, const TString& name,
                         IRenameOperation* operation = nullptr) {
    return node->SetNameAndExtension(name, /*setExtensionHidden=*/false, /*extensionHidden=*/false,
                                     operation);
  }
  static int32_t SetNameAndHide(const TNodePtr& node, const TString& name) {
    return node->SetNameAndExtension(name, /*setExtensionHidden=*/true, /*extensionHidden=*/true,
                                     /*operation=*/nullptr);
  }
};
using RenamingAsRoot = RenamingTest;

TEST_F(RenamingTest, TheNodeStaysTheSameUnderItsNewName) {
  const TNodePtr node = FileNode("a", "text");
  File("b");
  File("c");
  Children(Node());
  Listen(node);
  EXPECT_EQ(Rename(node, "x/y"), kStatusOK);
  EXPECT_EQ(Read("x:y"), "text");
  EXPECT_EQ(Node("x:y"), node);
  EXPECT_THAT(Children(Node()), ElementsAre("b", "c", "x:y"));
  EXPECT_THAT(Announced(), testing::IsSupersetOf({prName, prDisplayName}));
}

TEST_F(RenamingTest, TheNodeOfADeletedItemMakesWay) {
  const TNodePtr node = FileNode("a");
  const TNodePtr deleted = FileNode("b");
  std::filesystem::remove(At("b"));
  EXPECT_EQ(SetName(node, "b"), kStatusOK);
  Sync(Node());
  EXPECT_EQ(Node("b"), node);
  EXPECT_TRUE(deleted->IsRemoved());
}

TEST_F(RenamingTest, AFailureChangesNothingAndHasClientsReadTheNameAgain) {
  const TNodePtr node = FileNode("a");
  File("taken", "precious");
  Listen(node);
  const std::pair<TString, int32_t> cases[] = {{"a", kStatusNothingChanged},
                                               {"taken", kStatusExists},
                                               {"", kStatusBadName},
                                               {"..", kStatusBadName}};
  for (const auto& [name, status] : cases) {
    EXPECT_EQ(SetName(node, name), status) << name.Str();
    EXPECT_THAT(Announced(), ElementsAre(prName, prDisplayName));
  }
  EXPECT_EQ(node->Name(), "a");
  EXPECT_EQ(Read("taken"), "precious");
}

TEST_F(RenamingTest, AnItemThatTookTheNodesPlaceIsNotRenamed) {
  const TNodePtr node = FileNode("a");
  RenameOnDisk("a", "elsewhere");
  File("a");
  EXPECT_EQ(SetName(node, "b"), kStatusNotFound);
  EXPECT_EQ(SetNameAndHide(node, "a"), kStatusNotFound);
}

TEST_F(RenamingTest, TheExtensionIsHiddenWithOrWithoutANewName) {
  for (const char* name : {"a.txt", "b.txt"}) {
    const TNodePtr node = FileNode("a.txt");
    EXPECT_EQ(SetNameAndHide(node, name), kStatusOK);
    EXPECT_TRUE(ValueOf<bool>(node, prIsExtensionHidden)) << name;
    Put(node, prIsExtensionHidden, false);
  }
}

TEST_F(RenamingAsRoot, AnExtensionThatCouldNotBeHiddenIsReported) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  const TNodePtr node = FileNode(volume.Path("a.txt"));
  ASSERT_EQ(mount(nullptr, volume.Path().c_str(), nullptr, MS_REMOUNT | MS_RDONLY, ""), 0);
  EXPECT_EQ(SetNameAndHide(node, "a.txt"), kStatusReadOnlyVolume);
}

TEST_F(RenamingTest, ProtectedAndVirtualNodesKeepTheirNames) {
  EXPECT_EQ(SetName(TGlobalNodes::HomeNode(), "other"), kStatusSystemRestricted);
  EXPECT_EQ(SetName(TGlobalNodes::PlacesNode(), "other"), kStatusCancelled);
}

TEST_F(RenamingTest, TheComputerIsRenamedInItsRecord) {
  const TNodePtr computer = TGlobalNodes::RootNode();
  Listen(computer);
  EXPECT_EQ(computer->SetComputerName("a/b"), kStatusOK);
  EXPECT_EQ(computer->SetComputerName("a/b"), kStatusNothingChanged);
  EXPECT_EQ(computer->Name(), "a:b");
  EXPECT_THAT(Announced(), ElementsAre(prName, prName));
}

TEST_F(RenamingTest, ARefusalGoesToTheHelperOrToTheOperation) {
  const TNodePtr node = FileNode("f/a");
  Comment(node, "text");
  SetMode("f", 0500);
  EXPECT_EQ(SetName(node, "b"), kStatusAccessDenied);

  gHelperMaker = OpeningHelper::Make;
  OpeningHelper::gStatusOfConnecting = kStatusCancelled;
  EXPECT_EQ(SetName(node, "b"), kStatusCancelled);
  OpeningHelper::gStatusOfConnecting = kStatusOK;
  EXPECT_EQ(SetName(node, "b"), kStatusOK);
  gHelperMaker = nullptr;
  EXPECT_EQ(node->Name(), "b");

  SetMode("f", 0500);
  OpeningOperation operation;
  EXPECT_EQ(SetName(node, "c", &operation), kStatusOK);
  EXPECT_EQ(Node("f/c"), node);
  EXPECT_EQ(CommentOf(node), "text");
}

TEST_F(RenamingTest, NodesBelowARenamedFolderStillReachTheirItems) {
  const TNodePtr read = FileNode("f/x/read");
  const TNodePtr written = FileNode("f/y/written");
  const TNodePtr renamed = FileNode("f/z/renamed");
  const TNodePtr refreshed = FileNode("f/w/refreshed", "mine");
  const TNodePtr listed = FolderNode("f/v/listed");
  const TNodePtr searched = FolderNode("f/u/searched");
  ASSERT_EQ(Rename(Node("f"), "g"), kStatusOK);
  File("f/w/refreshed", "of a namesake");
  File("g/v/listed/new");
  File("g/u/searched/new");

  EXPECT_EQ(Get<TString>(read, prPath, kOnlyWhatIsKnown).first, Text(At("g/x/read")));
  const TRef<QkArrayRef> tags = ZvArray::with({"Work"_qk});
  Record("g/x/read")->SetTagsAndAttributes(tags.get(), /*alreadyEncoded=*/true, 0);
  EXPECT_TRUE(ValueOf<TRef<QkArrayRef>>(read, prWayfenTagAndAttrs));
  EXPECT_EQ(Put<int16_t>(written, prPermissions, 0600), kStatusOK);
  EXPECT_EQ(Rename(renamed, "again"), kStatusOK);
  EXPECT_TRUE(Has("g/z/again"));
  Sync(refreshed);
  EXPECT_EQ(ValueOf<int64_t>(refreshed, prLogicalSize), 4);
  EXPECT_THAT(Children(listed), ElementsAre("new"));
  EXPECT_TRUE(Node("g/u/searched/new"));
}

TEST_F(RenamingTest, ChangesBelowARenamedFolderAreStillHeard) {
  const TNodePtr folder = FolderNode("f/sub");
  fClient.Observe(folder);
  ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted));
  ASSERT_EQ(Rename(Node("f"), "g"), kStatusOK);
  Settle();
  File("g/sub/new");
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, "new"));
}

TEST_F(RenamingAsRoot, AMountPointIsNeverRenamedNorHandedToTheHelper) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  const TNodePtr root = Node(volume.Path());
  ASSERT_TRUE(root && root->IsVolume());
  EXPECT_THAT(SetName(root, "other"), testing::AnyOf(kStatusNotSupported, kStatusSystemRestricted));
  EXPECT_TRUE(std::filesystem::exists(volume.Path()));
}

}  // namespace
