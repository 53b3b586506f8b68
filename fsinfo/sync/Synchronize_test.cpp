/*
 * Changes items on disk and checks which codes a synchronisation would announce. The usual course
 * is to list a record, change the item, list it again and pass both to Changes, which loads the
 * extra values, compares the two and returns the codes as text. Exact sets show that nothing else
 * is reported; IsSupersetOf is used where a change may bring others along. What a record was asked
 * for before the change matters, since values nobody has loaded are not compared, and
 * LoadEverything stands for a client that asked for all of them.
 */
#include <unistd.h>

#include <functional>

#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/RecordTest.h"
#include "fsinfo/sync/ChildrenFetcher.h"
#include "tests/HomeFolder.h"
#include "tests/SampleAccessList.h"

namespace {

using testing::IsEmpty;
using testing::IsSupersetOf;
using Codes = std::set<std::string>;  // as text, so that a failure can be read

Codes Named(const PropertySet& codes) {
  Codes names;
  for (const Property code : codes) names.insert(TQkURLInfo::PropertyToString(code).Str());
  return names;
}

class SynchronizeTest : public RecordTest {
 protected:
  // The record that a listing of the test's folder gives.
  TFSInfo::Ptr Child(const std::string& name) const {
    // The folder is listed anew at each call, so two calls give two independent records of one
    // item.
    TFSInfoSynchronizer fetcher(Record());
    EXPECT_EQ(fetcher.FetchChildren({}), kStatusOK);
    // Next returns null at the end of the listing, which ends the loop and makes the expectation
    // below fail for a name that is not there.
    TFSInfo::Ptr child;
    while ((child = fetcher.Next()) && child->Name() != Text(name)) continue;
    EXPECT_TRUE(child) << name;
    return child;
  }

  // What a synchronisation of the folder would announce.
  static Codes Changes(const TFSInfo::Ptr& older, const TFSInfo::Ptr& fresh) {
    PropertySet changed;
    if (!older->IsVirtual()) {
      // The fresh record has to load first what the older one had; otherwise the missing values
      // would be reported as changes.
      EXPECT_EQ(fresh->FetchAdditionalProperties(*older, /*withProvider=*/true), kStatusOK);
    }
    const bool hasChanged = older->SynchronizeProperties(*fresh, changed);
    // The result and the set agree here because none of these records has a browser node. The
    // icons follow later and may add codes that the result does not cover.
    EXPECT_EQ(hasChanged, !changed.empty());
    older->SynchronizeIcons(*fresh, changed);
    return Named(changed);
  }
  // Finds the fresh record by the older one's name, so after a rename the other overload is
  // needed.
  Codes Changes(const TFSInfo::Ptr& older) const {
    return Changes(older, Child(older->Name().Str()));
  }

  // As a client does that shows everything.
  static void LoadEverything(const TFSInfo::Ptr& record) {
    // These variables only receive results and are dropped. What counts is that the record keeps
    // the values and its flags for them.
    TRef<IconRef> icon;
    TRef<ZbType*> type;
    TString text;
    bool flag = false;
    record->CopyIconRef(kNoOptions, icon, flag);
    record->FetchVyIcon();
    record->FetchXqSymbol();
    record->GetZbType(type, kNoOptions);
    record->GetKindWithoutPlatform(text, kNoOptions);
    record->GetShortVersion(text, kFetchSynchronously);
    record->FetchAppCategories();
    record->CopyPermissions();
    record->SetExtendedUserAccess();
    record->CopyTagsAndAttributes(/*fetch=*/true);
    record->GetPwItemRef();
    record->GetLastUsedDate(/*fetch=*/true, flag);
    record->FetchSablewickProperties();
  }

  void SetDate(const std::string& name, QkStringRef key, QkAbsoluteTime time) const {
    Set(name, key, ZvDate::with(time).get());
  }
  void SetLabel(const std::string& name, int16_t label) const {
    EXPECT_EQ(Record(name)->SetLabel(label), kStatusOK);
  }
  // Type, creator and flags are written as one block, so a case that is about one of them passes 0
  // for the others.
  void SetLegacy(const std::string& name, uint32_t type, uint32_t creator, uint16_t flags = 0) {
    WayfenInfo info = WayfenInfoWith(type, creator);
    SetWayfenFlags(info, flags);
    Set(name, _kQkURLWayfenInfoKey, ZvData::with(info).get());
  }
  void SetAccessList(const std::string& name, uint16_t groupRights) const {
    const TRef<QkFileSecurity*> security = QkFileSecurity::make();
    security->accessList = ListWithGroupRights(groupRights);
    // A failed ASSERT leaves only this helper, not the test that called it.
    ASSERT_EQ(Files::ApplySecurity(At(name), *security), kNoError);
  }

