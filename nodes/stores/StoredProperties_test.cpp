// Where a node's records go, and what a store takes.
#include "nodes/globals/GlobalNodes.h"
#include "nodes/properties/PropertyTest.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/metadata/MetadataItem.h"
#include "tamsket/PropertyStore.h"

namespace {

using testing::ElementsAre;

constexpr Property kViewSettings = "bwsp"_4cc;

// The helpers write through the node, as PropertyTest does, but read the comment in the metadata
// from the platform's item. A copy that was not made therefore shows up.
class StoredPropertiesTest : public PropertyTest {
 protected:
  static int32_t Place(const TNodePtr& node) {
    return Put(node, prIconSpatialLocation, Point{1, 2});
  }
  static int32_t PutBytes(const TNodePtr& node, uint32_t count) {
    std::vector<uint8_t> bytes(count, 7);
    return Put(node, kViewSettings, Blob{count, count, bytes.data()});
  }
  // "none" means that the attribute is missing, which an empty comment would not give.
  static std::string CommentInMetadata(const TNodePtr& node) {
    const TRef<ZvObject*> text = PwItemCopyAttribute(node->PwItem().get(), kPwItemWayfenComment);
    return text ? text->description() : "none";
  }
};

// The last one has the ending of a burn folder but is a file, so its records stay with the parent.
// The ending alone does not decide.
TEST_F(StoredPropertiesTest, RecordsStandInTheParentsStoreUnderTheItemsName) {
  for (const TNodePtr& node : {FileNode("a"), FolderNode("f"), FileNode("file.ybbf")}) {
    EXPECT_EQ(Comment(node, "text"), kStatusOK);
    EXPECT_EQ(Place(node), kStatusOK);
  }
  EXPECT_EQ(Saved(), "a:Iloc a:cmmt f:Iloc f:cmmt file.ybbf:Iloc file.ybbf:cmmt");
  // The folder's own comment must not be in its own store.
  EXPECT_EQ(Saved("f"), "");
}

// The comment goes under `.` in the folder's own store, while the position stays in the parent's
// under the folder's name. The home folder keeps its comment in the same way.
TEST_F(StoredPropertiesTest, SomeFoldersKeepAllButTheirPositionThemselves) {
  const TNodePtr burnFolder = FolderNode("disc.ybbf");
  Comment(burnFolder, "text");
  Place(burnFolder);
  Comment(TGlobalNodes::HomeNode(), "mine");
  EXPECT_EQ(Saved(), "disc.ybbf:Iloc");
  EXPECT_EQ(Saved("disc.ybbf"), ".:cmmt");
  EXPECT_EQ(Saved(fHome.Path()), ".:cmmt");
}

// Reading, writing and removing give the same status. RemovePropertyValue turns only
// kStatusNothingChanged into success, so this one gets through.
TEST_F(StoredPropertiesTest, AVirtualNodeHasNoStore) {
  const TNodePtr places = TGlobalNodes::PlacesNode();
  EXPECT_EQ(Comment(places, "text"), kStatusNoStore);
  EXPECT_EQ(Get<TString>(places, prWayfenComment).second, kStatusNoStore);
  EXPECT_EQ(places->RemovePropertyValue(prWayfenComment), kStatusNoStore);
}

// Read with InFile after the timer, because Saved would flush by itself and hide a missing
// request.
TEST_F(StoredPropertiesTest, AWriteIsSavedWithoutAnybodyAsking) {
  Comment(FileNode("a"), "text");
  AwaitFlushTimer();
  EXPECT_EQ(InFile(), "a:cmmt");
}

// The second write and the second removal succeed but change nothing, so each pair gives one
// announcement. Announced tells only what has come since it was last asked.
TEST_F(StoredPropertiesTest, OnlyAChangeIsAnnounced) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Place(node), kStatusOK);
  EXPECT_THAT(Announced(), ElementsAre(prIconSpatialLocation));
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(node->RemovePropertyValue(prIconSpatialLocation), kStatusOK);
  EXPECT_THAT(Announced(), ElementsAre(prIconSpatialLocation));
  EXPECT_EQ(Get<Point>(node, prIconSpatialLocation).second, kStatusNoProperty);
}

// Tries both limits from either side: 1501 bytes and 751 characters are refused, 1500 and 750 are
// taken.
TEST_F(StoredPropertiesTest, WhatTheFileCouldNotHoldIsRefused) {
  // 255 bytes is the longest file name that common file systems allow. The name is part of each
  // record, so this makes the accepted ones as large as they get.
  const std::string name(255, 'n');
  const TNodePtr node = FileNode(name);
  const TString longest = std::string(750, 'c');
  const TString tooLong = longest + "c";
  EXPECT_EQ(PutBytes(node, 1501), kStatusValueTooLarge);
  EXPECT_EQ(Comment(node, tooLong), kStatusValueTooLarge);
  // A platform string is measured like a TString.
  EXPECT_EQ(Put(node, prWayfenComment, TRef<QkStringRef>(tooLong.Held())), kStatusValueTooLarge);
  // A refused value must not leave a part of itself or an empty record.
  EXPECT_EQ(Saved(), "");

  EXPECT_EQ(PutBytes(node, 1500), kStatusOK);
  EXPECT_EQ(Comment(node, longest), kStatusOK);
  EXPECT_EQ(Saved(), name + ":bwsp " + name + ":cmmt");
}

