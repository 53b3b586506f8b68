/*
 * Runs MoveItemOfNode, DeleteItemOfNode and AbortResumableCopy on files of a test volume and
 * checks the status, the nodes and the comments that result. The move tests go through the
 * fixture's Move, which adds a client record, makes a MovingOperation for it, and sends the
 * batched events before it returns. The hook fBeforeFollowing runs once the item has moved on the
 * disk but before MoveItemOfNode has brought the nodes up to date. Tests use that gap to slip in
 * listings, renames and edits.
 */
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
  // Does nothing by default, as calling an empty std::function would throw.
  std::function<void()> fBeforeFollowing = [] {};

 private:
  explicit MovingOperation(const OperationSelector& selector)
      : TOperation(selector, kOperationNoOptions) {}
  int32_t OperationSize(const TNodePtr&, const TNodePtr&, TOperationRecord&) override { return 0; }
  int32_t Move(const ItemMove& move, TString& path, bool&) override {
    const int32_t status =
        move.node->GetFSInfo()->MoveAndRenameTo(*move.folder->GetFSInfo(), move.newName, path);
    // A refused move changes nothing on the disk, so there is no gap for the hook to fill.
    if (status == kStatusOK) fBeforeFollowing();
    return status;
  }
};

}  // namespace

// A specialization has to be declared in a namespace that encloses its template, so the unnamed
// namespace is closed here and opened again below.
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
    return Move(node, name, Node("to"));
  }
  int32_t Move(const TNodePtr& node, const std::string& name, const TNodePtr& folder) {
    // The record has to be added before the operation is made, because the constructor of
    // TOperation already reads the first record.
    OperationRecord& client = Add(node, kOperationMove, folder);
    const TRef<MovingOperation*> operation = MovingOperation::Make(Selector());
    operation->fBeforeFollowing = fBeforeFollowing;
    // Kept in the fixture, so that a test can still ask for the target node after the operation is
    // gone.
    fRecord = std::make_shared<TOperationRecord>(client);
    fRecord->SetTargetName(Text(name));
    TNodeEventPtrs events;
    const int32_t status = MoveItemOfNode(node, folder, *fRecord, *operation, events);
    events.SendNotifications();
    return status;
  }
  static TString CommentOf(const TNodePtr& node) {
    return Get<TString>(node, prWayfenComment).first;
  }

  // Stays set for later moves of the same test. Each Move copies it into its operation, so it has
  // to be set before the call.
  std::function<void()> fBeforeFollowing = [] {};
  std::shared_ptr<TOperationRecord> fRecord;
};

TEST_F(NodeMove, TheNodeAndItsCommentGoAlong) {
  const TNodePtr file = FileNode("from/a");
  Put(file, prWayfenComment, TString("mine"));
  EXPECT_EQ(Move(file), kStatusOK);
  // The very same node has to turn up at the new place, not an equal one made anew.
  EXPECT_EQ(fRecord->GetTargetNode(), file);
  EXPECT_EQ(Node("to/a"), file);
  EXPECT_EQ(CommentOf(file), "mine");
  EXPECT_EQ(Move(file), kStatusOK);  // it is there already
}

// Both names are taken somewhere: "a" in the target folder and "b" in the source folder. A comment
// looked up by the wrong pairing of folder and name would hit the sibling or the other item.
TEST_F(NodeMove, UnderAFreeNameNoOtherItemLosesItsComment) {
  const TNodePtr moved = FileNode("from/a");
  const TNodePtr sibling = FileNode("from/b");
  const TNodePtr other = FileNode("to/a");
  Put(moved, prWayfenComment, TString("moved"));
  Put(sibling, prWayfenComment, TString("sibling"));
  Put(other, prWayfenComment, TString("other"));
  Children(Node("from"));
  Children(Node("to"));

  // "to/a" exists, so the first attempt is refused and must leave the comments alone. The second
  // moves "from/a" to "to/b".
  EXPECT_EQ(Move(moved), kStatusExists);
  EXPECT_EQ(Move(moved, "b"), kStatusOK);
  EXPECT_EQ(CommentOf(moved), "moved");
  EXPECT_EQ(CommentOf(sibling), "sibling");
  EXPECT_EQ(CommentOf(other), "other");
}

