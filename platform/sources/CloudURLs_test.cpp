/*
 * Checks the cloud drive's answers about URLs, both through the qx_ functions and through the
 * resource keys of a URL. Each test runs inside WithSources, which hands it fake sources; it puts
 * accounts, states or failures into a fake and then compares what the public calls return. Because
 * the fake is changed between reads, the tests also show that an answer follows the source and not
 * an earlier read.
 */
#include "platform/sources/CloudURLs.h"

#include "platform/items/ResourceValues.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/SourceKeys.h"
#include "platform/threads/Dispatch.h"
#include "platform/threads/NotificationCenter.h"
#include "tests/FakeSources.h"
#include "tests/TemporaryFolder.h"

namespace {

TRef<ZvURL*> URL(const std::string& path) {
  return URLFrom(path, /*isDirectory=*/false);
}

// The description of the value, "none" or "error".
std::string Value(const TRef<ZvURL*>& url, QkStringRef key) {
  // A result that is not null is the error. A read can also succeed and leave the value null,
  // which is "none", so the two cases have to be told apart in this order.
  TRef<ZvObject*> value;
  if (QkURLCopyResourcePropertyForKey(url.get(), key, value)) return "error";
  return value ? value->description() : "none";
}

TEST(CloudURLsTest, PlacesComeFromTheRootsAndContainersOfAllAccounts) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    // The container "desk" lies outside the root of its account, and "new" has an identifier but
    // no path yet. The second account is data-separated and must be searched like the first.
    sources.cloudDrive->SetAccounts({
        {.root = "/cloud",
         .containers = {{"app", "App", "/cloud/app"},
                        {"desk", "Desktop", "/home/Desktop"},
                        {"new"}}},
        {.isDataSeparated = true, .root = "/work", .containers = {{"job", "Job", "/work/job"}}},
    });
    // Places are compared by whole path components, not by leading characters: "/cloud/apple" is
    // not in the container at "/cloud/app", and "/cloudy" is not below "/cloud". "/home/Desktop/a"
    // is synced without being in the tree, since its container lies outside the root.
    const struct {
      const char* path;
      std::string container;
      bool isInTree;
      bool isSynced;
    } cases[] = {
        {"/cloud", "", true, true},
        {"/cloud/app/a", "app", true, true},
        {"/cloud/apple", "", true, true},
        {"/cloudy", "", false, false},
        {"/home/Desktop/a", "desk", false, true},
        {"/work/job", "job", true, true},
    };
    for (const auto& [path, container, isInTree, isSynced] : cases) {
      const TRef<ZvString*> found = qx_containerID(URL(path).get());
      EXPECT_EQ(found ? found->utf8() : "", container) << path;
      EXPECT_EQ(qx_isInMobileDocuments(URL(path).get()), isInTree) << path;
      EXPECT_EQ(qx_isInSyncedLocation(URL(path).get()), isSynced) << path;
    }
  });
}

TEST(CloudURLsTest, APlaceholdersNameNeverLeadsOutOfItsFolder) {
  // A placeholder's name is the item's name between a dot and ".wyrf", so ".b.pdf.wyrf" gives
  // "b.pdf". Taken the same way, "..wyrf" would give an empty name, which is the folder itself,
  // and "....wyrf" would give "..", the folder above. Such names are therefore left as they are.
  const std::map<std::string, std::string> cases = {
      {"/a/.b.pdf.wyrf", "/a/b.pdf"}, {"/.b.wyrf", "/b"},         {"/a/b", "/a/b"},
      {"/a/.wyrf", "/a/.wyrf"},       {"/a/..wyrf", "/a/..wyrf"}, {"/a/....wyrf", "/a/....wyrf"}};
  for (const auto& [path, logical] : cases)
    EXPECT_EQ(PathForSource(qx_logicalURL(URL(path).get()).get()), logical);
}

TEST(CloudURLsTest, TheSourceMovesAPlaceholderByTheNameOfItsItem) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    EXPECT_EQ(qx_movePromisedItemAtURL(URL("/a/.b.wyrf").get(), URL("/c/b").get()), nullptr);
    // The move is recorded under "/a/b", though the caller passed "/a/.b.wyrf".
    EXPECT_EQ(sources.cloudDrive->moves.Find("/a/b"), "/c/b");
    // From here the fake refuses the move, and its failure code has to arrive in the error that is
    // returned.
    sources.cloudDrive->moveFailure.Set(tamsket::Failure{.code = EEXIST});
    EXPECT_EQ(qx_movePromisedItemAtURL(URL("/a/b").get(), URL("/c/b").get())->code(), kEEXIST);
  });
}

