#include <thread>

#include "events/EventBatch.h"
#include "nodes/providers/ProviderTest.h"

namespace {

using testing::Contains;
using testing::IsEmpty;

class ProviderItems : public ProviderTest {
 protected:
  // Children of the box that the provider knows, but whose nodes have no items.
  TNodePtrs ChildrenWithoutItems(int count) {
    for (int i = 0; i < count; ++i) File("box/" + std::to_string(i));
    const TNodePtr box = InBox();
    Children(box);
    Settle();
    for (int i = 0; i < count; ++i) Provide(ItemAt(std::to_string(i)));
    return box->CopyChildren();
  }
  // A change on the disk. Sizes would not do, since a provider's item tells those.
  void SetModified(const std::string& name, int seconds) const {
    Set(name, kQkURLContentModificationDateKey, ZvDate::with(seconds).get());
  }
};

TEST_F(ProviderItems, AChangedItemIsAnnouncedAndTheSameOneIsNot) {
  OpenWith();
  tamsket::Item item = ItemAt("a");
  Provide(item);
  const TNodePtr node = InBox("a");
  NodeClient client;
  client.Observe(node, kNotifySelf);
  Settle();
  client.Take();

  const TFSInfo::Ptr before = node->GetFSInfo();
  Attach(node, item);
  EXPECT_EQ(node->GetFSInfo(), before);
  EXPECT_THAT(client.Take(), IsEmpty());

  item.state.isDownloading = true;
  Attach(node, item);
  EXPECT_TRUE(node->GetYBItem()->isDownloading());
  EXPECT_FALSE(before->GetYBItem()->isDownloading());
  EXPECT_THAT(client.Take(), Contains(SeenEvent{kEventPropertyChanged, node, prUbiquityStatus}));
}

TEST_F(ProviderItems, TheDomainIsThatOfTheNearestAncestor) {
  OpenWith();
  Folder("box/a/b");
  EXPECT_EQ(InBox("a/b")->GetYBProvider()->value().identifier, "box");
  EXPECT_FALSE(Node()->GetYBProvider());
}

TEST_F(ProviderItems, AReadingThatTookOverTheFormerItemDoesNotBringItBack) {
  OpenWith();
  File("box/a");
  tamsket::Item item = ItemAt("a");
  Provide(item);
  const TNodePtr node = InBox("a");
  SetModified("box/a", 1);
  const TFSInfo::Ptr fresh = Record("box/a");
  node->FetchAdditionalPropertiesForSync(fresh, /*withProvider=*/true);

  item.size = 6;
  Attach(node, item);
  TNodeEventPtrs events;
  node->ReconcileProperties(fresh, events, /*keepProviderItem=*/true);
  EXPECT_EQ(node->GetFSInfo(), fresh);
  EXPECT_EQ(node->GetYBItem()->documentSize(), 6);
}

TEST_F(ProviderItems, AttachingBesideSynchronisationsLosesNeitherSidesChange) {
  OpenWith();
  File("box/a");
  tamsket::Item item = ItemAt("a");
  Provide(item);
  const TNodePtr node = InBox("a");
  std::atomic<bool> isDone = false;
  std::jthread synchronising([&](const std::stop_token& stop) {
    for (int time = 1; time <= 500 && !stop.stop_requested(); ++time) {
      SetModified("box/a", time);
      Sync(node);
      EXPECT_EQ(node->GetFSInfo()->GetModificationDate(), time);
    }
    isDone = true;
  });
  for (int round = 1; !isDone; ++round) {
    item.state.isDownloading = round % 4 < 2;
    item.size = round;
    Attach(node, item);
    ASSERT_EQ(node->GetYBItem()->documentSize(), round);
  }
}

TEST_F(ProviderItems, AttachingBesideARenameAboveBringsNoFormerPathBack) {
  OpenWith();
  File("box/0/inner/a");
  tamsket::Item item = ItemAt("0/inner");
  const TNodePtr file = InBox("0/inner/a");
  const TNodePtr inner = file->GetParent();
  for (int round = 1; round <= 50; ++round) {
    const std::string name = std::to_string(round);
    std::atomic<bool> isAttaching = false;
    std::jthread attaching([&](const std::stop_token& stop) {
      do {
        item.size = item.size.value_or(0) + 1;
        Attach(inner, item);
        if (!isAttaching.exchange(true)) isAttaching.notify_one();
      } while (!stop.stop_requested());
    });
    isAttaching.wait(false);
    ASSERT_EQ(inner->GetParent()->SetNameAndExtension(name, /*setExtensionHidden=*/false,
                                                      /*extensionHidden=*/false, nullptr),
              kStatusOK);
    attaching = {};
    ASSERT_EQ(file->GetFSInfo()->Path().Str(), Path("box/" + name + "/inner/a"));
    ASSERT_EQ(inner->GetYBItem()->documentSize(), item.size);
  }
}

TEST_F(ProviderItems, DetachingClearsTheSubtreeAndStopsItsObservers) {
  OpenWith();
  Provide(ItemAt("a"));
  Provide(ItemAt("a/b"));
  const TNodePtr deep = InBox("a/b");
  const TNodePtr box = InBox();
  const auto observer = ObserveCollection(deep->GetParent());
  ASSERT_EQ(ItemOf(deep), "a/b");

  fProviders->SetDomains({});
  box->DetachYBItemsMetadata();
  EXPECT_EQ(ItemOf(deep), "none");
  EXPECT_EQ(ItemOf(deep->GetParent()), "none");
  EXPECT_FALSE(deep->GetYBProvider());
  EXPECT_FALSE(observer->collection.Get());
}

TEST_F(ProviderItems, DocumentsInAnApplicationsContainerGetTheLibrarysItem) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  tamsket::Item container = ItemAt("app");
  container.isContainer = true;
  container.bundleIdentifier = "org.example.app";
  Provide(container);
  InBox("app");
  TGlobalNodes::OstrelLibrariesContainerNode()->GetFSInfo()->AppContainerYBCollection()->setItems(
      {YBItem::with({.domain = "box", .identifier = "other", .bundleIdentifier = "org.other"}),
       YBItem::with(
           {.domain = "box", .identifier = "library", .bundleIdentifier = "org.example.app"})});
  Provide(ItemAt("app/Documents"));
  Provide(ItemAt("app/documents"));

