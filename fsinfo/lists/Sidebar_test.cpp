#include <filesystem>

#include "fsinfo/RecordTest.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/SidebarLists.h"
#include "platform/icons/ItemIcons.h"
#include "platform/lists/LiveList.h"
#include "platform/system/ComputerName.h"
#include "tests/FileSizeLimit.h"
#include "tests/HomeFolder.h"

namespace {

using enum RecordFlag;
using Kind = FSInfoVirtualType;

class SidebarTest : public RecordTest {
 protected:
  using Item = TRef<XjSharedFileListItemRef>;
  using Properties = std::initializer_list<std::pair<QkStringRef, TRef<ZvObject*>>>;

  Item Insert(const TRef<QkURLRef>& url, Properties properties = {}, QkStringRef name = nullptr) {
    return XjSharedFileListInsertItemURL(fList.get(), nullptr, name, url.get(),
                                         ZvDictionary::with(properties).get());
  }
  Item Insert(QkStringRef url, Properties properties = {}) {
    return Insert(ZvURL::withString(url), properties, "Name"_qk);
  }
  Item Favourite(const std::string& name = "folder") {
    Folder(name);
    return Insert(URL(name));
  }
  Item Tag(Properties properties) { return Insert("x-corvell-wayfentag:Name"_qk, properties); }

  static TFSInfo::Ptr Entry(const Item& item, Kind kind = Kind::Places) {
    return std::make_shared<TFSInfo>(kind, item.get());
  }
  static PropertySet Changes(const TFSInfo::Ptr& older, const TFSInfo::Ptr& newer) {
    PropertySet changed;
    older->SynchronizeSidebar(*newer, changed);
    return changed;
  }

