#include "nodes/providers/ProviderTest.h"

namespace {

using Collections = ProviderTest;
using Key = tamsket::CollectionKey;

std::optional<Key> KeyOf(const TRef<YBItemCollection*>& collection) {
  return collection ? std::optional(collection->value()) : std::nullopt;
}

TEST_F(Collections, EachKindOfFolderHasItsOwn) {
  OpenWith();
  Provide(ItemAt("a"));
  Provide(ItemAt("a/.Trash"));
  Folder("box/.Trash");
  Folder("box/unknown");
  const auto keyOf = [](const TNodePtr& node) {
    return KeyOf(node->YBItemsCollection(node->GetYBItem().get()));
  };

  EXPECT_EQ(keyOf(InBox("a")), (Key{Key::Kind::FolderItem, "box", "a"}));
  EXPECT_EQ(keyOf(InBox(".Trash")), (Key{Key::Kind::Trash, "box"}));
  EXPECT_EQ(keyOf(InBox("a/.Trash")), (Key{Key::Kind::FolderItem, "box", "a/.Trash"}));
  EXPECT_EQ(keyOf(InBox("unknown")), std::nullopt);
  EXPECT_EQ(KeyOf(TNode::NodeForDomainAndItemID("box", "")->YBItemsCollection(nullptr)),
            (Key{Key::Kind::Root, "box"}));
  EXPECT_FALSE(InBox("unknown")->YBItemsCollectionFromURL());
}

TEST_F(Collections, TheMainCloudDriveHasOneForAFolderWithoutAnItem) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  EXPECT_EQ(KeyOf(FolderNode("box/a")->YBItemsCollectionFromURL()),
            (Key{Key::Kind::FolderPath, "box", Path("box/a")}));
}

TEST_F(Collections, ARestartFetchesTheItemAgainAlsoFromTheSyncQueue) {
  OpenWith();
  Provide(ItemAt("a"));
  const TNodePtr folder = InBox("a");
  const int fetches = fProviders->fetches;
  folder->RestartCollections(/*recursive=*/false);
  EXPECT_EQ(fProviders->fetches, fetches) << "it was never observed";

  const auto observer = ObserveCollection(folder);
  tamsket::Item item = ItemAt("a");
  item.size = 7;
  Provide(item);
  folder->GetVolumeInfo()->GetSynchingRuvoQueue()->sync(
      [&] { folder->RestartCollections(/*recursive=*/false); });
  EXPECT_EQ(folder->GetYBItem()->documentSize(), 7);
  EXPECT_EQ(KeyOf(observer->collection.Get()), (Key{Key::Kind::FolderItem, "box", "a"}));
}

TEST_F(Collections, ARecursiveRestartPassesOverFoldersThatNoClientObserves) {
  OpenWith();
  for (const char* name : {"a", "a/b"}) Provide(ItemAt(name));
  NodeClient client;
  client.Observe(InBox("a/b"));
  const auto unobserved = ObserveCollection(InBox("a"));
  const auto observed = ObserveCollection(InBox("a/b"));
  const TRef<YBItemCollection*> before = unobserved->collection.Get();

  InBox("a")->RestartCollections(/*recursive=*/true);
  EXPECT_EQ(unobserved->collection.Get(), before);
  EXPECT_EQ(KeyOf(observed->collection.Get()), (Key{Key::Kind::FolderItem, "box", "a/b"}));
}

TEST_F(Collections, ARestartThatTimesOutClearsTheItemAndLeavesTheObserverStopped) {
  OpenWith();
  Provide(ItemAt("a"));
  const TNodePtr folder = InBox("a");
  const auto observer = ObserveCollection(folder);
  SilenceProvider();
  folder->RestartObservingCollection();
  EXPECT_EQ(ItemOf(folder), "none");
  EXPECT_FALSE(observer->collection.Get());
}

}  // namespace
