#include "fsinfo/cloud/CloudTest.h"
#include "platform/sources/SourceKeys.h"
#include "tests/LogRecorder.h"
#include "tests/PlaceholderFile.h"

namespace {

using tamsket::Failure;
using tamsket::ShareRole;
using testing::HasSubstr;
using testing::Not;

using CloudState = CloudTest;

struct StateCase {
  const char* what;
  tamsket::SyncState state;
  VKSablewickFlags ofProvider;
  VKSablewickFlags ofDrive = ofProvider;
};

std::vector<StateCase> StateCases() {
  const Failure broken{.code = EIO};
  const Failure full{Failure::Kind::General, Failure::kOutOfCloudSpace};
  const Failure offline{Failure::Kind::General, Failure::kServersNotReachable};
  const Failure providerOffline{Failure::Kind::Provider, Failure::kServerUnreachable};
  const Failure huge{Failure::Kind::CloudDrive, Failure::kFileTooLarge};
  return {
      {"in step", {}, kCloudNothingToShow},
      {"away", {.isDownloaded = false, .isCurrent = false}, kCloudNotDownloaded},
      {"asked for",
       {.isDownloaded = false, .isCurrent = false, .isDownloadRequested = true},
       kCloudNotDownloaded | kCloudWaitingToDownload},
      {"coming",
       {.isDownloaded = false,
        .isCurrent = false,
        .isDownloadRequested = true,
        .isDownloading = true},
       kCloudNotDownloaded | kCloudDownloading},
      {"old", {.isCurrent = false}, kCloudWaitingToUpdate},
      {"changed", {.isUploaded = false}, kCloudWaitingToUpload},
      {"going", {.isUploaded = false, .isUploading = true}, kCloudUploading},
      {"excluded",
       {.isUploaded = false, .isExcludedFromSync = true, .upload = {.failure = broken}},
       kCloudDoesNotSync},
      {"failed", {.download = {.failure = broken}}, kCloudHasError},
      {"no room",
       {.isUploaded = false, .upload = {.failure = full}},
       kCloudWaitingToUpload | kCloudHasError | kCloudOutOfSpace},
      {"too large",
       {.isUploaded = false, .upload = {.failure = huge}},
       kCloudWaitingToUpload | kCloudHasError,
       kCloudDoesNotSync},
      {"here and offline", {.download = {.failure = offline}}, kCloudHasError, kCloudNothingToShow},
      {"changed and offline",
       {.isUploaded = false, .upload = {.failure = providerOffline}},
       kCloudWaitingToUpload | kCloudHasError,
       kCloudWaitingToUpload},
      {"away and offline",
       {.isDownloaded = false, .isCurrent = false, .download = {.failure = offline}},
       kCloudNotDownloaded | kCloudHasError},
      {"mine", {.role = ShareRole::Owner}, kCloudSharedByMe},
      {"theirs", {.role = ShareRole::Participant, .owner = {{"Ada"}}}, kCloudSharedWithMe},
  };
}

TEST_F(CloudState, ComesFromTheProviderItem) {
  In(SourceMode::Providers, [&] {
    for (const StateCase& one : StateCases())
      EXPECT_EQ(Provided(ItemAt("a", one.state))->GetSablewickFlags(), one.ofProvider) << one.what;

    // A folder is downloaded only with everything in it.
    Folder("folder");
    const SyncState partly{.isRecursivelyDownloaded = false};
    EXPECT_TRUE(ValueOf<bool>(Provided(ItemAt("folder", partly)), prProviderDownloadedState));
    EXPECT_FALSE(ValueOf<bool>(Provided(ItemAt("a", partly)), prProviderDownloadedState));
  });
}

TEST_F(CloudState, ComesFromTheCloudDriveThroughURLsAndQueriesAlike) {
  for (const SourceMode mode :
       {SourceMode::Legacy, SourceMode::LegacyAndProviders, SourceMode::ProvidersWithCloudDrive}) {
    In(mode, [&] {
      for (const StateCase& one : StateCases()) {
        EXPECT_EQ(InDrive("a", one.state)->GetSablewickFlags(), one.ofDrive) << one.what;
        TRef<QkDictionaryRef> values;
        QkURLCopyResourcePropertiesForKeys(URL("a").get(), GetSablewickPropertyKeys(), values);
        EXPECT_EQ(ComputeFlagsFromItem(*values),
                  one.state.isExcludedFromSync ? kCloudNothingToShow : one.ofDrive)
            << one.what;
      }
    });
  }
}

TEST_F(CloudState, AnOrdinaryFileWaitsForNothingInAnyMode) {
  for (const SourceMode mode :
       {SourceMode::None, SourceMode::Legacy, SourceMode::LegacyAndProviders, SourceMode::Providers,
        SourceMode::ProvidersWithCloudDrive}) {
    In(mode, [&] {
      const TFSInfo::Ptr record = FileRecord("a");
      EXPECT_EQ(Get<int64_t>(record, prUbiquityStatus),
                std::pair(static_cast<int64_t>(kCloudUnknown), kStatusNotFetched));
      record->FetchSablewickProperties();
      EXPECT_EQ(ValueOf<int64_t>(record, prUbiquityStatus), 0);
      EXPECT_FALSE(ValueOf<bool>(record, prIsUbiquityFault));
      EXPECT_EQ(ValueOf<int64_t>(Make(FSInfoVirtualType::Places), prUbiquityStatus), 0);
    });
  }
}

TEST_F(CloudState, WithoutASourceADatalessItemIsNotDownloaded) {
  In(SourceMode::None, [&] {
    MakeDataless(Write("a"));
    const TFSInfo::Ptr record = Record("a");
    EXPECT_TRUE(ValueOf<bool>(record, prIsUbiquityFault));
    EXPECT_EQ(record->ComputeSablewickFlags(), kCloudNotDownloaded);
  });
}

TEST_F(CloudState, AnItemWhoseStateCannotBeReadDoesNotSync) {
  In(SourceMode::Legacy, [&] {
    const TFSInfo::Ptr record = std::make_shared<TFSInfo>();
    record->initializeWithoutFetching(URL("missing").get());
    EXPECT_EQ(record->ComputeSablewickFlags(), kCloudDoesNotSync);
  });
}

TEST_F(CloudState, APlaceholderIsNotDownloadedWhateverTheDriveSays) {
  In(SourceMode::Legacy, [&] {
    fDrive->states.Put(Path("Report.pdf"), {});
    const TFSInfo::Ptr record = Record(WritePlaceholder(Path(), "Report.pdf"));
    EXPECT_TRUE(ValueOf<bool>(record, prIsUbiquityFault));
    EXPECT_EQ(record->ComputeSablewickFlags(), kCloudNotDownloaded);
    EXPECT_EQ(record->SablewickPromisedName(), "Report.pdf");
    EXPECT_EQ(record->ActualSuffix(), "pdf");
    EXPECT_EQ(Record(WritePlaceholder(Path(), "Notes"))->ActualSuffix(), "");
    record->SetItemName(".wyrf");
    EXPECT_EQ(record->ActualSuffix(), "");
  });
  In(SourceMode::ProvidersWithCloudDrive,
     [&] { EXPECT_EQ(Record(WritePlaceholder(Path(), "Report.pdf"))->ActualSuffix(), "wyrf"); });
}

TEST_F(CloudState, TheLogShowsNoNames) {
  In(SourceMode::ProvidersWithCloudDrive, [&] {
    const LogRecorder log;
    tamsket::Item item = ItemAt("Secret plans", {.isCurrent = false});
    item.decorations = {{.identifier = "badge"}, {.identifier = "path", .needsAncestors = true}};
    Provided(item);
    Record("Secret plans")->FetchSablewickProperties();

    const std::string lines = testing::PrintToString(log.lines());
    EXPECT_THAT(lines, HasSubstr("state is 'waiting to update'"));
    EXPECT_THAT(lines, HasSubstr("{requiresFetchingInfoFirst}"));
    EXPECT_THAT(lines, HasSubstr("Unable to find ybitem"));
    EXPECT_THAT(lines, Not(HasSubstr("Secret")));
  });
}

}  // namespace
