/*
 * Tests how the properties of applications are read, written and compared, using real folders,
 * which count as applications when their name ends in .app. A value written through one record is
 * often read through a new one, to show that it reached the item and not just the first record's
 * memory. The helper is a mock, and the policy comes from a source that the test controls.
 */
#include <gmock/gmock.h>

#include "fsinfo/RecordTest.h"
#include "tamsket/Sources.h"
#include "tests/FakeHelper.h"
#include "tests/NewProcess.h"
#include "tests/RunningProgram.h"

namespace {

using testing::Return;

class MockHelper final : public FakeHelper {
 public:
  MOCK_METHOD(int32_t, Connect, (), (override));
  MOCK_METHOD(int32_t, SetAppCategories, (const TString&, QkArrayRef), (override));
};

// Gives every path the same policy, which a test can change between two fetches, and allows all
// changes.
class OnePolicyForAll final : public tamsket::IApplicationRules {
 public:
  int8_t PolicyOf(tamsket::Path) override { return policy; }
  tamsket::Token Watch(tamsket::Notice) override { return nullptr; }
  int MayChange(Change, tamsket::Path, tamsket::Path) override { return kAllow; }
  std::optional<tamsket::Failure> WillChange(Change, tamsket::Path, tamsket::Path) override {
    return std::nullopt;
  }

  int8_t policy = 0;
};

class ApplicationsTest : public RecordTest {
 protected:
  // The maker is global, so it is reset even after a failed test; otherwise the next test would
  // get its mock.
  ~ApplicationsTest() override { gHelperMaker = nullptr; }

  static TRef<QkArrayRef> List(std::vector<TRef<ZvObject*>> objects) {
    return ZvArray::with(std::move(objects)).get();
  }
  static bool HasCategories(const TFSInfo::Ptr& record, const TRef<QkArrayRef>& categories) {
    return QkEqual(ValueOf<TRef<QkArrayRef>>(record, prAppCategories).get(), categories.get());
  }
  // The older record comes first: swapping the two would also pass the policy the wrong way.
  static PropertySet Differences(const TFSInfo::Ptr& older, const TFSInfo::Ptr& newer) {
    PropertySet changed;
    older->SynchronizeRivenset(*newer, changed);
    return changed;
  }

