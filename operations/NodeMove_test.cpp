#include "operations/NodeMove.h"

#include <gmock/gmock.h>

#include "events/EventBatch.h"
#include "operations/NodeDelete.h"
#include "operations/OperationTest.h"
#include "tests/FakeHelper.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Moves on the disk as an operation without a helper does.
class MovingOperation final : public TOperation {
 public:
  static TRef<MovingOperation*> Make(const OperationSelector& selector) {
    return TAutoRef<MovingOperation*>(new MovingOperation(selector));
  }
  std::function<void()> fBeforeFollowing = [] {};

 private:
  explicit MovingOperation(const OperationSelector& selector)
      : TOperation(selector, kOperationNoOptions) {}
  int32_t OperationSize(const TNodePtr&, const TNodePtr&, TOperationRecord&) override { return 0; }
  int32_t Move(const ItemMove& move, TString& path, bool&) override {
    const int32_t status =
        move.node->GetFSInfo()->MoveAndRenameTo(*move.folder->GetFSInfo(), move.newName, path);
    if (status == kStatusOK) fBeforeFollowing();
    return status;
  }
};

}  // namespace

template <>
struct TRetainReleasePolicy<MovingOperation*> : CountedRetainReleasePolicy<MovingOperation> {};

namespace {

class NodeMove : public OperationTest {
 protected:
  void SetUp() override {
    OperationTest::SetUp();
    Folder("from");
    Folder("to");
  }

  // Moves into "to", under the record's target name if it has one.
  int32_t Move(const TNodePtr& node, const std::string& name = "") {
    OperationRecord& client = Add(node, kOperationMove, Node("to"));
    const TRef<MovingOperation*> operation = MovingOperation::Make(Selector());
    operation->fBeforeFollowing = fBeforeFollowing;
    fRecord = std::make_shared<TOperationRecord>(client);
    fRecord->SetTargetName(Text(name));
    TNodeEventPtrs events;
    const int32_t status = MoveItemOfNode(node, Node("to"), *fRecord, *operation, events);
    events.SendNotifications();
    return status;
  }
  static TString CommentOf(const TNodePtr& node) {
    return Get<TString>(node, prWayfenComment).first;
  }

  std::function<void()> fBeforeFollowing = [] {};
  std::shared_ptr<TOperationRecord> fRecord;
};

TEST_F(NodeMove, TheNodeAndItsCommentGoAlong) {
  const TNodePtr file = FileNode("from/a");
  Put(file, prWayfenComment, TString("mine"));
  EXPECT_EQ(Move(file), kStatusOK);
  EXPECT_EQ(fRecord->GetTargetNode(), file);
  EXPECT_EQ(Node("to/a"), file);
  EXPECT_EQ(CommentOf(file), "mine");
  EXPECT_EQ(Move(file), kStatusOK);  // it is there already
}

TEST_F(NodeMove, UnderAFreeNameNoOtherItemLosesItsComment) {
  const TNodePtr moved = FileNode("from/a");
  const TNodePtr sibling = FileNode("from/b");
  const TNodePtr other = FileNode("to/a");
  Put(moved, prWayfenComment, TString("moved"));
  Put(sibling, prWayfenComment, TString("sibling"));
  Put(other, prWayfenComment, TString("other"));
  Children(Node("from"));
  Children(Node("to"));

  EXPECT_EQ(Move(moved), kStatusExists);
  EXPECT_EQ(Move(moved, "b"), kStatusOK);
  EXPECT_EQ(CommentOf(moved), "moved");
  EXPECT_EQ(CommentOf(sibling), "sibling");
  EXPECT_EQ(CommentOf(other), "other");
}

TEST_F(NodeMove, TheRecordNamesTheItemsNodeThoughAListingWasQuicker) {
  const TNodePtr file = FileNode("from/a");
  fBeforeFollowing = [&] {
    Sync(Node("from"));
    Sync(Node("to"));
  };
  EXPECT_EQ(Move(file), kStatusOK);
  EXPECT_EQ(fRecord->GetTargetNode(), Node("to/a"));
  EXPECT_THAT(Children(Node("to")), ElementsAre("a"));
}

// -- Deleting

class NodeDelete : public OperationTest {};

std::vector<std::string> gAsked;  // of the helper

TEST_F(NodeDelete, TakesAFolderWithWhateverIsInIt) {
  const TNodePtr folder = FolderNode("f");
  File("outside");
  File("f/sub/a");
  MakeLink("f/link", "../outside");
  EXPECT_EQ(mkfifo(At("f/pipe").c_str(), 0600), 0);
  EXPECT_EQ(DeleteItemOfNode(folder, {}), kStatusOK);
  EXPECT_FALSE(Has("f"));
  EXPECT_TRUE(Has("outside"));
  EXPECT_TRUE(folder->IsRemoved());
}

TEST_F(NodeDelete, EndsAtTheFirstItemThatStaysWithItsStatus) {
  const TNodePtr folder = FolderNode("f");
  File("f/a.app/Contents/locked");
  SetMode("f/a.app/Contents", 0500);
  Children(folder);
  EXPECT_EQ(DeleteItemOfNode(folder, {}), kStatusAccessDenied);
  EXPECT_TRUE(Has("f/a.app/Contents/locked"));
  EXPECT_FALSE(folder->IsRemoved());
  SetMode("f/a.app/Contents", 0700);
}

class NodeDeleteAsRoot : public OperationTest {};

TEST_F(NodeDeleteAsRoot, SparesWhatIsMountedInside) {
  Folder("f/disk");
  if (mount("memory", At("f/disk").c_str(), "tmpfs", 0, "size=1m") != 0)
    GTEST_SKIP() << "nothing may be mounted";
  File("f/disk/kept");
  EXPECT_EQ(DeleteItemOfNode(Node("f"), {}), kStatusBusy);
  EXPECT_TRUE(Has("f/disk/kept"));
  umount2(At("f/disk").c_str(), MNT_DETACH);
}

TEST_F(NodeDelete, AnItemThatIsGoneTakesItsNodeWithIt) {
  const TNodePtr file = FileNode("a");
  std::filesystem::remove(At("a"));
  EXPECT_EQ(DeleteItemOfNode(file, {}), kStatusNotFound);
  EXPECT_TRUE(file->IsRemoved());
}

TEST_F(NodeDelete, AsksForRightsToAbortACopyOnlyWhenItIsRefused) {
  struct Helper : FakeHelper {
    int32_t AbortResumableCopy(const TString& path, bool authenticated) override {
      gAsked.push_back(path.Str() + (authenticated ? " with rights" : ""));
      return authenticated ? kStatusOK : kStatusAccessDenied;
    }
  };
  const TNodePtr copy = FileNode("a");
  EXPECT_EQ(AbortResumableCopy(*copy), kStatusAccessDenied);
  gHelperMaker = [](bool) -> std::unique_ptr<IHelper> { return std::make_unique<Helper>(); };
  EXPECT_EQ(AbortResumableCopy(*copy), kStatusOK);
  gHelperMaker = nullptr;
  EXPECT_THAT(gAsked, ElementsAre(At("a"), At("a") + " with rights"));
}

TEST_F(NodeDelete, SparesProtectedFolders) {
  EXPECT_EQ(DeleteItemOfNode(TGlobalNodes::HomeNode(), {}), kStatusSystemRestricted);
}

}  // namespace
