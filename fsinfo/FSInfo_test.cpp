#include "fsinfo/FSInfo.h"

#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/RecordTest.h"
#include "fsinfo/VirtualKinds.h"

namespace {

using enum RecordFlag;
using Kind = FSInfoVirtualType;
using FSInfoTest = RecordTest;

TEST_F(FSInfoTest, BindsOnlyToFilesFoldersAndSymlinks) {
  ASSERT_EQ(mkfifo(At("pipe").c_str(), 0600), 0);
  const TFSInfo::Ptr folder = Record();
  TFSInfo record;
  EXPECT_EQ(record.Initialize(At("pipe").c_str()), kStatusNotFound);
  EXPECT_EQ(record.Initialize(At("missing").c_str()), kStatusNotFound);
  EXPECT_EQ(record.Initialize(nullptr, "a"), kStatusNoValue);
  for (const TString& name : NamesThatAreNone())
    EXPECT_EQ(record.Initialize(folder.get(), name), kStatusNoItem);
}

TEST_F(FSInfoTest, ForgetsItsEarlierItemWhenBoundAgain) {
  const TFSInfo::Ptr record = LinkRecord("link", "nowhere");
  record->Store(&CloudPart::promisedName, "promise");
  File("file");
  ASSERT_EQ(record->Initialize(At("file").c_str()), kStatusOK);
  EXPECT_EQ(record->Flags(), Record("file")->Flags());
  EXPECT_FALSE(record->HasPart<CloudPart>());
}

TEST_F(FSInfoTest, DoesNotBindToADeletedItemThatAnOldURLRemembers) {
  File("file");
  const TFSInfo::Ptr listed = Listed("file");
  std::filesystem::remove(At("file"));
  EXPECT_EQ(TFSInfo().initialize(listed->QkURL().get(), XjProperties::Fetch), kStatusNotFound);
}

TEST_F(FSInfoTest, KeepsNamesThatAreNotUtf8) {
  const std::string name = "caf\xE9:.txt";
  File(name);
  for (const TFSInfo::Ptr& record : {Record(name), Listed(name), NeverFetched(name)}) {
    EXPECT_EQ(record->Name().Utf8(), name);
    EXPECT_EQ(record->DisplayName().Utf8(), "caf\xE9/.txt");
    EXPECT_EQ(record->Path().Utf8(), At(name));
  }
}

TEST_F(FSInfoTest, ADirectoryEntryTellsWhatItsNameAndKindTell) {
  File(".hidden");
  Folder("Sketcher");
  Folder("Sketcher.app");
  const RecordFlags ofAll = kNeverFetched | kIconProvisional | kRegularFile | kReadable;
  EXPECT_EQ(NeverFetched(".hidden")->Flags(), ofAll);
  EXPECT_EQ(NeverFetched("Sketcher")->Flags(), ofAll | kVisible | kContainer | kSearchable);
  EXPECT_EQ(NeverFetched("Sketcher.app")->Flags(), Record("Sketcher.app")->Flags());
}

TEST_F(FSInfoTest, ALongPathIsNeverCutToThatOfAnotherItem) {
  const std::string folder = FolderOfLength(1020);
  File(folder + "/ab", "the other one");
  const std::string name = "ab" + std::string(50, 'c');
  File(folder + "/" + name, "meant");

  const TFSInfo record(URL(folder).get(), {name, 0, ItemKind::File});
  EXPECT_EQ(record.QkURL()->path()->utf8(), folder + "/" + name);
  EXPECT_EQ(record.GetPath().error, kStatusNotFound);
}

TEST_F(FSInfoTest, TheCopyOfADirectoryEntryIsStillThatFolder) {
  Folder("a:b");
  const TFSInfo::Ptr copy = NeverFetched("a:b")->CopyFSInfo();
  EXPECT_EQ(copy->Name(), "a:b");
  EXPECT_EQ(copy->DisplayName(), "a/b");
  EXPECT_TRUE(copy->IsContainer() && copy->Has(kVisible) && !copy->Has(kNeverFetched));
}

TEST_F(FSInfoTest, ACopyHasAnOverflowOfItsOwnAndNoOpenFile) {
  const TFSInfo::Ptr record = FileRecord("file");
  record->Store(&CloudPart::promisedName, "first");
  record->Store(&TFSInfoOverflow::file, std::make_shared<TFileDescriptor>());
  record->Set(kOriginatorFetched);

  const TFSInfo::Ptr copy = record->CopyFSInfo();
  record->Store(&CloudPart::promisedName, "second");
  EXPECT_EQ(copy->Stored(&CloudPart::promisedName), "first");
  EXPECT_FALSE(copy->GetFileDescriptor());
  EXPECT_FALSE(copy->Has(kOriginatorFetched));
}

TEST_F(FSInfoTest, TheFirstPartThatGetsAValueStays) {
  const TFSInfo record;
  EXPECT_FALSE(record.Store(&CloudPart::state, kCloudUnknown));
  EXPECT_TRUE(record.Store(&ListEntryPart::deviceIsBusy, true));
  EXPECT_FALSE(record.Store(&CloudPart::isReadOnlyShare, true));
  EXPECT_FALSE(record.Stored(&CloudPart::isReadOnlyShare));
  EXPECT_TRUE(record.Store(&ListEntryPart::deviceIsBusy, false));
  EXPECT_FALSE(record.Stored(&ListEntryPart::deviceIsBusy));
}

TEST_F(FSInfoTest, VirtualRecordsAreWhatTheirKindSays) {
  const TFSInfo storage(Kind::ProviderDomains);
  EXPECT_EQ(storage.Name(), "Cloud Storage");
  EXPECT_EQ(storage.Flags(), kVisible | kContainer | kVolumeRoot | kLaunchPropertiesFetched);
  EXPECT_EQ(TFSInfo(Kind::AllCloudLibraries).QkURL()->absoluteString()->utf8(),
            "x-corvell-wayfen:ostrel");
  EXPECT_TRUE(TFSInfo(Kind::QueryAlias, "search", nullptr, nullptr).IsAlias());
  EXPECT_FALSE(TFSInfo(Kind::QueryHits, "hits", nullptr, nullptr).IsAlias());
  EXPECT_EQ(TFSInfo(Kind::Folder, "", nullptr, TCatalogInfo()).Name(), "?");
  EXPECT_EQ(VirtualContainerName(Kind(40)), "virtual");

  const TFSInfo tag("Work", 12, 3);
  EXPECT_TRUE(tag.IsTagChild() && !tag.Has(kVisible));
  EXPECT_EQ(std::tuple(tag.GetTagCount(), tag.GetLabel(), tag.GetType(), tag.GetCreator()),
            std::tuple(12u, 3, 0u, 0u));
}

// -- Paths

TEST_F(FSInfoTest, AReferenceIsMadeOnlyOfTheItemThatWasListed) {
  File("file");
  const TFSInfo::Ptr listed = Listed("file");
  ASSERT_TRUE(listed->CreateQkURLRef());
  if (!listed->CreateQkURLRef()->isFileReferenceURL()) GTEST_SKIP() << "none on this volume";

  std::filesystem::rename(At("file"), At("moved"));
  File("file");
  EXPECT_FALSE(listed->CreateQkURLRef());
}

TEST_F(FSInfoTest, ThePathFitsItsBufferOrIsRefused) {
  const TFSInfo::Ptr record = FileRecord("file");
  std::string buffer(At("file").size() + 1, 'x');
  EXPECT_EQ(record->CopyPathToCBuffer(buffer.data(), buffer.size() - 1), kStatusNoPath);
  EXPECT_EQ(record->CopyPathToCBuffer(buffer.data(), buffer.size()), kStatusOK);
  EXPECT_STREQ(buffer.c_str(), At("file").c_str());
  EXPECT_EQ(TFSInfo().CopyPathToCBuffer(buffer.data(), buffer.size()), kStatusNoItem);
}

TEST_F(FSInfoTest, ParentsEndAtTheRootOfTheVolume) {
  const TFSInfo::Ptr deep = FileRecord("Tool.app/a/b/file");
  EXPECT_EQ(deep->GetParentObjectIdentifier(), Record("Tool.app/a/b")->GetObjectIdentifier());
  EXPECT_TRUE(deep->IsInPackage());
  EXPECT_FALSE(Record("Tool.app")->IsInPackage());

  TFSInfo::Ptr parent = deep;
  EXPECT_EQ(Record("/")->GetParent(parent), kStatusOK);
  EXPECT_FALSE(parent);
  EXPECT_EQ(TFSInfo().GetParent(parent), kStatusNoValue);
}

TEST_F(FSInfoTest, ARecordMayBeReplacedByItsParent) {
  TFSInfo::Ptr record = FileRecord("folder/file");
  ASSERT_EQ(record->GetParent(record), kStatusOK);
  EXPECT_EQ(record->Name(), "folder");
}

TEST_F(FSInfoTest, VolumesGetRecordsAsTheirRoots) {
  struct Delegate final : VolumeRootMaker {
    void ReclaimableSpaceChanged(ROSPVolumeID) override {}
  } delegate;
  gVolumeDelegate = &delegate;
  const TFSInfo::Volume real = TFSVolumeInfo::GetVolumeInfoFor(URL("/").get());
  const TFSInfo::Volume tags = TFSVolumeInfo::GetVolumeInfoFor(Kind::AllTags);
  gVolumeDelegate = nullptr;

  EXPECT_EQ(real->RootInfo()->ObjectIdentifier(), Record("/")->ObjectIdentifier());
  EXPECT_EQ(static_cast<ItemRecord&>(*tags->RootInfo()).Record()->Name(), "All Tags");
}

}  // namespace
