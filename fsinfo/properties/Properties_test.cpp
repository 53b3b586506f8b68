// What the properties of real items mean. PropertyTable_test.cpp goes through every code.
#include "foundation/StoreNames.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordTest.h"
#include "fsinfo/WayfenUpdate.h"
#include "tests/InterceptedCalls.h"

namespace {

using enum RecordFlag;

class PropertiesTest : public RecordTest {
 protected:
  void SetLegacyBytes(const std::string& name, const WayfenInfo& bytes) {
    ASSERT_EQ(UpdateWayfenInfo(*Record(name), [&](WayfenInfo& info) { info = bytes; }), kStatusOK);
  }
};

TEST_F(PropertiesTest, ValuesAreGuessesUntilTheRecordIsFetched) {
  File("file", "12345");
  const TFSInfo::Ptr record = NeverFetched("file");
  EXPECT_EQ(Get<int64_t>(record, prLogicalSize), std::pair(kSizeUnknown, kStatusNotFetched));
  EXPECT_EQ(Get<double>(record, prModificationDate), std::pair(kMissingDate, kStatusNotFetched));
  EXPECT_EQ(Get<int64_t>(record, prDataForkPhysicalSize), std::pair(kSizeUnknown, kStatusOK));
  EXPECT_EQ(Get<bool>(record, prIsFileShare).second, kStatusNoProperty);

  record->FetchProperties(false);
  EXPECT_EQ(ValueOf<int64_t>(record, prLogicalSize), 5);
  EXPECT_EQ(Get<TString>(record, prDisplayName), std::pair(TString("file"), kStatusNotFetched));
  record->FetchProperties(true);
  EXPECT_EQ(ValueOf<TString>(record, prDisplayName), "file");
}

TEST_F(PropertiesTest, ARecordKeepsItsValuesWhenItChangesItsItem) {
  File("file");
  const TFSInfo::Ptr record = Listed("file");
  const uint16_t mode = record->GetMode();
  ASSERT_EQ(Put<int16_t>(record, prPermissions, 0700), kStatusOK);
  ASSERT_EQ(Put(record, prIsStationery, true), kStatusOK);
  EXPECT_EQ(record->GetMode(), mode);
  EXPECT_FALSE(ValueOf<bool>(record, prIsStationery));
}

TEST_F(PropertiesTest, AFolderHasTheSizesThatItWasGiven) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  EXPECT_EQ(Get<int64_t>(folder, prPhysicalSize), std::pair(kSizeUnknown, kStatusNotFetched));
  EXPECT_TRUE(folder->Has(kSizesWanted));

  folder->SetFolderSizeRecord(TFolderSizeRecord{10, 4096, 3, 2});
  EXPECT_FALSE(folder->FolderStats());
  folder->Set(kSizesKnown);
  EXPECT_EQ(ValueOf<int64_t>(folder, prLogicalSize), 10);
  EXPECT_EQ(ValueOf<int64_t>(folder, prPhysicalSize), 4096);
  EXPECT_EQ(ValueOf<int64_t>(folder, prDeepItemCount), 3);
  EXPECT_EQ(ValueOf<int64_t>(folder, prDeepVisibleItemCount), 2);
  EXPECT_TRUE(folder->TakeFolderSizeRecord());
  EXPECT_EQ(ValueOf<int64_t>(folder, prDeepItemCount), kSizeUnknown);
}

TEST_F(PropertiesTest, CountsTheChildrenThatAUserWouldCount) {
  for (const char* name :
       {"a", "b/inside", ".hidden", "marked", kStoreFileName, kStoreDraftName, ".localized"})
    File(name);
  Set("marked", kQkURLIsHiddenKey);
  ASSERT_EQ(mkfifo(At("pipe").c_str(), 0600), 0);
  EXPECT_EQ(ValueOf<int64_t>(Record(), prChildCount), 4);
  EXPECT_EQ(Get<int64_t>(Record(), prChildCount, kCountVisibleOnly).first, 2);

  SetMode("b", 0300);
  EXPECT_EQ(ValueOf<int64_t>(Record("b"), prChildCount), kSizeUnavailable);
  EXPECT_TRUE(Record("b")->IsDropBox());
}