TEST_F(NodeMove, TheRecordNamesTheItemsNodeThoughAListingWasQuicker) {
  const TNodePtr file = FileNode("from/a");
  // The listings find the item at its new place before the move is followed, so a node for "to/a"
  // may exist already. That is why the record is compared with Node("to/a") and not with the
  // file's former node.
  fBeforeFollowing = [&] {
    Sync(Node("from"));
    Sync(Node("to"));
  };
  EXPECT_EQ(Move(file), kStatusOK);
  EXPECT_EQ(fRecord->GetTargetNode(), Node("to/a"));
  EXPECT_THAT(Children(Node("to")), ElementsAre("a"));
}

TEST_F(NodeMove, TakesTheNameOfAnItemThatIsGoneButNotItsComment) {
  const TNodePtr former = FileNode("to/a");
  Put(former, prWayfenComment, TString("former"));
  Children(Node("to"));
  // Removed behind the volume's back after the listing, so the node of the former item is still
  // known when the name is taken again.
  std::filesystem::remove(At("to/a"));
  const TNodePtr file = FileNode("from/a");
  EXPECT_EQ(Move(file), kStatusOK);
  // Twice would mean that the node of the former item was left beside the new one.
  EXPECT_THAT(Children(Node("to")), testing::Contains("a").Times(1));
  EXPECT_EQ(CommentOf(file), "");
}

TEST_F(NodeMove, TheCommentArrivesWhateverHappensMeanwhile) {
  const std::pair<const char*, std::function<void()>> kCases[] = {
      {"to/a", [&] { Children(Node("from")); }},  // whose first listing cleans its store
      {"now/b", [&] { std::filesystem::rename(At("to"), At("now")); }},
  };
  for (const auto& [place, event] : kCases) {
    // Takes what follows the last slash: in "now/b" it is at index 3, so the name starts at 4 and
    // is "b".
    const std::string name = place + std::string_view(place).rfind('/') + 1;
    const TNodePtr file = FileNode("from/" + name);
    Put(file, prWayfenComment, TString("mine"));
    fBeforeFollowing = event;
    EXPECT_EQ(Move(file), kStatusOK);
    // The second case leaves the item in a folder whose new name has to be found before Node can
    // look up "now/b".
    Sync(Node());
    EXPECT_EQ(CommentOf(Node(place)), "mine") << place;
  }
}

TEST_F(NodeMove, WhatTheUserNotesDuringTheMoveCounts) {
  // In the first case the user clears the comment on the node being moved. In the second, a newer
  // one is written to the node found at the new place. Either has to win over "older".
  const std::pair<const char*, const char*> kCases[] = {{"from/removed", ""}, {"to/new", "newer"}};
  for (const auto& [place, comment] : kCases) {
    const std::string name = place + std::string_view(place).rfind('/') + 1;
    const TNodePtr file = FileNode("from/" + name);
    Put(file, prWayfenComment, TString("older"));
    // Captures the loop's variables by reference, which holds because Move runs the hook within
    // the same round.
    fBeforeFollowing = [&] {
      const TNodePtr noted = std::string_view(place).starts_with("to") ? Node(place) : file;
      Put(noted, prWayfenComment, TString(comment));
    };
    EXPECT_EQ(Move(file), kStatusOK);
    EXPECT_EQ(CommentOf(Node("to/" + name)), comment);
  }
}

TEST_F(NodeMove, AnItemThatWasRenamedKeepsItsCommentWhenItsNameIsTaken) {
  const TNodePtr former = FileNode("to/a");
  Put(former, prWayfenComment, TString("former"));
  // No sync follows, so the move meets a node whose item has a new name on the disk. Its comment
  // must go to "to/b" and not to the item that takes "to/a".
  std::filesystem::rename(At("to/a"), At("to/b"));
  EXPECT_EQ(Move(FileNode("from/a")), kStatusOK);
  EXPECT_EQ(CommentOf(Node("to/b")), "former");
  EXPECT_EQ(CommentOf(Node("to/a")), "");
}

TEST_F(NodeMove, AnItemThatIsPickedUpAtOnceIsNoFailure) {
  const TNodePtr file = FileNode("from/a");
  // The item leaves the target folder before its node can follow. The move itself succeeded, so
  // the status is still a success and only the target node is null.
  fBeforeFollowing = [&] {
    std::filesystem::remove(At("to/a"));
    Sync(Node("from"));
  };
  EXPECT_EQ(Move(file), kStatusOK);
  EXPECT_FALSE(fRecord->GetTargetNode());
}