  EXPECT_EQ(ItemOf(InBox("app/Documents")), "library");
  EXPECT_EQ(ItemOf(InBox("app/documents")), "app/documents");
}

TEST_F(ProviderItems, EveryNodeOfABigBatchGetsItsItem) {
  OpenWith();
  const TNodePtrs children = ChildrenWithoutItems(300);
  InBox()->UpdateYBItemsMetadata(children);
  Settle();
  for (const TNodePtr& child : children) ASSERT_EQ(ItemOf(child), child->Name().Str());
}

TEST_F(ProviderItems, ASilentProviderCostsABatchOneLimit) {
  OpenWith();
  const TNodePtrs children = ChildrenWithoutItems(50);
  const TNodePtr box = InBox();
  SilenceProvider();
  const int fetches = fProviders->fetches;
  box->UpdateYBItemsMetadata(children);
  Settle();
  EXPECT_LE(fProviders->fetches, fetches + 1);
  EXPECT_EQ(ItemOf(children.front()), "none");
}

TEST_F(ProviderItems, AnObservedFolderLeavesTheBatchToItsObserver) {
  OpenWith();
  const TNodePtrs children = ChildrenWithoutItems(2);
  const auto observer = ObserveCollection(InBox());
  InBox()->UpdateYBItemsMetadata(children);
  Settle();
  EXPECT_EQ(observer->updates, 1);
  EXPECT_EQ(ItemOf(children.front()), "none");
}

TEST_F(ProviderItems, AFetchTellsFailureTimeOutAndItemsThatAreNotAttachedApart) {
  OpenWith();
  const std::string localStorage = "com.corvell.Bayline.LocalStorage";
  fProviders->SetDomains({Box(), {.identifier = localStorage, .storagePaths = {Path("local")}}});
  Provide({.domain = localStorage, .identifier = "a", .path = Path("local/a")});
  const auto outcome = [&](const std::string& name) {
    const auto [item, error] = TNode::CopyYBItemFromURLWithTimeout(URL(name).get());
    return item ? "item" : error ? std::to_string(error->code()) : "neither";
  };

  EXPECT_EQ(outcome("box"), "item");
  EXPECT_EQ(outcome("box/unknown"), std::to_string(tamsket::Failure::kNoSuchItem));
  EXPECT_EQ(outcome("local/a"), "neither");
  EXPECT_EQ(outcome("elsewhere"), "neither");
  SilenceProvider();
  EXPECT_EQ(outcome("box"), "100060");
}

TEST_F(ProviderItems, TheCloudSwitchTellsTheObserversOfEachTurnOfARealFolder) {
  OpenWith();
  static auto& observers = *new FakeCloudObservers;
  gCloudObservers = &observers;
  for (const bool observe : {false, true, true, false}) {
    Node()->SetShouldSyncUbiquityAttributes(observe);
    TGlobalNodes::PlacesNode()->SetShouldSyncUbiquityAttributes(observe);
  }
  EXPECT_EQ(observers.switches, 2);
}

TEST_F(ProviderItems, AProvidersItemsHaveItsOwnTrash) {
  OpenWith();
  Folder("box/.Trash/a");
  EXPECT_TRUE(InBox(".Trash/a")->IsInTrash());
  EXPECT_EQ(InBox()->TrashPathForNode(Path("box")), TString(Path("box/.Trash")));
}

}  // namespace