TEST_F(PropertiesTest, SpaceIsAGuessUntilItWasCalculated) {
  const TFSInfo::Volume volume = TFSVolumeInfo::GetVolumeInfoFor(URL().get());
  EXPECT_EQ(Get<int64_t>(Record(), prCapacity, kNoOptions, volume).second, kStatusNotFetched);
  volume->RecalculateFreeSpaceAndCapacity(/*withReclaimable=*/false);
  EXPECT_EQ(Get<int64_t>(Record(), prCapacity, kNoOptions, volume),
            std::pair(static_cast<int64_t>(std::filesystem::space(At("")).capacity), kStatusOK));
}

// -- The legacy information

TEST_F(PropertiesTest, SettingOneCodeKeepsTheOtherThatTheDiskHas) {
  File("file");
  SetLegacyBytes("file", WayfenInfoWith("TEXT"_4cc, "maks"_4cc));
  EXPECT_EQ(Put<uint32_t>(NeverFetched("file"), prType, "PICT"_4cc), kStatusOK);
  EXPECT_EQ(Record("file")->GetWayfenInfo(), WayfenInfoWith("PICT"_4cc, "maks"_4cc));
  EXPECT_EQ(Put(NeverFetched("file"), prCreator, uint32_t{0}), kStatusOK);
  EXPECT_EQ(Record("file")->GetWayfenInfo(), WayfenInfoWith("PICT"_4cc, 0));
}

TEST_F(PropertiesTest, SettingACodeLeavesTheWindowOfAFolderAlone) {
  const WayfenInfo window = {1, 2, 3, 4, 5, 6, 7, 8};
  Folder("folder");
  SetLegacyBytes("folder", window);
  Put<uint32_t>(Record("folder"), prType, "TEXT"_4cc);
  EXPECT_EQ(Record("folder")->GetWayfenInfo(), window);
}

TEST_F(PropertiesTest, LegacyInformationThatCannotBeReadIsNotOverwritten) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  File("file");
  SetLegacyBytes("file", WayfenInfoWith("TEXT"_4cc, "maks"_4cc));
  const TFSInfo::Ptr record = Record("file");
  InterceptCalls(
      {SYS_lgetxattr, SYS_getxattr, SYS_fgetxattr}, [] { return EIO; },
      [&] {
        EXPECT_EQ(Put(record, prIsStationery, true), kStatusIOError);
        EXPECT_EQ(Put<uint32_t>(record, prType, "PICT"_4cc), kStatusIOError);
        EXPECT_EQ(Put<int16_t>(record, prLabel, 2), kStatusIOError);
      });
  EXPECT_EQ(Record("file")->GetWayfenInfo(), WayfenInfoWith("TEXT"_4cc, "maks"_4cc));
}

TEST_F(PropertiesTest, AnOldFolderTellsItsViewAndLocation) {
  Folder("folder");
  EXPECT_EQ(Record("folder")->GetOldLocation(), (Point{-1, -1}));

  const std::tuple<uint16_t, uint16_t, int16_t> cases[] = {
      {0x0200, 0x2800, 1}, {0x0040, 0x2800, 2}, {0, 0x0800, 3}, {0, 0x2800, 4}, {0, 0x2000, 5}};
  for (const auto& [view, extendedFlags, style] : cases) {
    WayfenInfo info = {};
    SetWayfenFlags(info, kWayfenIsInited);
    WayfenField<Point, 10>::Set(info, {30, 40});
    WayfenField<uint16_t, 14>::Set(info, view);
    WayfenField<uint16_t, 24>::Set(info, extendedFlags);
    SetLegacyBytes("folder", info);
    EXPECT_EQ(ValueOf<int16_t>(Record("folder"), prOldViewStyle), style);
  }
  EXPECT_EQ(Record("folder")->GetOldLocation(), (Point{30, 40}));
}

// -- Rights

TEST_F(PropertiesTest, SettingTheGroupDoesNotBringBackAnOldMode) {
  const TFSInfo::Ptr record = FileRecord("file");
  SetMode("file", 0600);
  constexpr uint32_t kGroupOfOthers = 4711;
  EXPECT_EQ(record->SetUserGroups(kGroupOfOthers), kStatusAccessDenied);
  EXPECT_EQ(ModeOf("file"), 0600u);
}

TEST_F(PropertiesTest, SettersReportAnItemThatIsGone) {
  File("file.txt");
  const TFSInfo::Ptr record = NeverFetched("file.txt");
  std::filesystem::remove(At("file.txt"));
  EXPECT_EQ(record->SetOwner(1), kStatusNotFound);
  EXPECT_EQ(record->SetModeDetails(0600), kStatusNotFound);
  EXPECT_EQ(Put(record, prIsExtensionHidden, true), kStatusNotFound);
}