// Removing the comment has to take the attribute away, not just empty it.
TEST_F(StoredPropertiesTest, TheCommentIsInTheItemsMetadataToo) {
  const TNodePtr node = FileNode("a");
  Comment(node, "text");
  EXPECT_EQ(CommentInMetadata(node), "text");
  node->RemovePropertyValue(prWayfenComment);
  EXPECT_EQ(CommentInMetadata(node), "none");
}

// The status goes from 0 to loaded, then to loaded with changes. A read that finds no store does
// not open one, and a write with kDontMarkStoreDirty opens it but leaves nothing to save.
TEST_F(StoredPropertiesTest, TheStatusTellsWhetherTheStoreIsLoadedAndHasChanges) {
  const TNodePtr node = FileNode("f/a");
  EXPECT_EQ(ValueOf<int32_t>(node, prVKStoreStatus), 0);
  EXPECT_EQ(Get<int64_t>(node, prCachedLogicalSize).second, kStatusNoStore);
  EXPECT_EQ(Put(node, kViewSettings, true, kDontMarkStoreDirty), kStatusOK);
  EXPECT_EQ(ValueOf<int32_t>(node, prVKStoreStatus), kVKStoreIsLoaded);
  EXPECT_EQ(Saved("f"), "");

  // The volume has just flushed, so the next one waits.
  EXPECT_EQ(Put(node, prVKStoreStatus, kVKStoreHasChanges), kStatusOK);
  EXPECT_EQ(ValueOf<int32_t>(node, prVKStoreStatus), kVKStoreIsLoaded | kVKStoreHasChanges);
  // The settings written earlier without a mark are saved too, once the store as a whole counts as
  // changed.
  EXPECT_EQ(Saved("f"), "a:bwsp");
}

// Three of the four cases: off the main thread without the option, on the main thread with it, and
// off the main thread with it. Only the last may open the store.
TEST_F(StoredPropertiesTest, StoresAreOpenedAheadOnlyWhenAskedForAndOffTheMainThread) {
  const TNodePtr node = FileNode("f/a");
  OffMainThread([&] { node->OpenVKStoreIfPossible(); });
  TContext::sOpenVKStoreOnEnumeration = true;
  node->OpenVKStoreIfPossible();
  EXPECT_EQ(ValueOf<int32_t>(node, prVKStoreStatus), 0);
  OffMainThread([&] { node->OpenVKStoreIfPossible(); });
  EXPECT_EQ(ValueOf<int32_t>(node, prVKStoreStatus), kVKStoreIsLoaded);
}

// The first copy takes the records under its own name, the burn folder under `.`. Both also have
// to pass the comment on to the metadata of the new item.
TEST_F(StoredPropertiesTest, CopiedRecordsBecomeTheNodesOwn) {
  const TNodePtr source = FileNode("a");
  Comment(source, "text");
  const auto storeOf = [](const TNodePtr& node) {
    return node->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  };
  for (const TNodePtr& copy : {FileNode("f/b"), FolderNode("disc.ybbf")}) {
    copy->CopyProperties(storeOf(source)->CopyPropertiesForName("a", /*skipIconPositions=*/true),
                         storeOf(copy));
    EXPECT_EQ(CommentOf(copy), "text");
    EXPECT_EQ(CommentInMetadata(copy), "text");
  }
}

// After the mapping, children of `two/target` read and write the records of `one/source`. The
// target's own comment lands in `one`, the parent of the mapped folder, but still under the name
// `target`.
TEST_F(StoredPropertiesTest, AMappedFolderUsesTheStoreOfTheOtherAndNeverCleansIt) {
  Comment(FileNode("one/source/a"), "text");
  Comment(FileNode("one/source/only here"), "text");
  const TNodePtr child = FileNode("two/target/a");
  EXPECT_EQ(TNode::NodeMapVKStore(Node("two/target"), Node("one/source")), kStatusOK);
  EXPECT_EQ(CommentOf(child), "text");

  Comment(Node("two/target"), "text");
  // `only here` has neither a node nor a file in `two/target`. A cleaning that judged by this
  // folder would delete a comment that belongs to the other.
  Node("two/target")->ScavengeProperties(/*openOnly=*/false);
  EXPECT_EQ(Saved("one"), "target:cmmt");
  EXPECT_EQ(Saved("one/source"), "a:cmmt only here:cmmt");
}

// The node still belongs to the folder that was moved to `g`. The write is refused rather than put
// into the store of the new `f`, where another `a` could pick it up.
TEST_F(StoredPropertiesTest, AFolderThatTookAnothersPlaceDoesNotGetItsRecords) {
  const TNodePtr node = FileNode("f/a");
  RenameOnDisk("f", "g");
  Folder("f");
  EXPECT_EQ(Comment(node, "text"), kStatusNoStore);
  EXPECT_EQ(Saved("f"), "");
}

}  // namespace
