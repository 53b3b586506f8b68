/*
 * Tests the cloud drive's answers, and how items in its folders behave, against fake sources that
 * each test sets up in a chosen mode. Real files in temporary folders stand for cloud items, and a
 * recorder catches the log.
 */
#include "fsaccess/items/CloudDrive.h"

#include <gmock/gmock.h>

#include "fsaccess/items/URLInfo.h"
#include "platform/sources/CloudAccounts.h"
#include "tamsket/Status.h"
#include "tests/FakeSources.h"
#include "tests/LogRecorder.h"
#include "tests/TemporaryFolder.h"

namespace {

// Makes a new record on each call, so a test that changes the disk and asks again does not see
// values fetched earlier. The status of Initialize is dropped.
TQkURLInfo::Ptr Item(const std::string& path) {
  const auto item = std::make_shared<TQkURLInfo>();
  item->Initialize(path.c_str());
  item->FetchProperties(/*full=*/true);
  return item;
}

TEST(CloudDriveTest, ItIsAProvidersOnlyWhenTheProvidersSaySo) {
  for (const SourceMode mode :
       {SourceMode::None, SourceMode::LegacyAndProviders, SourceMode::ProvidersWithCloudDrive}) {
    WithSources(mode, [&](FakeSources&) {
      // LegacyAndProviders must give false as well: providers alone are not enough.
      EXPECT_EQ(OstrelDriveYBFSEnabled(), mode == SourceMode::ProvidersWithCloudDrive);
    });
  }
}

TEST(CloudDriveTest, TheDataSeparatedAccountIsTheOneMarkedSo) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    const LogRecorder log;
    sources.cloudDrive->SetAccounts({{"me"}, {"other"}});
    EXPECT_EQ(DataSeparatedOstrelAccount(), nullptr);
    // Asked twice on purpose: the log below must still hold a single line.
    EXPECT_EQ(DataSeparatedOstrelAccount(), nullptr);
    EXPECT_THAT(log.lines(), testing::ElementsAre(testing::HasSubstr("More than one")));

    // The marked account stands second, so the search must go past the first.
    sources.cloudDrive->SetAccounts({{"me"}, {.identifier = "work", .isDataSeparated = true}});
    const TRef<QXAccountDescriptor*> account = DataSeparatedOstrelAccount();
    ASSERT_NE(account, nullptr);
    EXPECT_EQ(account->value().identifier, "work");
    EXPECT_FALSE(IsMainOstrelAccount(account.get()));
    EXPECT_TRUE(IsMainOstrelAccount(QXAccountDescriptor::mainAccountDescriptor().get()));
  });
}

TEST(CloudDriveTest, AnItemIsDatalessWhileItBearsTheProvidersAttribute) {
  WithSources(SourceMode::Providers, [](FakeSources&) {
    const TemporaryFolder folder;
    MakeDataless(folder.Write("remote"));
    EXPECT_TRUE(Item(folder.Path("remote"))->IsDataless());
    EXPECT_TRUE(Item(folder.Path("remote"))->IsFault());
    EXPECT_FALSE(Item(folder.Write("local"))->IsDataless());
    // The attribute is all that changes here, so it alone must decide the answer.
    removexattr(folder.Path("remote").c_str(), tamsket::kDatalessAttribute);
    EXPECT_FALSE(Item(folder.Path("remote"))->IsDataless());
  });
}

TEST(CloudDriveTest, InAContainerAPlaceholderAndItsItemHoldOneName) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    const TemporaryFolder folder;
    sources.cloudDrive->SetAccounts({{.containers = {{"app", "App", folder.MakeFolder("in")}}}});
    folder.MakeFolder("out");
    // Only "in" is a container. It holds a placeholder for "away" and a real item "here"; "out"
    // has the same placeholder but lies outside.
    for (const char* name : {"in/.away.wyrf", "in/here", "out/.away.wyrf"}) folder.Write(name);

    const TQkURLInfo::Ptr source = Item(folder.Path("in/here"));
    const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
    TQkURLInfo::Ptr made;
    const auto lockFile = [&](const char* place, const TString& name, bool checkCloud = true) {
      return Item(folder.Path(place))
          ->CreateLockFile(source, &name, security.get(), /*withSecurity=*/false, made, checkCloud);
    };
    const TString away = "away";
    // The folder "away" would clash with the placeholder .away.wyrf, although no item bears the
    // plain name.
    EXPECT_EQ(Item(folder.Path("in"))
                  ->CreateLockDirectory(source, &away, security.get(), /*withSecurity=*/false, made,
                                        /*checkCloud=*/true, /*markResumable=*/false),
              kStatusNameHeldByPlaceholder);
    EXPECT_EQ(lockFile("in", away), kStatusNameHeldByPlaceholder);
    // The clash works the other way round too: the real item "here" bars its own placeholder's
    // name.
    EXPECT_EQ(lockFile("in", ".here.wyrf"), kStatusNameHeldByPlaceholder);
    // Nothing called "free" exists, so a placeholder's name is not refused as such.
    EXPECT_EQ(lockFile("in", ".free.wyrf"), kStatusOK);
    // The same pair of names as in the container, but here .away.wyrf is an ordinary file.
    EXPECT_EQ(lockFile("out", away), kStatusOK);
    // Refused above with the check on, so the flag alone makes the difference. It stands after
    // that case because a success may leave "away" in the folder.
    EXPECT_EQ(lockFile("in", away, /*checkCloud=*/false), kStatusOK);
  });
}

}  // namespace
