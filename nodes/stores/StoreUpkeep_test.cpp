// Comments and positions stay with their items, and go only with them.
#include "nodes/properties/PropertyTest.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/sync/SyncOptions.h"
#include "tests/PlaceholderFile.h"

namespace {

// Each test starts from records in a store file, changes the folder through nodes or behind their
// back, and compares what is left as name:code pairs, ordered by name and then by code, capitals
// first.
class StoreUpkeepTest : public PropertyTest {
 protected:
  // As an earlier run has left it. The graph has not seen the folder yet.
  void Leave(const std::string& folder, const Names& names) const {
    // This store is made apart from any node. The records are marked as changes, unlike those of a
    // caller who passes kDontMarkStoreDirty, since they are meant for the file.
    const auto store = TBrindaPlusPropertyStore::CreatePropertyStore(
        Folder(folder), /*persistent=*/true, /*local=*/true);
    TString text = "text";
    for (const std::string& name : names)
      store->SetProperty(Text(name), prWayfenComment, &text, /*dontMarkDirty=*/false);
  }
};

// The first rename goes through the node, the second happens on disk alone. Both are read back
// with InFile after the timer, so a rename has to ask for its own flush.
TEST_F(StoreUpkeepTest, RecordsFollowARenameWhoeverMakesIt) {
  const TNodePtr node = FileNode("a");
  Children(Node());
  Comment(node, "text");
  Put(node, prIconSpatialLocation, Point{1, 2});
  EXPECT_EQ(Rename(node, "b"), kStatusOK);
  AwaitFlushTimer();
  EXPECT_EQ(InFile(), "b:Iloc b:cmmt");

  // The node has no part in this rename. Sync must find out that `c` is the item it knew as `b`,
  // or the comment would stay under a name that no item has.
  RenameOnDisk("b", "c");
  Sync(Node());
  EXPECT_EQ(CommentOf(node), "text");
  AwaitFlushTimer();
  EXPECT_EQ(InFile(), "c:Iloc c:cmmt");
}

// Many programs save by moving the old document aside and writing a new one. The first listing
// sees only `a~`, which takes over the node and its records. When `a` is back, the comment has to
// stand under both names.
TEST_F(StoreUpkeepTest, ADocumentKeepsItsRecordsWhenAListingComesAmidItsSaving) {
  Comment(FileNode("a"), "text");
  Children(Node());
  RenameOnDisk("a", "a~");
  Sync(Node());
  File("a");
  Sync(Node());
  EXPECT_EQ(Saved(), "a:cmmt a~:cmmt");
}

// The position is only in the open store's memory, the comment only in the file. The rename has to
// carry both.
TEST_F(StoreUpkeepTest, WhatAnotherProcessHasNotedFollowsARenameToo) {
  const TNodePtr node = FileNode("f/a");
  // Not marked dirty, so this record alone gives the store nothing to write.
  Put(node, prIconSpatialLocation, Point{1, 2}, kDontMarkStoreDirty);
  // Written by a second store after the first one was opened, so the first has not read it yet.
  Leave("f", {"a"});
  Rename(node, "b");
  EXPECT_EQ(Saved("f"), "b:Iloc b:cmmt");
}

// In the first round the folder itself is locked, in the second only its store file. substr(0, 1)
// gives the folder's name in both cases, `f` and `g`.
TEST_F(StoreUpkeepTest, RecordsAppearOnceTheirFileCanBeRead) {
  for (const std::string locked : {"f", "g/.VK_Store"}) {
    const std::string name = locked.substr(0, 1);
    Leave(name, {"a"});
    File(name + "/a");
    // The folder is synced once while locked, so that its store may be open but unread. The sync
    // after unlocking then has to catch up with the file instead of taking the store for empty.
    SetMode(locked, 0000);
    Sync(Node(name));
    SetMode(locked, 0700);
    Sync(Node(name));
    EXPECT_EQ(CommentOf(Node(name + "/a")), "text") << locked;
  }
}

// One thread reads the file again and again while the other edits and flushes. An edit must not be
// overwritten by the older value that the reader has just found in the file.
TEST_F(StoreUpkeepTest, CatchingUpAmidAFlushCostsNoEdit) {
  const TNodePtr node = FileNode("f/a");
  const TNode::Store store = TNode::GetExtendedPropertyStore(Record("f"), /*create=*/true);
  // Declared after the store, so it is stopped and joined before the store that it uses by
  // reference goes away.
  const std::jthread reader([&](std::stop_token stop) {
    while (!stop.stop_requested()) store->CatchUpWithFile();
  });
  for (int round = 0; round < 20; ++round) {
    const std::string text = std::to_string(round);
    // A record from another store changes the file in every round, which gives the reader
    // something new to take in.
    Leave("f", {text});
    Comment(node, text);
    store->FlushChanges();
    ASSERT_EQ(CommentOf(node), text);
  }
}

// A listing can fall between the change of the name on disk and the move of the records. It must
// neither take the file for a new one nor clean away the comment as that of a vanished item.
TEST_F(StoreUpkeepTest, ListingsAmidRenamesCostNeitherTheNodeNorItsComment) {
  const TNodePtr node = FileNode("f/0");
  const TNodePtr folder = Node("f");
  // The end of this block joins the lister, so the checks below see a graph at rest.
  Comment(node, "text");
  {
    const std::jthread lister([&](std::stop_token stop) {
      while (!stop.stop_requested()) folder->HandleSync(kSyncPopulate | kSyncScavenge);
    });
    for (int name = 1; name <= 300; ++name)
      ASSERT_EQ(Rename(node, std::to_string(name)), kStatusOK) << name;
  }
  // It is the same node, not merely one with the right name.
  EXPECT_EQ(Node("f/300"), node);
  EXPECT_EQ(Saved("f"), "300:cmmt");
}

// The comment on `b` is still unwritten when the folder moves from `f` to `g`. It has to reach the
// store file in the folder's new place.
TEST_F(StoreUpkeepTest, UnwrittenRecordsAreSavedWhereTheirFolderHasGone) {
  Comment(FileNode("f/sub/a"), "first");
  Children(Node());
  Saved();  // the next flush has to wait now
  Comment(FileNode("f/sub/b"), "second");

  RenameOnDisk("f", "g");
  Sync(Node());
  // A new folder now stands at the old path. A store that wrote by path alone would leave the
  // second comment here.
  Folder("f/sub");
  EXPECT_EQ(Saved("g/sub"), "a:cmmt b:cmmt");
  EXPECT_EQ(Saved("f/sub"), "");
}

// The parent's store and the folder's own store both have a record under `a.ybbf`, one for the
// folder and one for its child. Only the parent's may follow the rename.
TEST_F(StoreUpkeepTest, RenamingAFolderLeavesAChildOfTheSameNameAlone) {
  const TNodePtr folder = FolderNode("a.ybbf");
  Comment(FileNode("a.ybbf/a.ybbf"), "of the child");
  Put(folder, prIconSpatialLocation, Point{1, 2});
  Rename(folder, "b.ybbf");
  EXPECT_EQ(Saved(), "b.ybbf:Iloc");
  EXPECT_EQ(Saved("b.ybbf"), "a.ybbf:cmmt");
}

// A plain folder's comment is in its parent's store under its name, a burn folder's in its own
// store. Each rename here crosses that line, so the comment has to change stores and not just its
// key.
TEST_F(StoreUpkeepTest, AFolderKeepsItsCommentWhenItsNameMakesOrUnmakesABurnFolder) {
  const TNodePtr folder = FolderNode("f");
  Comment(folder, "first");
  Rename(folder, "f.ybbf");
  EXPECT_EQ(CommentOf(folder), "first");
  Comment(folder, "second");
  Rename(folder, "g");
  EXPECT_EQ(CommentOf(folder), "second");
  // Removed while the folder is plain. A copy left behind in its own store from the time as
  // `f.ybbf` would come to light with the next rename.
  folder->RemovePropertyValue(prWayfenComment);
  Rename(folder, "g.ybbf");
  EXPECT_EQ(CommentOf(folder), "");
}

// Only `/tool` and `gone` are removed. The record `.` is the folder's own, `absent` has a
// placeholder on disk, and `pipe` exists without a node, so the list of children alone would
// condemn it. Names with a leading slash are spared only in the applications and utilities
// folders.
TEST_F(StoreUpkeepTest, TheFirstListingRemovesOnlyTheRecordsOfItemsThatAreGone) {
  Leave("f", {".", "/tool", "absent", "gone", "here", "not UTF-8 \xff", "pipe"});
  File("f/here");
  File("f/not UTF-8 \xff");
  WritePlaceholder(At("f"), "absent");
  mkfifo(At("f/pipe").c_str(), 0600);  // which gets no node
  Node("f")->HandlePopulate(/*scavenge=*/true, /*prefetch=*/false);
  EXPECT_EQ(Saved("f"), ".:cmmt absent:cmmt here:cmmt not UTF-8 \xff:cmmt pipe:cmmt");
}

// Mode 0300 allows looking up a name but not listing, 0400 listing but no lookup, and 0000
// neither. The folders are named by the decimal values: 192, 256 and 0.
TEST_F(StoreUpkeepTest, AFolderThatCannotBeListedKeepsItsRecords) {
  for (const mode_t mode : {0300, 0400, 0000}) {
    const std::string name = std::to_string(mode);
    Leave(name, {"a"});
    File(name + "/a");
    const TNodePtr folder = Node(name);
    // Opens the store while the folder is still readable, so that the later cleaning has records
    // it could remove.
    folder->ScavengeProperties(/*openOnly=*/true);
    SetMode(name, mode);
    Children(folder);
    folder->ScavengeProperties(/*openOnly=*/false);
    SetMode(name, 0700);
    EXPECT_EQ(Saved(name), "a:cmmt") << name;
  }
}

// The node still stands for the folder that is now `g`, while its old path leads to an empty one.
// That `a` is lacking there is no proof that the item has gone.
TEST_F(StoreUpkeepTest, AnEmptyFolderInItsPlaceSaysNothingOfTheItems) {
  Leave("f", {"a"});
  File("f/a");
  const TNodePtr folder = Node("f");
  const TNode::Store store = TNode::GetExtendedPropertyStore(folder->GetFSInfo(), /*create=*/true);
  RenameOnDisk("f", "g");
  Folder("f");
  folder->ScavengeProperties(/*openOnly=*/false);
  EXPECT_FALSE(store->IsEmpty());
}

// After RemoveSelf neither the graph nor the disk has an `a`, so both tests of ScavengeProperties
// would let the record go. Only the check for records under way keeps it until ArriveAt.
TEST_F(StoreUpkeepTest, NothingIsCleanedWhileARenameIsUnderWay) {
  const TNodePtr node = FileNode("a");
  Comment(node, "text");
  const TRecordsInTransit records(*node);
  RenameOnDisk("a", "b");
  node->RemoveSelf(/*events=*/nullptr);
  Node()->ScavengeProperties(/*openOnly=*/false);
  records.ArriveAt(*Record("b"));
  EXPECT_EQ(Saved(), "b:cmmt");
}

// Between the rename and ArriveAt the node is already called `b` while its records still stand
// under `a`. Reads and edits must go to the old name, and the edit must travel along.
TEST_F(StoreUpkeepTest, RecordsAreReadAndWrittenWhereTheyStandAmidARename) {
  const TNodePtr node = FileNode("a");
  Comment(node, "old");
  const TRecordsInTransit records(*node);
  RenameOnDisk("a", "b");
  node->SetFSInfo(Record("b"), /*keepProviderItem=*/true);
  EXPECT_EQ(CommentOf(node), "old");
  Comment(node, "new");
  records.ArriveAt(*node->GetFSInfo());
  EXPECT_EQ(CommentOf(node), "new");
  EXPECT_EQ(Saved(), "b:cmmt");
}

// A store without records may go with its folder. One with a comment has to outlive it.
TEST_F(StoreUpkeepTest, AFolderThatLeavesTheGraphLeavesOnlyAStoreWithRecordsBehind) {
  const auto outlivesFolder = [&](const std::string& folder, bool withComment) {
    const TNodePtr file = FileNode(folder + "/a");
    // Held weakly, since a strong pointer would itself keep the store alive.
    const std::weak_ptr store =
        file->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
    if (withComment) Comment(file, "text");
    Settle();
    Node(folder)->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr);
    return !store.expired();
  };
  EXPECT_FALSE(outlivesFolder("plain", /*withComment=*/false));
  EXPECT_TRUE(outlivesFolder("commented", /*withComment=*/true));
}