// A burn folder keeps its records in its own store, and so does the home folder.
TEST_F(NodeMove, AFolderThatBecomesABurnFolderTakesNoComment) {
  const TNodePtr home = TGlobalNodes::HomeNode();
  Put(home, prWayfenComment, TString("home"));
  const TNodePtr folder = FolderNode("from/a");
  Put(folder, prWayfenComment, TString("mine"));
  // The comment has to stay with the folder without overwriting the one of the home folder, and
  // has to survive the way back under a plain name.
  EXPECT_EQ(Move(folder, "a.ybbf", home), kStatusOK);
  EXPECT_EQ(CommentOf(folder), "mine");
  EXPECT_EQ(CommentOf(home), "home");
  EXPECT_EQ(Move(folder, "a"), kStatusOK);
  EXPECT_EQ(CommentOf(folder), "mine");
}

// -- Deleting

class NodeDelete : public OperationTest {};

// At namespace scope because the local Helper class below cannot use the local variables of its
// test.
std::vector<std::string> gAsked;  // of the helper

TEST_F(NodeDelete, TakesAFolderWithWhateverIsInIt) {
  const TNodePtr folder = FolderNode("f");
  File("outside");
  File("f/sub/a");
  // The link leads out of the folder. It has to be removed itself, and its target has to stay.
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
  File("f/.VK_Store");  // with the comments of what stays
  // Removing an entry takes write permission on its folder, not on the file, so 0500 makes
  // "locked" undeletable.
  SetMode("f/a.app/Contents", 0500);
  Children(folder);
  EXPECT_EQ(DeleteItemOfNode(folder, {}), kStatusAccessDenied);
  EXPECT_TRUE(Has("f/a.app/Contents/locked") && Has("f/.VK_Store"));
  EXPECT_FALSE(folder->IsRemoved());
  // Gives the write permission back, so that the contents can be removed again.
  SetMode("f/a.app/Contents", 0700);
}

class NodeDeleteAsRoot : public OperationTest {};

TEST_F(NodeDeleteAsRoot, SparesWhatIsMountedInside) {
  Folder("f/disk");
  // Mounting takes privileges that the test may not have, and then it is skipped.
  if (mount("memory", At("f/disk").c_str(), "tmpfs", 0, "size=1m") != 0)
    GTEST_SKIP() << "nothing may be mounted";
  File("f/disk/kept");
  EXPECT_EQ(DeleteItemOfNode(Node("f"), {}), kStatusBusy);
  EXPECT_TRUE(Has("f/disk/kept"));
  // MNT_DETACH takes the mount out of the tree even if something still uses it.
  umount2(At("f/disk").c_str(), MNT_DETACH);
}

TEST_F(NodeDelete, TheNextItemOfTheNameGetsNoOldComment) {
  // From the second round on, the name belonged to an item with the comment "old", which must have
  // gone with that item.
  for (int round = 0; round < 20; ++round) {
    const TNodePtr file = FileNode("a");
    EXPECT_EQ(Get<TString>(file, prWayfenComment).first, "");
    Put(file, prWayfenComment, TString("old"));
    EXPECT_EQ(DeleteItemOfNode(file, {}), kStatusOK);
  }
}

TEST_F(NodeDelete, AnItemThatIsGoneTakesItsNodeWithIt) {
  const TNodePtr file = FileNode("a");
  std::filesystem::remove(At("a"));
  // The deletion reports the failure, yet the stale node has to be removed all the same.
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
  // No helper has been provided yet, so the refusal stands.
  EXPECT_EQ(AbortResumableCopy(*copy), kStatusAccessDenied);
  gHelperMaker = [](bool) -> std::unique_ptr<IHelper> { return std::make_unique<Helper>(); };
  EXPECT_EQ(AbortResumableCopy(*copy), kStatusOK);
  // The maker is global and would otherwise serve the tests that follow.
  gHelperMaker = nullptr;
  // The first request goes without rights, and only its refusal leads to the second.
  EXPECT_THAT(gAsked, ElementsAre(At("a"), At("a") + " with rights"));
}

TEST_F(NodeDelete, SparesProtectedFolders) {
  EXPECT_EQ(DeleteItemOfNode(TGlobalNodes::HomeNode(), {}), kStatusSystemRestricted);
}

}  // namespace