TEST_F(PropertiesTest, SettersLeaveAloneAnItemThatTookThePlaceOfTheirs) {
  File("file");
  const TFSInfo::Ptr records[] = {Record("file"), Listed("file")};
  std::filesystem::rename(At("file"), At("moved"));
  Folder("file");
  SetMode("file", 0700);
  for (const TFSInfo::Ptr& record : records) {
    EXPECT_EQ(record->SetModeDetails(0777), kStatusNotFound);
    EXPECT_EQ(Put<uint32_t>(record, prType, "TEXT"_4cc), kStatusNotFound);
  }
  EXPECT_EQ(ModeOf("file"), 0700u);
  EXPECT_EQ(Record("file")->GetWayfenInfo(), WayfenInfo());
}

TEST_F(PropertiesTest, ADirectoryEntryCanUndoMarksThatItDoesNotKnow) {
  File("a.txt");
  for (const QkStringRef key :
       {kQkURLIsHiddenKey, kQkURLHasHiddenExtensionKey, kQkURLIsUserImmutableKey})
    Set("a.txt", key);
  EXPECT_EQ(Put(NeverFetched("a.txt"), prIsLocked, false), kStatusOK);
  EXPECT_EQ(Put(NeverFetched("a.txt"), prIsVisible, true), kStatusOK);
  EXPECT_EQ(Put(NeverFetched("a.txt"), prIsExtensionHidden, false), kStatusOK);
  EXPECT_EQ(Record("a.txt")->Flags() & (kVisible | kExtensionHidden | kUserLocked), kVisible);
}

TEST_F(PropertiesTest, OnlyAFolderIsAskedForItsExtendedAccess) {
  EXPECT_TRUE(FileRecord("file")->HasExtendedUserAccess());

  const TFSInfo::Ptr folder = FolderRecord("folder");
  EXPECT_FALSE(folder->HasExtendedUserAccess());
  EXPECT_FALSE(folder->SetExtendedUserAccess());
  SetMode("folder", 0500);
  EXPECT_TRUE(folder->SetExtendedUserAccess());
  EXPECT_TRUE(folder->HasExtendedUserAccess());
  EXPECT_FALSE(folder->Has(kCanAddFiles));
}

TEST_F(PropertiesTest, AFailedCheckGrantsNoAccess) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  std::filesystem::remove(At("folder"));
  folder->SetExtendedUserAccess();
  EXPECT_FALSE(folder->Flags().HasAny(kExtendedAccessFlags));
}

// -- Questions

TEST_F(PropertiesTest, AnswersManyQuestionsAtOnce) {
  constexpr NodeAttributes kOfAll = kNodeIsVisible | kNodeIsOwnedByUser | kNodeIsFullyFormed;
  constexpr NodeAttributes kAll = ~NodeAttributes{0};
  EXPECT_EQ(FileRecord("file")->InfoIs(kAll), kOfAll);
  EXPECT_EQ(Record("file")->InfoIs(kNodeIsVisible | kNodeIsAlias), kNodeIsVisible);
  EXPECT_EQ(FolderRecord("Tool.app")->InfoIs(kAll),
            kOfAll | kNodeIsContainer | kNodeIsPackage | kNodeIsApplication);
  EXPECT_EQ(LinkRecord("link", ".")->InfoIs(kAll),
            kOfAll | kNodeIsContainer | kNodeOpensAsFolder | kNodeIsAlias | kNodeIsSymLink);
  EXPECT_EQ(TFSInfo(FSInfoVirtualType::AllCloudAccounts).InfoIs(kAll),
            kNodeIsVisible | kNodeIsFullyFormed | kNodeIsVirtual | kNodeIsContainer |
                kNodeOpensAsFolder | kNodeIsCloudContainer);
}

TEST_F(PropertiesTest, AFolderThatIsCompleteLosesItsBusyDate) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  folder->SetIsIncomplete(true);
  EXPECT_FALSE(folder->InfoIs(kNodeIsFullyFormed));

  Set("folder", kQkURLCreationDateKey, TQkURLInfo::GetMagicBusyCreationDate());
  EXPECT_EQ(folder->SetIsIncomplete(false), kStatusOK);
  EXPECT_EQ(Record("folder")->GetCreationDate(), kZeroCreationDate);

  std::filesystem::remove(At("folder"));
  EXPECT_EQ(folder->SetIsIncomplete(false), kStatusNotFound);
}

}  // namespace
