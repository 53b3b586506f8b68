/*
 * Checks what an iterator shows of a folder: listed at once or later, filtered, in stored order,
 * and after a child was removed. Most tests go through NewNodeIterator, which decides about the
 * listing; the one about stores builds the iterator directly, so that the folder stays unlisted.
 * The last test mounts a real volume and is skipped where that is not possible.
 */
#include "nodes/children/NodeIterator.h"

#include <gmock/gmock.h>

#include <thread>

#include "events/tasks/NodeRequest.h"
#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "platform/lists/SharedFileList.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

using NodeIteratorTest = GraphTest;

TEST_F(NodeIteratorTest, WithoutARequestTheFolderIsListedFirst) {
  File("a");
  File(".hidden");
  const auto visible = Node()->NewNodeIterator(nullptr, kIterateVisibleOnly);
  EXPECT_TRUE(visible->IsPopulated());
  EXPECT_EQ(visible->First(), Node("a"));
  EXPECT_FALSE(visible->Next());
  // The filter held for that iterator alone; the hidden file is a child of the folder all the
  // same.
  EXPECT_THAT(Children(Node()), UnorderedElementsAre("a", ".hidden"));
  EXPECT_FALSE(Node("a")->NewNodeIterator(nullptr, kNoOptions));
}

TEST_F(NodeIteratorTest, WithARequestItShowsWhatIsKnownAndTheListingFollows) {
  // This makes the node for one file without listing the folder. The other file exists on the disk
  // only, hence a count of 1 now and of 2 after the listing.
  const TNodePtr known = FileNode("known");
  File("unknown");
  const TNodePtr folder = Node();
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  // While this block holds the queue, the listing cannot begin.
  folder->GetVolumeInfo()->GetSynchingRuvoQueue()->sync([&] {
    const auto iterator = folder->NewNodeIterator(request->AsHandle(), kNoOptions);
    EXPECT_FALSE(iterator->IsPopulated());
    EXPECT_EQ(iterator->Count(), 1u);
  });
  Settle();
  EXPECT_TRUE(folder->IsPopulated());
  EXPECT_EQ(folder->CopyChildren().size(), 2u);
}

TEST_F(NodeIteratorTest, ARemovedChildIsPassedOverButKeepsItsIndex) {
  File("a");
  File("b");
  const auto iterator = Node()->NewNodeIterator(nullptr, kNoOptions);
  const TNodePtr first = iterator->First();
  first->RemoveSelf(nullptr);
  // First goes back to position 0, passes over the removed child there and answers the one at
  // index 1. With two children, index 2 is beyond the end.
  EXPECT_EQ(iterator->First(), iterator->AtIndex(1));
  EXPECT_EQ(iterator->AtIndex(0), first);
  EXPECT_FALSE(iterator->AtIndex(2));
}

TEST_F(NodeIteratorTest, AStoredOrderGoesByIndexAndThenByName) {
  const TNodePtr places = TNode::GetPlacesNode();
  ASSERT_TRUE(TNode::GetPlacesFileList());
  Children(places);
  TNodePtr proxy;
  // Each entry is inserted at index 0 and pushes the former ones back: "b", then "c", "b", then
  // "a", "c", "b".
  for (const char* name : {"b", "c", "a"})
    ASSERT_EQ(places->CreateNewVirtualChildProxy(FolderNode(name), 0, proxy, nullptr), kStatusOK);
  Settle();
  Sync(places);
  Names names = Children(places);
  // Only the front is compared, since the list may hold other entries behind these three.
  names.resize(3);
  EXPECT_THAT(names, ElementsAre("a", "c", "b"));

  // With the same index everywhere, the names decide.
  for (const TNodePtr& child : places->CopyChildren()) child->GetFSInfo()->SetIndex(0);
  EXPECT_TRUE(std::ranges::is_sorted(Children(places)));
}

TEST_F(NodeIteratorTest, TheFavouritesShowTheCloudDriveOnlyOnRequest) {
  const TNodePtr places = TNode::GetPlacesNode();
  const TRef<XjSharedFileListRef> list = TNode::GetPlacesFileList();
  // This property is what sets the entry apart as the cloud drive's; its name and place in the
  // list play no part.
  const TRef<ZvMutableDictionary*> mark = ZvMutableDictionary::withCapacity(1);
  mark->setObject(kQkBooleanTrue, kXjSharedFileListItemUserIsOstrel);
  Folder("drive");
  ASSERT_TRUE(XjSharedFileListInsertItemURL(list.get(), kXjSharedFileListItemLast, "Drive"_qk,
                                            URL("drive").get(), mark.get()));
  Settle();
  Sync(places);
  // Compared as a difference, because the number of other favourites is not known here.
  EXPECT_EQ(places->NewNodeIterator(nullptr, kIterateCloudDriveEntry)->Count(),
            places->NewNodeIterator(nullptr, kNoOptions)->Count() + 1);
}

TEST_F(NodeIteratorTest, OffTheMainThreadTheStoresOfAnUnlistedFolderAreOpened) {
  const TNodePtr child = FileNode("folder/a");
  // The look-up afterwards does not create a store, so it finds one only if the iterator has
  // opened it.
  const auto opensStore = [&] {
    const TNodeIterator iterator(child->GetParent(), {.opensStores = true});
    return child->GetExtendedPropertyStore(/*create=*/false, /*forIconPosition=*/false) != nullptr;
  };
  // The main thread has to go first: a store that the other thread had opened would be found here
  // too.
  EXPECT_FALSE(opensStore());
  // Joined at once, because the thread uses the locals of this test.
  std::jthread([&] { EXPECT_TRUE(opensStore()); }).join();
}

using NodeIteratorAsRoot = GraphTest;

TEST_F(NodeIteratorAsRoot, AVolumeThatIsNotToBeBrowsedIsHiddenInTheSuperRoot) {
  // The mark is noted under /run, which must be this process's own.
  if (!gMountsArePrivate || mount("memory", "/run", "tmpfs", 0, "") != 0) GTEST_SKIP();
  Folder("hidden");
  Close();  // `mount` notes the mark only after the kernel has announced the volume
  Settle();
  ASSERT_TRUE(MountedVolume::Run("mount -t tmpfs -o x-gvfs-hide memory " + At("hidden")));
  Open();
  const TNodePtr volume = Node("hidden");
  const auto isListed = [&](NodeRequestOptions options) {
    const auto iterator = TNode::GetSuperRootNode()->NewNodeIterator(nullptr, options);
    // The walk ends at the volume, or with an empty node once the children run out.
    TNodePtr child = iterator->First();
    while (child && child != volume) child = iterator->Next();
    return static_cast<bool>(child);
  };
  // Shows that the volume is there at all, so that its absence below is due to the mark.
  EXPECT_TRUE(isListed(kNoOptions));
  EXPECT_FALSE(isListed(kIterateVisibleOnly));
  // MNT_DETACH takes the volume out of the tree even if something still has it open.
  umount2(At("hidden").c_str(), MNT_DETACH);
}

}  // namespace