  HomeFolder fHome;
  const TRef<XjSharedFileListRef> fList = XjSharedFileListCreate(kXjSharedFileListFavoriteItems);
};

TEST_F(SidebarTest, AnEntryIsAnAliasOfItsTarget) {
  const Item item = Favourite("Project.ybbf");
  const TFSInfo::Ptr entry = Entry(item);
  EXPECT_EQ(entry->Name(), "Project.ybbf");
  EXPECT_TRUE(entry->IsAlias() && entry->Has(kVisible) && entry->Has(kTargetIsContainer));
  EXPECT_FALSE(entry->IsVolumeRoot() || entry->IsContainer() || entry->Has(kIconProvisional));
  EXPECT_TRUE(entry->IsBurnFolder());
  EXPECT_EQ(entry->GetFileListItem()->CopyIconRef(), SystemIcon(kGenericFolderIcon));
  EXPECT_EQ(ValueOf<TRef<ZvObject*>>(entry, prSFLItem).get(), item.get());

  File("notes.txt");
  const TFSInfo::Ptr file = Entry(Insert(URL("notes.txt")));
  EXPECT_FALSE(file->Has(kTargetIsContainer) || file->IsBurnFolder());
  EXPECT_TRUE(Entry(Insert(URL("notes.txt")), Kind::PublishedFolders)->Has(kTargetIsContainer));
  EXPECT_TRUE(Entry(Insert("file:///"_qk))->IsVolumeRoot());
}

TEST_F(SidebarTest, FindsATargetThatWasRenamed) {
  const Item item = Favourite("old");
  const TFileListItem entry(item.get(), Kind::Places, /*hasSpecialIdentifier=*/false);
  std::filesystem::rename(At("old"), At("new"));
  EXPECT_EQ(TFileListItem::OriginalPath(item.get()).Str(), At("old"));
  EXPECT_TRUE(QkEqual(TFileListItem::BookmarkURL(item.get()).get(), URL("old").get()));
  EXPECT_TRUE(
      QkEqual(entry.ResolvedURLFromSharedFileListItem(kNoOptions).value.get(), URL("new").get()));
  std::filesystem::remove(At("new"));
  EXPECT_EQ(entry.ResolvedURLFromSharedFileListItem(kNoOptions).error, kStatusNotFound);
}

TEST_F(SidebarTest, SpecialEntriesHaveKindsAndNamesOfTheirOwn) {
  const struct {
    ZvString* identifier;
    Kind kind;
    TString name;
    bool isVolume;  // what the list says of the target is not read
  } cases[] = {
      {kXjSharedFileListItemIsNetwork, Kind::NetworkNearby, "Name", false},
      {kXjSharedFileListItemIsRemoteDisc, Kind::NetworkRemoteDisk, "Remote Disc", true},
      {kXjSharedFileListItemIsMeetingRoom, Kind::PeerSharing, "Meeting Room", false},
      {kXjSharedFileListItemIsComputer, Kind::Computer, VhDynamicStoreCopyComputerName(), false},
  };
  for (const auto& each : cases) {
    const TFSInfo::Ptr entry =
        Entry(Insert("file:///"_qk, {{kXjSharedFileListSpecialItemIdentifier, each.identifier}}));
    EXPECT_EQ(entry->VirtualType(), each.kind);
    EXPECT_EQ(entry->Name(), each.name);
    EXPECT_EQ(entry->IsVolumeRoot(), each.isVolume) << each.name.Str();
    EXPECT_TRUE(entry->Has(kTargetIsContainer)) << each.name.Str();
    EXPECT_EQ(entry->CopyIconRef() == SystemIcon(kComputerIcon), each.kind == Kind::Computer);
  }
}

TEST_F(SidebarTest, CloudEntriesAreFoldersWhateverTheListSays) {
  const std::pair<ZvString*, Property> cases[] = {
      {kXjSharedFileListItemUserIsOstrel, prIsOstrelInSidebar},
      {kXjSharedFileListItemIsOstrelLibrary, prIsOstrelLibraryInSidebar},
      {kXjSharedFileListItemUserIsDataSeparatedOstrel, prIsDataSeparatedOstrelInSidebar},
  };
  for (const auto& [key, code] : cases) {
    const TFSInfo::Ptr entry = Entry(
        Insert("x-corvell-wayfen:ostrel"_qk,
               {{key, kQkBooleanTrue},
                {kXjSharedFileListItemTargetIsVolume, kQkBooleanTrue},
                {kXjSharedFileListSpecialItemIdentifier, kXjSharedFileListItemIsOstrelDrive}}));
    EXPECT_TRUE(ValueOf<bool>(entry, code));
    EXPECT_TRUE(entry->Has(kTargetIsContainer) && !entry->IsVolumeRoot());
    EXPECT_EQ(entry->Name(), code == prIsDataSeparatedOstrelInSidebar ? "?" : "Name");
    EXPECT_FALSE(ValueOf<bool>(Entry(Insert("x:y"_qk, {{key, ZvNumber::with(1)}})), code));
  }
}

TEST_F(SidebarTest, AProvidersEntryIsHiddenByAKeyOfItsOwn) {
  const Item item =
      Insert("x-wayfen-provider:a"_qk, {{kXjSharedFileListItemIsBayline, kQkBooleanTrue},
                                        {kXjSharedFileListItemHidden, kQkBooleanTrue},
                                        {kXjSharedFileListItemBundleID, "org.a"_qk}});
  const TFSInfo::Ptr entry = Entry(item);
  EXPECT_TRUE(entry->Has(kTargetIsProvider) && entry->Has(kTargetIsContainer));
  EXPECT_TRUE(entry->Has(kVisible));
  EXPECT_EQ(entry->GetFileListItem()->BundleID(), "org.a");

  EXPECT_EQ(Put(entry, prHideInWayfenSidebar, true), kStatusOK);
  EXPECT_FALSE(Entry(item)->Has(kVisible));
  EXPECT_TRUE(Entry(Insert("x-wayfen-Chorvia:7"_qk))->Has(kTargetIsMediaDevice));
}

TEST_F(SidebarTest, WhatTheUserHidStaysHiddenWhenItsVolumeComesBack) {
  const Item item = Favourite();
  const auto showsAgainAfter = [&](bool hidden, NodeRequestOptions options) {
    EXPECT_EQ(Put(Entry(item), prHideInWayfenSidebar, hidden, options), kStatusOK);
    EXPECT_EQ(ValueOf<bool>(Entry(item), prHideInWayfenSidebar), hidden);
    return Entry(item)->GetFileListItem()->ShouldShowOnReappearance();
  };
  EXPECT_FALSE(showsAgainAfter(/*hidden=*/true, kNoOptions));
  EXPECT_TRUE(showsAgainAfter(/*hidden=*/false, kNoOptions));
  EXPECT_TRUE(showsAgainAfter(/*hidden=*/true, kForVolumeChange));
}

// Between two writes, others would take the entry for one that an unmount hid, and show it again.
TEST_F(SidebarTest, HidingIsOneChangeOfTheList) {
  const TFSInfo::Ptr entry = Entry(Favourite());
  const uint32_t seed = XjSharedFileListCopySnapshot(fList.get())->seed;
  EXPECT_EQ(Put(entry, prHideInWayfenSidebar, true), kStatusOK);
  EXPECT_EQ(XjSharedFileListCopySnapshot(fList.get())->seed, seed + 1);
}

TEST_F(SidebarTest, AnyValueButFalseHidesAnEntryAndOnlyFalseShowsATag) {
  EXPECT_FALSE(Entry(Tag({}))->IsHiddenInSidebar());
  EXPECT_TRUE(Entry(Tag({{kXjSharedFileListItemHidden, ZvNumber::with(0)}}))->IsHiddenInSidebar());
  EXPECT_FALSE(Entry(Tag({}), Kind::Tag)->Has(kVisible));

  const Item item = Tag({{kXjSharedFileListItemHidden, kQkBooleanFalse}});
  EXPECT_TRUE(Entry(item, Kind::Tag)->Has(kVisible));
  EXPECT_EQ(Put(Entry(item, Kind::Tag), prIsVisible, false), kStatusOK);
  EXPECT_FALSE(Entry(item, Kind::Tag)->Has(kVisible));
}

TEST_F(SidebarTest, APinnedTagAlwaysShows) {
  const Item item = Tag({{kXjSharedFileListItemHidden, kQkBooleanFalse}});
  const auto tag = [&] { return Entry(item, Kind::Tag); };
  EXPECT_TRUE(ValueOf<bool>(tag(), prTagShowsInSidebar));
  EXPECT_EQ(Put(tag(), prTagShowsInSidebar, false), kStatusOK);
  EXPECT_FALSE(ValueOf<bool>(tag(), prTagShowsInSidebar));

  EXPECT_EQ(Put(tag(), prLockedInSidebar, true), kStatusOK);
  EXPECT_TRUE(ValueOf<bool>(tag(), prLockedInSidebar));
  EXPECT_TRUE(ValueOf<bool>(tag(), prTagShowsInSidebar));
  EXPECT_FALSE(tag()->IsLockedInSidebar());
}

TEST_F(SidebarTest, TheLastOfTwoQuickChangesHolds) {
  const Item item = Favourite();
  const TFSInfo::Ptr entry = Entry(item);
  EXPECT_EQ(Put(entry, prLockedInSidebar, true), kStatusOK);
  EXPECT_TRUE(ValueOf<bool>(Entry(item), prLockedInSidebar));
  EXPECT_EQ(Put(entry, prLockedInSidebar, false), kStatusOK);
  EXPECT_FALSE(ValueOf<bool>(Entry(item), prLockedInSidebar));
}

TEST_F(SidebarTest, AFailedWriteIsReportedAndLeavesTheOldValue) {
  const Item item = Tag({{kXjSharedFileListItemHidden, kQkBooleanFalse}});
  const TFSInfo::Ptr tag = Entry(item, Kind::Tag);
  std::vector<int32_t> statuses;
  {
    const FileSizeLimit fullDisk(10);
    statuses = {Put(tag, prHideInWayfenSidebar, true), Put(tag, prLockedInSidebar, true),
                Put(tag, prTagShowsInSidebar, false), Put(tag, prIsVisible, false)};
  }
  EXPECT_EQ(statuses, std::vector(4, kStatusFileTooLarge));
  EXPECT_FALSE(tag->IsHiddenInSidebar());
  EXPECT_TRUE(tag->Has(kVisible));
  EXPECT_TRUE(Entry(item, Kind::Tag)->GetTagShowInSidebar());
}

TEST_F(SidebarTest, ARecordThatIsNoEntryHasNoSidebarState) {
  const TFSInfo::Ptr record = FolderRecord("Disc.ybbf");
  EXPECT_EQ(Get<bool>(record, prHideInWayfenSidebar).second, kStatusNoProperty);
  EXPECT_EQ(Get<bool>(record, prLockedInSidebar).second, kStatusNoProperty);
  EXPECT_EQ(Get<bool>(record, prTagShowsInSidebar).second, kStatusNoProperty);
  EXPECT_EQ(Get<TRef<ZvObject*>>(record, prSFLItem).second, kStatusNoValue);
  EXPECT_EQ(Put(record, prHideInWayfenSidebar, true), kStatusOK);
  EXPECT_EQ(Put(record, prLockedInSidebar, true), kStatusNoItem);
  record->SetIndex(3);
  EXPECT_EQ(record->GetIndex(), -1);
  EXPECT_FALSE(record->IsIndexSorted());
  EXPECT_TRUE(record->IsBurnFolder());
}

TEST_F(SidebarTest, ReportsWhatChangedInTheList) {
  const Item item = Favourite();
  const TFSInfo::Ptr older = Entry(item);
  EXPECT_EQ(Changes(older, Entry(item)), PropertySet());
  EXPECT_EQ(Changes(older, Record()), PropertySet({prHideInWayfenSidebar, prTagShowsInSidebar}));

  const TFSInfo::Ptr moved = Entry(item);
  moved->SetIndex(2);
  EXPECT_EQ(Changes(older, moved), PropertySet({prHideInWayfenSidebar}));

  Put(older, prLockedInSidebar, true);
  EXPECT_EQ(Changes(older, Entry(item)), PropertySet({prLockedInSidebar}));
  Put(Entry(item), prHideInWayfenSidebar, true);
  EXPECT_EQ(Changes(older, Entry(item)), PropertySet({prLockedInSidebar, prHideInWayfenSidebar}));
}

TEST_F(SidebarTest, ReportsWhatOthersChangedOfATag) {
  const Item item = Tag({{kXjSharedFileListItemHidden, kQkBooleanFalse},
                         {kXjSharedTagFileListItemLabel, ZvNumber::with(2)}});
  const TFSInfo::Ptr older = Entry(item, Kind::Tag);
  const TFSInfo::Ptr other = Entry(item, Kind::Tag);
  EXPECT_EQ(Put(other, prLabel, int16_t{6}), kStatusOK);
  EXPECT_EQ(Put(other, prTagShowsInSidebar, false), kStatusOK);
  EXPECT_EQ(other->GetLabel(), 6);
  EXPECT_FALSE(other->GetTagShowInSidebar());

  PropertySet changed;
  older->SynchronizeProperties(*Entry(item, Kind::Tag), changed);
  EXPECT_EQ(changed, PropertySet({prLabel, prTagShowsInSidebar}));
}

TEST_F(SidebarTest, AContainerFindsTheListOfItsKind) {
  SetPlacesListRef(fList.get());
  EXPECT_EQ(TFSInfo(Kind::Places).CopyXjSharedFileListRef(), fList);
  EXPECT_FALSE(TFSInfo(Kind::SavedSearches).CopyXjSharedFileListRef());
  SetPlacesListRef(nullptr);
  EXPECT_FALSE(TFSInfo(Kind::Places).CopyXjSharedFileListRef());
}

}  // namespace