  const HomeFolder fHome;
};

TEST_F(SynchronizeTest, AnItemThatWasLeftAloneHasNoChanges) {
  // The names vary in what display name and type are made from: no extension, two extensions, a
  // colon, a leading dot, and "caf\xE9", whose last byte is not valid UTF-8 by itself.
  const std::vector<std::string> files = {"plain",    "a.txt",     "a.tar.gz", "a:b",
                                          ".dot",     "é.pdf",     "caf\xE9",  "cron.service",
                                          "file.app", "marked.txt"};
  for (const std::string& name : files) File(name, "text");
  for (const char* name : {"folder", "folder.d", "Tool.app"}) Folder(name);
  MakeLink("link", "a.txt");
  // The link's name has an extension but its target does not exist, so values that need the target
  // cannot be had.
  MakeLink("broken.txt", "nowhere");
  SetLegacy("marked.txt", "TEXT"_4cc, "ttxt"_4cc);
  SetLabel("marked.txt", 2);
  SetAccessList("marked.txt", 4);
  Set("marked.txt", kQkURLHasHiddenExtensionKey);

  for (const auto& entry : std::filesystem::directory_iterator(Path())) {
    const std::string name = entry.path().filename();
    // A record from a listing and one made from the path are filled in different ways, and neither
    // may differ from a later listing.
    for (const TFSInfo::Ptr& older : {Child(name), Record(name)}) {
      EXPECT_THAT(Changes(older), IsEmpty()) << name;
      // The second round repeats the check with the costly values present, which brings in the
      // comparisons that the first round skipped.
      LoadEverything(older);
      EXPECT_THAT(Changes(older), IsEmpty()) << name << ", with everything loaded";
    }
  }
}

TEST_F(SynchronizeTest, AListedRecordFindsEachChangeAndNoOther) {
  const std::string name = "a.txt";
  // Both mode cases start from 0644. With 0640 the owner may still read and write, so only the
  // permissions change; 0444 takes writing away and thus adds prUserAccess.
  const struct {
    std::function<void()> change;
    PropertySet codes;
  } cases[] = {
      {[&] { SetDate(name, kQkURLContentModificationDateKey, 5); }, {prModificationDate}},
      {[&] { SetDate(name, kQkURLCreationDateKey, 5); }, {prCreationDate}},
      {[&] { SetLabel(name, 6); }, {prLabel, prWayfenTagAndAttrs}},
      {[&] { Set(name, kQkURLIsHiddenKey); }, {prIsVisible}},
      {[&] { Set(name, kQkURLHasHiddenExtensionKey); }, {prIsExtensionHidden, prDisplayName}},
      {[&] { SetMode(name, 0640); }, {prPermissions, prIconRef}},
      {[&] { SetMode(name, 0444); }, {prPermissions, prUserAccess, prIconRef}},
      {[&] { SetLegacy(name, "TEXT"_4cc, 0); }, {prType, prIconRef, prIsFullyFormed}},
      {[&] { SetLegacy(name, 0, "ttxt"_4cc); }, {prCreator, prIconRef}},
      {[&] { SetLegacy(name, 0, 0, kWayfenIsStationery); }, {prIsStationery}},
      {[&] { SetLegacy(name, 0, 0, kWayfenHasCustomIcon); }, {prHasCustomIcon, prIconRef}},
      {[&] {
         // Writing also moves the modification date. It is set back to the 1 that the file started
         // with, which leaves the sizes as the only difference.
         Write(name, std::string(100'000, 'x'));
         SetDate(name, kQkURLContentModificationDateKey, 1);
       },
       {prLogicalSize, prPhysicalSize}},
  };
  for (const auto& [change, codes] : cases) {
    // Each case starts from a new file with the same mode and date, so nothing is left over from
    // the case before.
    std::filesystem::remove(Path(name));
    File(name);
    SetMode(name, 0644);
    SetDate(name, kQkURLContentModificationDateKey, 1);
    // Taken after the preparation and before the change, so only the change lies between the two
    // records.
    const TFSInfo::Ptr older = Child(name);
    change();
    EXPECT_EQ(Changes(older), Named(codes));
  }
}

TEST_F(SynchronizeTest, ALockIsFound) {
  File("file");
  const TFSInfo::Ptr older = Child("file");
  Lock("file");
  EXPECT_THAT(Changes(older), IsSupersetOf(Named({prIsLocked, prIconRef})));
}

TEST_F(SynchronizeTest, OneColourForAnotherChangesOnlyTheLabel) {
  File("file");
  SetLabel("file", 6);
  // The label goes from 6 to 4. Neither is 0, so the item was tagged before and after, and
  // prWayfenTagAndAttrs is not added as it is for the first label.
  const TFSInfo::Ptr older = Child("file");
  SetLabel("file", 4);
  EXPECT_EQ(Changes(older), Named({prLabel}));
}

TEST_F(SynchronizeTest, AnAccessListIsComparedOnceItWasAskedFor) {
  File("file");
  SetAccessList("file", 4);
  const TFSInfo::Ptr older = Child("file");
  // Sets kPermissionsFetched. Without it only the mode would be compared, and that is the same
  // before and after.
  older->CopyPermissions();
  SetAccessList("file", 0);  // the mode shows the list's mask, and stays
  EXPECT_EQ(Changes(older), Named({prPermissions, prIconRef}));
}

TEST_F(SynchronizeTest, TagsAreComparedOnceTheyWereAskedFor) {
  File("file");
  const TFSInfo::Ptr older = Child("file");
  older->CopyTagsAndAttributes(/*fetch=*/true);
  const TRef<ZvArray*> tags = ZvArray::with({"Work"_qk});
  // The tags are set through another record, so the older one keeps the list it loaded.
  ASSERT_EQ(Record("file")->SetTagsAndAttributes(tags.get(), /*alreadyEncoded=*/true, 0),
            kStatusOK);
  EXPECT_THAT(Changes(older), IsSupersetOf(Named({prWayfenTagAndAttrs})));
}

// The older record's path leads nowhere by then, so it must not need the disk.
TEST_F(SynchronizeTest, ARenameChangesTheNamesAndWhatTheyDecide) {
  File("a.txt");
  SetAccessList("a.txt", 4);
  // Both records are taken before the rename; they differ only in what they have been asked for.
  // The access list moves along with the file and must not be reported.
  const TFSInfo::Ptr bare = Child("a.txt");
  const TFSInfo::Ptr loaded = Child("a.txt");
  LoadEverything(loaded);
  std::filesystem::rename(Path("a.txt"), Path("a.png"));
  // The type has changed for this record too, but it never told anybody its type, so only the
  // names are news.
  EXPECT_EQ(Changes(bare, Child("a.png")), Named({prName, prDisplayName}));
  EXPECT_EQ(Changes(loaded, Child("a.png")),
            Named({prName, prDisplayName, prZbType, prTypeIdentifier, prKindWithoutPlatform,
                   prIconRef, prXqSymbol}));
}

TEST_F(SynchronizeTest, AReplacedFileHasAnotherIdentifierAndItsOwnMetadataItem) {
  File("file");
  const TFSInfo::Ptr older = Child("file");
  const TRef<PwItemRef> item = older->GetPwItemRef();
  // The new file takes over the old path, so the name is the same and the file number is not.
  std::filesystem::rename(Write("new"), Path("file"));
  const TFSInfo::Ptr fresh = Child("file");
  EXPECT_THAT(Changes(older, fresh), IsSupersetOf(Named({prObjectIdentifier})));
  // The older record had a metadata item, so the fresh one had to load one as well, and it must be
  // that of the new file and not a copy of the older record's.
  EXPECT_TRUE(fresh->CachedPwItem());
  EXPECT_NE(fresh->CachedPwItem(), item);
}

TEST_F(SynchronizeTest, APackageThatWasModifiedMayHaveAnotherSize) {
  Folder("Tool.app");
  Folder("folder");
  const TFSInfo::Ptr package = Child("Tool.app");
  const TFSInfo::Ptr folder = Child("folder");
  for (const char* name : {"Tool.app", "folder"})
    SetDate(name, kQkURLContentModificationDateKey, 5);
  // Both are folders whose own sizes are not compared. The extra codes come from IsPackage alone.
  EXPECT_EQ(Changes(package), Named({prModificationDate, prLogicalSize, prPhysicalSize}));
  EXPECT_EQ(Changes(folder), Named({prModificationDate}));
}

TEST_F(SynchronizeTest, OfABusyFolderOnlyProgressAndItsEndAreNews) {
  constexpr char kProgress[] = "com.corvell.progress.fractionCompleted";
  Folder("copy");
  // This creation date is what marks the folder as being written by an operation.
  SetDate("copy", kQkURLCreationDateKey, kBusyFolderDate);
  SetAttribute("copy", kProgress, "0.25");
  const TFSInfo::Ptr older = Child("copy");
  // Label and date do change, but both records are busy, so the settled values are not compared.
  SetLabel("copy", 2);
  SetDate("copy", kQkURLContentModificationDateKey, 5);
  EXPECT_THAT(Changes(older), IsEmpty());
  SetAttribute("copy", kProgress, "0.5");
  EXPECT_EQ(Changes(older), Named({prInlineProgress}));
  // Another creation date ends the busy state. The older record is still the first one, so the
  // label and date that were held back above are reported now.
  SetDate("copy", kQkURLCreationDateKey, 5);
  EXPECT_THAT(Changes(older), IsSupersetOf(Named({prIsFullyFormed, prCreationDate, prIconRef,
                                                  prLabel, prModificationDate})));
}

TEST_F(SynchronizeTest, ATagTellsItsCountAndColour) {
  const auto tag = [](uint32_t count, int16_t label) {
    return std::make_shared<TFSInfo>("Work", count, label);
  };
  EXPECT_THAT(Changes(tag(1, 2), tag(1, 2)), IsEmpty());
  // The count goes from 1 to 3 and the label from 2 to 4. As neither label is 0, no tag code is
  // added.
  EXPECT_EQ(Changes(tag(1, 2), tag(3, 4)), Named({prTagInstancesCount, prLabel}));
}

TEST_F(SynchronizeTest, AFreshRecordLoadsOnlyWhatTheOlderOneHad) {
  Folder("folder");
  const TFSInfo::Ptr older = Child("folder");
  // The order matters: once LoadEverything has run, the older record cannot go back to its bare
  // state.
  for (const bool isLoaded : {false, true}) {
    if (isLoaded) LoadEverything(older);
    const TFSInfo::Ptr fresh = Child("folder");
    ASSERT_EQ(fresh->FetchAdditionalProperties(*older, /*withProvider=*/false), kStatusOK);
    EXPECT_EQ(bool(fresh->CopyIconRef()), isLoaded);
    EXPECT_EQ(bool(fresh->MetadataRecord()), isLoaded);
    for (const RecordFlag flag : {RecordFlag::kVersionsFetched, RecordFlag::kPermissionsFetched,
                                  RecordFlag::kExtendedAccessFetched, RecordFlag::kTagsFetched})
      EXPECT_EQ(fresh->Has(flag), isLoaded) << static_cast<int>(flag);
  }
  // By now the older record is fully loaded, so there is something to fetch, and a record without
  // a URL cannot do that. With nothing to fetch the result would be kStatusOK.
  EXPECT_EQ(TFSInfo().FetchAdditionalProperties(*older, /*withProvider=*/false), kStatusNoItem);
}

TEST_F(SynchronizeTest, AValueOfTheURLThatWasNeverReadHasNotChanged) {
  Folder("folder");
  const TFSInfo::Ptr asked = Child("folder");
  const TFSInfo::Ptr unasked = Child("folder");
  TRef<ZvObject*> count;
  // The read leaves the count of the empty folder in the cache of this record's URL, where
  // LazySync looks for it.
  QkURLCopyResourcePropertyForKey(asked->ItemURL().get(), kQkURLDirectoryEntryCountKey, count);
  EXPECT_FALSE(asked->LazySync(kQkURLDirectoryEntryCountKey, *Child("folder")));
  // The cached count is 0 and the folder now has one entry, so only the record that was asked sees
  // a change.
  File("folder/new");
  EXPECT_TRUE(asked->LazySync(kQkURLDirectoryEntryCountKey, *Child("folder")));
  EXPECT_FALSE(unasked->LazySync(kQkURLDirectoryEntryCountKey, *Child("folder")));
}

using SynchronizeAsRoot = SynchronizeTest;

TEST_F(SynchronizeAsRoot, AnotherOwnerOrGroupIsFound) {
  if (geteuid() != 0) GTEST_SKIP() << "needs root";
  File("file");
  TFSInfo::Ptr older = Child("file");
  // The group is passed on unchanged, so the owner is the only difference.
  ASSERT_EQ(chown(Path("file").c_str(), 1, older->GetUserGroups()), 0);
  EXPECT_EQ(Changes(older), Named({prOwner, prIconRef}));
  // Listed again so that the new owner is already known and the second change stands alone.
  older = Child("file");
  ASSERT_EQ(chown(Path("file").c_str(), 1, 1), 0);
  EXPECT_EQ(Changes(older), Named({prUserGroups, prIconRef}));
}

}  // namespace