// Both nodes are removed with their properties, but only the file `goes` has left the disk. The
// comment on `stays` is therefore kept.
TEST_F(StoreUpkeepTest, ARemovedNodeTakesItsRecordsOnlyWhenItsItemIsGone) {
  const TNodePtr stays = FileNode("stays");
  const TNodePtr goes = FileNode("goes");
  const TNode::Store store =
      goes->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  std::filesystem::remove(At("goes"));
  // Counted before the removals, so any surplus later belongs to their background work. Without
  // the wait, the check could run before the record has been removed.
  const long holders = store.use_count();
  for (const TNodePtr& node : {stays, goes}) {
    Comment(node, "text");
    node->Remove(/*removeStoreProperties=*/true, /*events=*/nullptr);
  }
  while (store.use_count() > holders) std::this_thread::yield();  // the work holds the store
  EXPECT_EQ(Saved(), "stays:cmmt");
}

// InFile does not wait for the timer, so closing has to write the comment itself. After opening
// again, the comment can come only from what was saved.
TEST_F(StoreUpkeepTest, ClosingTheLibraryCostsNoRecord) {
  Comment(FileNode("f/a"), "text");
  Children(Node("f"));
  Close();
  EXPECT_EQ(InFile("f"), "a:cmmt");
  Open();
  Children(Node("f"));
  EXPECT_EQ(CommentOf(Node("f/a")), "text");
}

}  // namespace
