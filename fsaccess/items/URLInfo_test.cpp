/*
 * Checks what a record tells of its item: its kind, names, parent, size and cached properties, and
 * the error numbers it gives when it cannot be bound or has no usable path. Most tests make an
 * item on the disk, take a record of it, and compare the answers. Some change the item or bind the
 * record again in between, to show which answers follow the item and which stay with the record.
 */
#include "foundation/LegacyReferences.h"
#include "fsaccess/items/ItemTest.h"
#include "platform/formats/PropertyList.h"

namespace {

class URLInfoTest : public ItemTest {
 protected:
  // The file's whole content is the description as a binary property list, from which the record
  // is expected to take its answers.
  Ptr Placeholder(const std::string& name, TRef<ZvDictionary*> description) {
    const TRef<ZvData*> data = QkPropertyListWrite(description.get(), QkPropertyListFormat::Binary);
    return File(name, {data->bytes().begin(), data->bytes().end()});
  }
};

TEST_F(URLInfoTest, AnEmptyRecordKnowsNothing) {
  TQkURLInfo empty;
  EXPECT_EQ(empty.FetchProperties(true), -8060);
  EXPECT_EQ(empty.Name(), "");
  EXPECT_EQ(empty.PathAsCStr(), nullptr);
  EXPECT_FALSE(empty.IsDirectory());
  EXPECT_EQ(empty.Initialize(static_cast<const char*>(nullptr)), -8072);
  EXPECT_EQ(empty.Initialize("relative"), -8058);
  EXPECT_EQ(empty.Initialize(Path("missing").c_str()), -43);
  EXPECT_EQ(empty.GetModificationDate(), 0);
  EXPECT_EQ(TQkURLInfo::GetDateProperty(empty.URL(), kQkURLCreationDateKey), -3061152000.0);
}

TEST_F(URLInfoTest, TellsWhatAnItemIsAndNeverWhatALinkLeadsTo) {
  const Ptr file = File(".file", "12345");
  EXPECT_TRUE(file->IsRegularFile() && file->IsReadable() && file->IsWritable());
  EXPECT_FALSE(file->IsVisible() || file->IsExecutable() || file->IsDirectory());
  EXPECT_EQ(file->GetNumericalProperty(kQkURLFileSizeKey), 5);
  EXPECT_EQ(file->GetInode(), StatusOf(".file").inode);
  EXPECT_TRUE(file->UserIsOwner());

  const Ptr package = Folder("a.app");
  EXPECT_TRUE(package->IsDirectory() && package->IsPackage() && package->IsApplication());
  EXPECT_FALSE(package->IsHardlink());
  MakeLink("link", "a.app");
  // The slash at the end would make the system follow the link, yet the record still has to
  // describe the link itself.
  EXPECT_TRUE(Item("link/")->IsSymbolicLink());
  EXPECT_FALSE(Item("link/")->IsDirectory());
}

TEST_F(URLInfoTest, NoNameLeadsAnywhereButToAChild) {
  File("a/b");
  for (const TString& name : NamesThatAreNone())
    EXPECT_EQ(Unbound()->Initialize(Item().get(), name, true), -8058) << name.Str();
  // The same parent accepts a proper name, so the failures above come from the names alone.
  EXPECT_EQ(Unbound()->Initialize(Item().get(), "a", true), 0);
}

TEST_F(URLInfoTest, ARecordThatIsBoundAgainForgetsItsFormerItem) {
  const Ptr record = Folder("folder.app");
  record->SetIsInPackage(true);
  // Asks for the path before the record is bound again, so that a path kept from the folder would
  // show below.
  ASSERT_NE(record->PathAsCStr(), nullptr);
  ASSERT_EQ(record->Initialize(File("file")->URL(), false, false), 0);
  EXPECT_EQ(record->Name(), "file");
  EXPECT_EQ(record->Path(), Text(Path("file")));
  EXPECT_FALSE(record->IsDirectory() || record->IsPackage());
  // This was set by the caller and not read from the item, so it outlasts the new binding.
  EXPECT_TRUE(record->IsInPackage());
}

TEST_F(URLInfoTest, ABasicFetchIsCompletedWhenMoreIsAsked) {
  File("a");
  // The record is bound to this very URL, so the checks below can look at what has been cached on
  // it.
  const TRef<ZvURL*> url = ZvURL::fileURL(Text(Path("a")).Held(), false);
  TQkURLInfo record;
  ASSERT_EQ(record.Initialize(url.get(), true, false), 0);
  EXPECT_EQ(TQkURLInfo::CachedBooleanProperty(url.get(), kQkURLIsReadableKey), 0);
  EXPECT_TRUE(record.IsReadable());
  // 0 means that nothing is cached. Otherwise 0x100 says that the value is known and the lowest
  // bit holds it, so 0x101 is true and 0x100 is false. Nobody asked whether the file is
  // executable: the question about reading fetched that too.
  EXPECT_EQ(TQkURLInfo::CachedBooleanProperty(url.get(), kQkURLIsReadableKey), 0x101);
  EXPECT_EQ(TQkURLInfo::CachedBooleanProperty(url.get(), kQkURLIsExecutableKey), 0x100);
}

TEST_F(URLInfoTest, TheDisplayNameLeavesOutAHiddenExtension) {
  EXPECT_EQ(File("Report.txt")->DisplayName(), "Report.txt");
  Set("Report.txt", kQkURLHasHiddenExtensionKey);
  const Ptr report = Item("Report.txt");
  EXPECT_EQ(report->DisplayName(), "Report");
  // The extension stays hidden under the new name, so "Other.txt" shows as "Other".
  report->SetName("Other.txt");
  EXPECT_EQ(report->DisplayName(), "Other");
  TQkURLInfo::SetShowAllExtensions(true);
  EXPECT_EQ(Item("Report.txt")->DisplayName(), "Report.txt");
  // The setting belongs to the whole class and not to a record, so it has to be put back for the
  // tests that follow.
  TQkURLInfo::SetShowAllExtensions(false);
  EXPECT_EQ(Folder("a:b")->DisplayName(), "a/b");
}

TEST_F(URLInfoTest, ACloudPlaceholderStandsForItsItem) {
  const Ptr photos =
      Placeholder(".Photos.wyrf",
                  ZvDictionary::with({{kQkURLNameKey, "Photos"_qk},
                                      {kQkURLFileResourceTypeKey, kQkURLFileResourceTypeDirectory},
                                      {kQkURLTotalFileSizeKey, ZvNumber::with(int64_t{77})}}));
  // The file's own name begins with a dot, but the item counts as visible because the name in its
  // description, "Photos", does not.
  EXPECT_TRUE(photos->IsFault() && photos->IsVisible() && photos->IsPromisedFolder());
  EXPECT_EQ(photos->LogicalName(), "Photos");
  EXPECT_EQ(photos->SablewickLogicalSize(), 77);
  EXPECT_FALSE(
      Placeholder("..a.wyrf", ZvDictionary::with({{kQkURLNameKey, ".a"_qk}}))->IsVisible());
  // The form of the name is not enough: this content is no description, so the file is an ordinary
  // one.
  EXPECT_FALSE(File(".plain.wyrf", "text")->IsFault());
}

TEST_F(URLInfoTest, FindsItsParentUpToTheRootOfTheVolume) {
  Ptr parent;
  ASSERT_EQ(File("a")->GetParent(parent), 0);
  EXPECT_EQ(*parent, *Item());
  // `parent` still holds the folder found above, so null shows that the call has cleared it and
  // that a root is no error.
  EXPECT_EQ(Item("/")->GetParent(parent), 0);
  EXPECT_EQ(parent, nullptr);
}

TEST_F(URLInfoTest, HasNoPathOf1024Bytes) {
  // With its closing zero, a path of 1023 bytes fills 1024. One byte more and there is no C
  // string, and what needs one fails with the same -8060 as an empty record.
  EXPECT_NE(Item(FolderOfLength(1023))->PathAsCStr(), nullptr);
  const Ptr tooLong = Item(FolderOfLength(1024));
  EXPECT_EQ(tooLong->PathAsCStr(), nullptr);
  Ptr out = Unbound();
  EXPECT_EQ(tooLong->Delete(true, true), -8060);
  EXPECT_EQ(tooLong->DeleteDeep(true, true), -8060);
  EXPECT_EQ(tooLong->MoveAndRenameTo(Item(), nullptr, out), -8060);
}

TEST_F(URLInfoTest, CopiesSkipWhatIsTooLargeUnreadableOrUnfinished) {
  File("a", std::string(900, 'x'));
  SetAttribute("a", Files::kResourceForkName, std::string(200, 'y'));
  EXPECT_FALSE(Item("a")->ShouldSkip(0, true));
  // The resource fork counts: 900 + 200 = 1100 bytes, which is just within this limit but over the
  // 1000 below. A limit of 0 is none.
  EXPECT_FALSE(Item("a")->ShouldSkip(1100, true));
  EXPECT_TRUE(Item("a")->ShouldSkip(1000, false));
  // Leaves the owner only the right to write, so the file cannot be read.
  SetMode("a", 0200);
  EXPECT_TRUE(Item("a")->ShouldSkip(0, true));

  Ptr lock;
  const TString name = "lock";
  ASSERT_EQ(Item()->CreateLockFile(Item("a"), &name, Mode(0644).get(), false, lock, true), 0);
  EXPECT_TRUE(lock->ShouldSkip(0, false));
  // Nothing else changes between the two checks: within a package the unfinished file is no longer
  // skipped.
  lock->SetIsInPackage(true);
  EXPECT_FALSE(lock->ShouldSkip(0, false));
}

TEST_F(URLInfoTest, IsBoundByALegacyReferenceThatHasFollowedItsItem) {
  FSRef reference;
  ASSERT_TRUE(FSRefFromQkURL(File("a")->URL(), &reference));
  std::filesystem::rename(Path("a"), Path("b"));
  TQkURLInfo record;
  ASSERT_EQ(record.Initialize(reference), 0);
  EXPECT_EQ(record.Name(), "b");
  std::filesystem::remove(Path("b"));
  // A reference whose item is gone fails in the same way as one that was never filled.
  EXPECT_EQ(record.Initialize(reference), -8058);
  EXPECT_EQ(record.Initialize(FSRef{}), -8058);
}

TEST_F(URLInfoTest, NamesPropertyCodes) {
  EXPECT_EQ(TQkURLInfo::PropertyToString("pnam"_4cc), "prName (<private>)");
  EXPECT_EQ(TQkURLInfo::PropertyToString("logS"_4cc), "prObsoleteCachedLogicalSize (<private>)");
  // A code without a name is shown as the bytes of its letters, "z" being 0x7a.
  EXPECT_EQ(TQkURLInfo::PropertyToString("zzzz"_4cc), "0x7a7a7a7a (<private>)");
}

}  // namespace