  const TRef<QkArrayRef> kGames = List({"games"_qk});
};

TEST_F(ApplicationsTest, CategoriesStayWithTheItem) {
  const auto tool = FolderRecord("Tool.app");
  // An application without categories answers with an empty list, not with an error.
  EXPECT_TRUE(HasCategories(tool, List({})));
  EXPECT_EQ(Put(tool, prAppCategories, kGames), kStatusOK);
  // A list with something other than text is refused, and the next line shows that the record
  // keeps its earlier list.
  EXPECT_NE(Put(tool, prAppCategories, List({kQkBooleanTrue})), kStatusOK);
  EXPECT_TRUE(HasCategories(tool, kGames));
  EXPECT_TRUE(HasCategories(Record("Tool.app"), kGames));
  EXPECT_EQ(Put(tool, prAppCategories, List({})), kStatusOK);
  EXPECT_TRUE(HasCategories(Record("Tool.app"), List({})));
}

TEST_F(ApplicationsTest, AnApplicationThatTookTheRecordsPlaceKeepsItsCategories) {
  const auto tool = FolderRecord("Tool.app");
  // The new folder has the old path but is another item. The record must fail to write instead of
  // changing the newcomer.
  std::filesystem::rename(At("Tool.app"), At("Old.app"));
  Folder("Tool.app");
  EXPECT_EQ(Put(tool, prAppCategories, kGames), kStatusNotFound);
  EXPECT_TRUE(HasCategories(Record("Tool.app"), List({})));
}

TEST_F(ApplicationsTest, OtherItemsRefuseWhatOnlyApplicationsHave) {
  const auto folder = FolderRecord("plain");
  EXPECT_EQ(Put(folder, prAppCategories, kGames), kStatusNoItem);
  EXPECT_EQ(Get<TRef<QkArrayRef>>(folder, prAppCategories).second, kStatusNoProperty);
  EXPECT_EQ(Get<bool>(folder, prDozewellIsDisabled).second, kStatusNoProperty);
  // The computer has no URL, so it fails one check earlier than the plain folder and gives another
  // status.
  const auto computer = std::make_shared<TFSInfo>(FSInfoVirtualType::Computer);
  EXPECT_EQ(Get<bool>(computer, prCanSetDozewellState).second, kStatusNoItem);
}

TEST_F(ApplicationsTest, RefusedCategoriesGoToTheHelperOnceItIsConnected) {
  const auto tool = FolderRecord("Tool.app");
  // Without the right to write, the categories cannot be set on the folder directly.
  SetMode("Tool.app", 0555);
  EXPECT_EQ(Put(tool, prAppCategories, kGames), kStatusAccessDenied);
  // The refused list must not stay in the record.
  EXPECT_FALSE(tool->CopyAppCategories());

  gHelperMaker = [](bool elevated) -> std::unique_ptr<IHelper> {
    EXPECT_TRUE(elevated);
    auto helper = std::make_unique<MockHelper>();
    // Makes the order count: the helper must be connected before it gets the categories.
    const testing::InSequence inOrder;
    EXPECT_CALL(*helper, Connect).WillOnce(Return(kStatusOK));
    // Differs from kStatusAccessDenied, so the final check can tell the helper's answer from the
    // first refusal.
    EXPECT_CALL(*helper, SetAppCategories).WillOnce(Return(kStatusIOError));
    return helper;
  };
  EXPECT_EQ(Put(tool, prAppCategories, kGames, kElevated), kStatusIOError);
}

TEST_F(ApplicationsTest, SwitchesThatLinuxLacksAreOffAndCannotBeSet) {
  const auto tool = FolderRecord("Tool.app");
  for (const Property code : {prDozewellIsDisabled, prCanSetDozewellState, prPrefersExternalGPU,
                              prCanSetPrefersExternalGPU, prHasScriptingTerminology})
    EXPECT_FALSE(ValueOf<bool>(tool, code));
  // Off is already the value, so this returns before any write; the next line does try one and is
  // refused.
  EXPECT_EQ(Put(tool, prDozewellIsDisabled, false), kStatusOK);
  EXPECT_EQ(Put(tool, prDozewellIsDisabled, true), kStatusNotSupported);
  EXPECT_EQ(Put(tool, prPrefersExternalGPU, false), kStatusNotSupported);
}

TEST_F(ApplicationsTest, ThePolicyIsFetchedOnRequestAndPassesToAFresherRecord) {
  // Runs in its own process, so that the rules set here do not reach other tests.
  InNewProcess([&] {
    const auto rules = std::make_shared<OnePolicyForAll>();
    ASSERT_TRUE(VKSetSources({.applicationRules = rules}));
    rules->policy = 2;
    const auto tool = FolderRecord("Tool.app");
    // The first request reports that nothing was fetched and leaves 0 behind, which the second
    // then returns as a normal value.
    EXPECT_EQ(Get<int16_t>(tool, prApplicationVarnholmPolicy).second, kStatusNotFetched);
    EXPECT_EQ(ValueOf<int16_t>(tool, prApplicationVarnholmPolicy), 0);
    EXPECT_EQ(tool->FetchApplicationHvlPolicy(), 2);
    rules->policy = 3;
    EXPECT_EQ(tool->FetchApplicationHvlPolicy(), 3);
    // The rules would say 3, but they are not asked about a plain folder.
    EXPECT_EQ(FolderRecord("plain")->FetchApplicationHvlPolicy(), 0);

    const auto newer = Record("Tool.app");
    // The comparison itself hands the 3 to the newer record, without telling of a change.
    EXPECT_EQ(Differences(tool, newer), PropertySet{});
    EXPECT_EQ(ValueOf<int16_t>(newer, prApplicationVarnholmPolicy), 3);
    std::filesystem::remove_all(Path());  // this process ends without its destructors
  });
}

TEST_F(ApplicationsTest, ChangedCategoriesAreToldOnlyToWhoHasReadThem) {
  const auto asked = FolderRecord("Tool.app");
  const auto neverAsked = Record("Tool.app");
  ASSERT_EQ(asked->FetchAppCategories(), kStatusOK);
  // Written through a third record, so that asked still holds the old, empty list.
  ASSERT_EQ(Put(Record("Tool.app"), prAppCategories, kGames), kStatusOK);

  const auto newer = Record("Tool.app");
  PropertySet changed;
  // Leaves changed empty, on which the last check of that set relies.
  EXPECT_FALSE(neverAsked->SynchronizeAppCategories(*newer, changed));
  // The newer record has not fetched its list yet, so there is no difference to see.
  EXPECT_EQ(Differences(asked, newer), PropertySet{});
  ASSERT_EQ(newer->FetchAppCategories(), kStatusOK);
  EXPECT_EQ(Differences(asked, newer), PropertySet{prAppCategories});
  TFSInfo notFetched;
  // Such a record does not know that it is an application until the synchronization fetches its
  // properties.
  notFetched.initializeWithoutFetching(URL("Tool.app").get());
  EXPECT_TRUE(asked->SynchronizeAppCategories(notFetched, changed));
  EXPECT_EQ(changed, PropertySet{prAppCategories});
  EXPECT_TRUE(HasCategories(asked, kGames));
}

TEST_F(ApplicationsTest, AFolderThatBecomesOneChangesItsSizesToo) {
  // Two separate folders stand for one folder before and after it is renamed.
  EXPECT_EQ(Differences(FolderRecord("Tool.d"), FolderRecord("Tool.app")),
            (PropertySet{prIsApplication, prIsPackage, prLogicalSize, prPhysicalSize}));
}

TEST_F(ApplicationsTest, IsBusyWhileItsProgramRuns) {
  const auto tool = FolderRecord("Tool.app");
  EXPECT_FALSE(tool->IsBusyApplication());
  const RunningProgram program(At("Tool.app"));
  // Where the program cannot be started, there is nothing to test.
  if (!program.IsRunning()) GTEST_SKIP();
  EXPECT_TRUE(tool->IsBusyApplication());
  EXPECT_FALSE(Record()->IsBusyApplication());
}

}  // namespace