TEST(CloudURLsTest, AChangeOfTheAccountsIsPostedUnderBothNames) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    const TRef<DispatchSemaphore*> heard[] = {DispatchSemaphore::make(0),
                                              DispatchSemaphore::make(0)};
    const QkStringRef names[] = {QXContainerListDidChangeNotification,
                                 QXAccountTokenDidChangeNotification};
    for (const int i : {0, 1}) {
      // The closure holds its own copy of the TRef, so a notification after the end of this block
      // does not reach into the array.
      QkNotificationCenter::local().addObserver(nullptr, names[i], nullptr,
                                                [one = heard[i]](auto&&...) { one->signal(); });
    }
    // No account is logged in yet, which makes the SetAccounts that follows a real change.
    EXPECT_TRUE(QXAccountDescriptor::allLoggedInAccountDescriptors().empty());
    sources.cloudDrive->SetAccounts({{"me"}});
    // Both semaphores are waited for, so one notification without the other does not let the test
    // finish.
    for (const TRef<DispatchSemaphore*>& one : heard) one->wait();
  });
}

TEST(SourceKeysTest, AURLNeverKeepsWhatTheCloudDriveSays) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    // One URL object serves all three reads; a status kept in it from the first would make the
    // second fail. It names a placeholder, while the states are stored under the item's path,
    // "/cloud/a".
    const TRef<ZvURL*> url = URL("/cloud/.a.wyrf");
    // A state counts as downloaded and current unless it says otherwise, so the empty one gives
    // the status Current.
    const std::pair<tamsket::SyncState, QkStringRef> cases[] = {
        {{.isDownloaded = false}, kQkURLUbiquitousItemDownloadingStatusNotDownloaded},
        {{.isCurrent = false}, kQkURLUbiquitousItemDownloadingStatusDownloaded},
        {{}, kQkURLUbiquitousItemDownloadingStatusCurrent},
    };
    for (const auto& [state, status] : cases) {
      sources.cloudDrive->states.Put("/cloud/a", state);
      EXPECT_EQ(Value(url, kQkURLUbiquitousItemDownloadingStatusKey), status->utf8());
    }
  });
}

TEST(SourceKeysTest, TheyMayBeReadTogetherWithOtherKeys) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    const TemporaryFolder folder;
    sources.cloudDrive->states.Put(
        folder.Write("a"), {.role = tamsket::ShareRole::Participant, .isReadOnlyShare = true});
    const TRef<ZvDictionary*> expected = ZvDictionary::with({
        {kQkURLNameKey, "a"_qk},
        {kQkURLIsUbiquitousItemKey, kQkBooleanTrue},
        {kQkURLUbiquitousSharedItemRoleKey, kQkURLUbiquitousSharedItemRoleParticipant},
        {kQkURLUbiquitousSharedItemCurrentUserPermissionsKey,
         ZvURLUbiquitousSharedItemPermissionsReadOnly},
    });
    // Neither of these two keys has a value here: there is no uploading error, and the other key
    // is unknown. They must be missing from the result without making the whole read fail.
    std::vector<TRef<ZvObject*>> keys = {kQkURLUbiquitousItemUploadingErrorKey, "no key"_qk};
    for (const auto& [key, value] : *expected) keys.push_back(key);
    TRef<QkDictionaryRef> values;
    EXPECT_EQ(QkURLCopyResourcePropertiesForKeys(URL(folder.Path("a")).get(),
                                                 ZvArray::with(keys).get(), values),
              nullptr);
    EXPECT_TRUE(expected->isEqual(values.get()));
  });
}

TEST(SourceKeysTest, AnItemThatNoSourceKnowsHasNoValuesUnlessItIsMissing) {
  // The answers for "/" and for the missing item have to be the same with and without sources.
  for (const SourceMode mode : {SourceMode::None, SourceMode::Legacy}) {
    WithSources(mode, [](FakeSources& sources) {
      // The root folder exists but belongs to no source, so the read succeeds without a value.
      EXPECT_EQ(Value(URL("/"), kQkURLIsUbiquitousItemKey), "none");
      EXPECT_EQ(Value(URL("/no such item"), kQkURLIsUbiquitousItemKey), "error");
      // The rules source is there in just one of the two modes, and the policy 2 then reads as
      // "2".
      if (sources.rules) sources.rules->policies.Put("/a.app", 2);
      EXPECT_EQ(Value(URL("/a.app"), _kQkURLApplicationVarnholmPolicyKey),
                sources.rules ? "2" : "none");
    });
  }
}

}  // namespace
