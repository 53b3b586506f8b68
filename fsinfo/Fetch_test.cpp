#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "fsinfo/RecordTest.h"
#include "fsinfo/WayfenUpdate.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/MetadataKeys.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

using enum RecordFlag;

class FetchTest : public RecordTest {
 protected:
  void SetCodes(const std::string& name, uint32_t type, uint32_t creator, uint16_t flags = 0) {
    const auto change = [&](WayfenInfo& info) {
      info = WayfenInfoWith(type, creator);
      SetWayfenFlags(info, flags);
    };
    ASSERT_EQ(UpdateWayfenInfo(*FileRecord(name), change), kStatusOK);
  }
};

TEST_F(FetchTest, TellsWhatEachKindOfItemIs) {
  constexpr RecordFlags kKinds = kContainer | kRegularFile | kSymlink | kAlias | kPackage |
                                 kApplication | kVisible | kHardLinked | kSavedSearch |
                                 kShowsProgress | kCanHideExtension;
  File("a.txt");
  File(".profile");
  File("cron.service");
  File("Old.savedSearch");
  File("first");
  std::filesystem::create_hard_link(At("first"), At("second"));
  std::filesystem::create_symlink("nowhere", At("link"));
  Folder("Tool.APP");
  SetCodes("program", "APPL"_4cc, "maks"_4cc);
  SetCodes("to an application", "fapa"_4cc, 0, kWayfenIsAlias);
  SetCodes("written", "brok"_4cc, "KVRN"_4cc);
  SetCodes("held", "brok"_4cc, "HLVX"_4cc);

  const RecordFlags file = kRegularFile | kVisible;
  const std::pair<std::string, RecordFlags> cases[] = {
      {"a.txt", file | kCanHideExtension},
      {".profile", kRegularFile},
      {"cron.service", file | kCanHideExtension},
      {"Old.savedSearch", file | kCanHideExtension | kSavedSearch},
      {"second", file | kHardLinked},
      {"link", kSymlink | kAlias | kVisible},
      {"Tool.APP", kContainer | kVisible | kPackage | kApplication | kCanHideExtension},
      {"program", file | kApplication},
      {"to an application", file | kAlias | kPackage | kApplication},
      {"written", file | kShowsProgress},
      {"held", file},
  };
  for (const auto& [name, flags] : cases) {
    EXPECT_EQ((Record(name)->Flags() & kKinds).Bits(), flags.Bits()) << name;
    EXPECT_EQ((Listed(name)->Flags() & kKinds).Bits(), flags.Bits()) << name;
  }
}

TEST_F(FetchTest, FoldersThatMayLookDifferentGetTheirLaunchPropertiesUnasked) {
  File("Translated/.localized");
  for (const char* name : {"Documents", "BDMV", "Archive.pkg", "Translated", "Work"}) {
    Folder(name);
    EXPECT_EQ(Listed(name)->Has(kLaunchPropertiesFetched), name != std::string("Work")) << name;
  }
}

TEST_F(FetchTest, AHiddenExtensionIsNotShown) {
  File("a:b.tar.gz");
  Set("a:b.tar.gz", kQkURLHasHiddenExtensionKey);
  EXPECT_EQ(Listed("a:b.tar.gz")->DisplayName(), "a/b.tar");

  TQkURLInfo::SetShowAllExtensions(true);
  EXPECT_EQ(Listed("a:b.tar.gz")->DisplayName(), "a/b.tar.gz");
  TQkURLInfo::SetShowAllExtensions(false);
}

TEST_F(FetchTest, APackageHasTheCodesThatItDeclares) {
  File("Tool.app/Contents/Info.plist");
  File("Tool.app/Contents/PkgInfo", "APPLmaks");
  EXPECT_EQ(Record("Tool.app")->GetCreator(), "maks"_4cc);
}

TEST_F(FetchTest, AFailedFetchCanBeRepeated) {
  File("file");
  const TFSInfo::Ptr record = NeverFetched("file");
  std::filesystem::rename(At("file"), At("away"));
  EXPECT_EQ(record->FetchProperties(true), kStatusNotFound);
  EXPECT_TRUE(record->Has(kNeverFetched));

  std::filesystem::rename(At("away"), At("file"));
  EXPECT_EQ(record->FetchProperties(true), kStatusOK);
  EXPECT_TRUE(record->Has(kWritable) && !record->Has(kNeverFetched));
}

TEST_F(FetchTest, ABusyFolderTellsHowFarItsCopyIs) {
  Folder("copy");
  Set("copy", kQkURLCreationDateKey, TQkURLInfo::GetMagicBusyCreationDate());
  EXPECT_FALSE(Record("copy")->Has(kShowsProgress));

  const std::pair<std::string, double> cases[] = {{"0.25", 25}, {"1", 100}, {"1.5", 0}, {"-1", 0},
                                                  {"nan", 0},   {"inf", 0}, {"x", 0},   {"", 0}};
  for (const auto& [text, percentage] : cases) {
    SetAttribute("copy", "com.corvell.progress.fractionCompleted", text);
    const TFSInfo::Ptr record = NeverFetched("copy");
    ASSERT_EQ(record->FetchProperties(false), kStatusOK);
    EXPECT_TRUE(record->Has(kShowsProgress)) << text;
    EXPECT_EQ(record->Stored(&TFSInfoOverflow::operationPercentage), percentage) << text;
  }
}

TEST_F(FetchTest, AnInterruptedCopyCanBeResumed) {
  if (HardwareID().IsEmpty()) GTEST_SKIP() << "the machine has no identity";
  const Ptr source = Folder("source");
  Folder("copy");
  const TString marker = HardwareID() + source->Path();
  SetMetadataAttributes(At("copy"),
                        ZvDictionary::with({{kPwItemResumableCopy, marker.Held()}}).get());
  Set("copy", kQkURLCreationDateKey, TQkURLInfo::GetZeroCreationDate());
  EXPECT_FALSE(Record("copy")->Has(kResumableCopyTarget));
  WriteXattrNumber(At("copy"), SourceInodeXattrName(/*flagged=*/true), source->GetInode());
  EXPECT_TRUE(Record("copy")->Has(kResumableCopyTarget));
}

TEST_F(FetchTest, AListedFileCostsNoCallToTheDisk) {
  if (!CanInterceptCalls()) GTEST_SKIP();
  File("notes.txt");
  const TRef<QkURLRef> url = URL("notes.txt");
  QkURLPrefetchResourceProperties(url.get(), ResourceKeySet(TFSInfo::IterationInfoPropertyKeys()));
  const auto fetch = [&] {
    EXPECT_EQ(TFSInfo().initialize(url.get(), XjProperties::Fetch, TFSInfo::Reference::kAsGiven),
              kStatusOK);
  };
  fetch();  // reads the preferences

  int calls = 0;
  InterceptCalls(
      {SYS_openat, SYS_statx, SYS_newfstatat, SYS_lgetxattr, SYS_llistxattr},
      [&] { return ++calls, kLetCallPass; }, fetch);
  EXPECT_EQ(calls, 0);
}

using FetchAsRoot = RecordTest;

TEST_F(FetchAsRoot, AVolumeIsNamedAfterItsMountPoint) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  const TFSInfo::Ptr root = Record(volume.Path());
  EXPECT_TRUE(root->IsVolumeRoot() && !root->IsBootVolume());
  EXPECT_EQ(root->Name(), "volume");
  EXPECT_TRUE(FileRecord(volume.Path("file"))->IsRootItem());
}

}  // namespace
