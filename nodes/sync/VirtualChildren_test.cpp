#include "nodes/sync/VirtualChildren.h"

#include "events/EventBatch.h"
#include "events/tasks/ExternalSources.h"
#include "nodes/providers/ProviderTest.h"
#include "platform/lists/SharedFileList.h"

namespace {

using Kind = FSInfoVirtualType;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

class VirtualChildren : public ProviderTest {
 protected:
  // One that nobody observes, so that it changes only when the test synchronises it.
  static TNodePtr Container(Kind kind) {
    return TNode::CreateNode({}, std::make_shared<TFSInfo>(kind));
  }
  static Names NamesOf(const std::vector<TFSInfo::Ptr>& records) {
    Names names;
    for (const TFSInfo::Ptr& record : records) names.push_back(record->Name().Str());
    return names;
  }

  // The sidebar's tags become these, of which those in capitals are pinned.
  static TRef<XjSharedFileListRef> SetTags(const Names& names) {
    const TRef<XjSharedFileListRef> list = TNode::GetProjectsFileList();
    XjSharedFileListRemoveAllItems(list.get());
    TRef<XjSharedFileListItemRef> last;
    for (const std::string& name : names) {
      last = TNode::CreateTagNode(list.get(), Text(name), /*label=*/0, last.get(), /*visible=*/true,
                                  /*pinned=*/std::isupper(name[0]));
    }
    return list;
  }
};

TEST_F(VirtualChildren, TheEntriesOfAListKeepTheirNodesAndFollowItsOrder) {
  Open();
  const TRef<XjSharedFileListRef> list = SetTags({"c", "a", "b"});
  const TNodePtr tags = Container(Kind::Tag);
  ASSERT_THAT(Children(tags), ElementsAre("c", "a", "b"));
  const TNodePtr kept = tags->FindChildButDontSynchronize(Text("b"));

  XjSharedFileListItemRemove(list.get(), XjSharedFileListCopySnapshot(list.get())->items[0].get());
  Sync(tags);
  EXPECT_THAT(Children(tags), ElementsAre("a", "b"));
  EXPECT_EQ(tags->FindChildButDontSynchronize(Text("b")), kept);
  EXPECT_EQ(kept->GetFSInfo()->GetIndex(), 1);
}

TEST_F(VirtualChildren, AmongManyEventsTheChangesOfTheTagListItselfBecomeOne) {
  Open();
  SetTags({});
  const TNodePtr tags = Container(Kind::Tag);
  Children(tags);
  const auto changesWith = [&](const Names& names) {
    SetTags(names);
    TNodeEventPtrs events;
    tags->HandleSync(kSyncPopulate, events);
    std::vector<Property> changes;
    for (const TNodeEventPtrs::Entry& event : events.Entries()) {
      if (event.kind == kEventPropertyChanged) changes.push_back(event.property);
    }
    return changes;
  };
  EXPECT_THAT(changesWith({"a"}), ElementsAre(prChildCount));
  EXPECT_THAT(changesWith({"b", "c", "d", "e"}), ElementsAre(prHideInWayfenSidebar));
}

TEST_F(VirtualChildren, OnlySoManyTagsAreShownBesideThePinnedOnes) {
  Open();
  sMaxUnpinnedTagCount = 2;
  SetTags({"A", "b", "C", "d", "e", "F"});
  std::vector<TFSInfo::Ptr> tags;
  ASSERT_EQ(FetchVirtualChildren(*Container(Kind::Tag), tags), kStatusOK);
  std::erase_if(tags, [](const TFSInfo::Ptr& tag) { return tag->GetTagShowInSidebar(); });
  EXPECT_THAT(NamesOf(tags), ElementsAre("e"));
}

TEST_F(VirtualChildren, ATagOfTheSidebarThatIsInUseIsListedOnceWithItsCount) {
  Open();
  SetTags({"Red", "Old"});
  Sync(TNode::GetProjectsNode());
  Settle();
  TagRecords inUse;
  for (const char* name : {"red", "new"})
    inUse[Text(name)] = std::make_shared<TFSInfo>(Text(name), /*count=*/5, /*label=*/0);

  const std::vector<TFSInfo::Ptr> all = MergeWithSidebarTags(inUse);
  ASSERT_THAT(NamesOf(all), ElementsAre("new", "Old", "Red"));
  EXPECT_EQ(all[1]->GetTagCount(), 0u);
  EXPECT_EQ(all[2]->GetTagCount(), 5u);
}

TEST_F(VirtualChildren, WithoutObserversTheContainersOfTheirItemsArePopulatedAndEmpty) {
  Open();
  for (const Kind kind : {Kind::ProviderDomains, Kind::MediaDevices, Kind::AllCloudLibraries}) {
    const TNodePtr container = Container(kind);
    EXPECT_THAT(Children(container), IsEmpty());
    EXPECT_TRUE(container->IsPopulated());
    EXPECT_FALSE(container->Has(NodeFlag::kListingFailed));
  }
}

TEST_F(VirtualChildren, DomainsComeWithTheirObserversFirstUpdateAndGoWithALaterOne) {
  OpenWith();
  gCloudObservers = new FakeCloudObservers;
  const TNodePtr container = Container(Kind::ProviderDomains);
  const auto observer = std::make_shared<FakeProvidersObserver>();
  observer->isKnown = false;
  container->GetExternalRegistration().ExchangeProvidersObserver(observer);
  observer->domains.Set({YBProviderDomain::with(Box())});
  Sync(container);
  EXPECT_EQ(container->GetChildrenCount(), 0);
  EXPECT_FALSE(observer->isSynched);

  observer->isKnown = true;
  Sync(container);
  EXPECT_EQ(container->GetChildrenCount(), 1);
  EXPECT_TRUE(observer->isSynched);

  const TNodePtr storage = InBox();
  ASSERT_NE(ItemOf(storage), "none");
  fProviders->SetDomains({});
  observer->domains.Set({});
  Sync(container);
  EXPECT_EQ(container->GetChildrenCount(), 0);
  EXPECT_EQ(ItemOf(storage), "none");
}

TEST_F(VirtualChildren, ADeviceIsKnownByItsIdentifierWhateverItsName) {
  Open();
  const TNodePtr container = Container(Kind::MediaDevices);
  const auto observer = std::make_shared<FakeDevicesObserver>();
  container->GetExternalRegistration().ExchangeChorviaObserver(observer);
  observer->devices.Set({DruvDevice::with({"1", "Phone"})});
  Sync(container);
  const TNodePtr first = container->CopyChildren().at(0);

  observer->devices.Set({DruvDevice::with({"2", "Phone"}), DruvDevice::with({"1", "Mine"})});
  Sync(container);
  EXPECT_THAT(Children(container), UnorderedElementsAre("Mine", "Phone"));
  EXPECT_EQ(first->Name(), Text("Mine"));
}

TEST_F(VirtualChildren, LibrariesLeadToTheirFoldersAndAreCompleteWhenTheirCollectionIs) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  const TNodePtr container = Container(Kind::AllCloudLibraries);
  const auto observer = ObserveCollection(container);
  observer->hasReported = false;
  Sync(container);
  EXPECT_FALSE(container->IsPopulated());

  Provide(ItemAt("notes"));
  observer->items.Set({YBItem::with(ItemAt("notes"))});
  observer->hasReported = true;
  Sync(container);
  EXPECT_TRUE(container->IsPopulated());
  ASSERT_EQ(container->GetChildrenCount(), 1);
  EXPECT_EQ(container->CopyChildren()[0]->GetAliasTarget(), Node("box/notes"));

  observer->items.Set({});
  Sync(container);
  EXPECT_EQ(container->GetChildrenCount(), 0);
}

TEST_F(VirtualChildren, EveryAccountButTheMainOneHasAContainerOfLibraries) {
  OpenWith(SourceMode::Legacy);
  fDrive->SetAccounts({{.identifier = "me", .root = Path("box")},
                       {.identifier = "work", .isDataSeparated = true, .root = Path("work")}});
  std::vector<TFSInfo::Ptr> accounts;
  ASSERT_EQ(FetchVirtualChildren(*Container(Kind::AllCloudAccounts), accounts), kStatusOK);
  ASSERT_EQ(accounts.size(), 1u);
  EXPECT_EQ(accounts[0]->AccountIdentifier(), Text("work"));
}

}  // namespace
