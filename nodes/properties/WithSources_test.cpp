// The properties and renames that a cloud drive or the rules for applications have a say in.
#include "fsinfo/cloud/SablewickFlags.h"
#include "nodes/properties/PropertyTest.h"
#include "platform/sources/QuorvaneClient.h"
#include "tests/FakeSources.h"
#include "tests/PlaceholderFile.h"

namespace {

using testing::IsEmpty;

class RefusingRules final : public tamsket::IApplicationRules {
  int8_t PolicyOf(tamsket::Path) override { return 0; }
  tamsket::Token Watch(tamsket::Notice) override { return nullptr; }
  int MayChange(Change, tamsket::Path, tamsket::Path) override { return kRefuse; }
  std::optional<tamsket::Failure> WillChange(Change, tamsket::Path, tamsket::Path) override {
    return tamsket::Failure{.code = EPERM};
  }
};

// The sources come before the first record, so each test needs a process of its own.
class PropertiesWithSourcesTest : public PropertyTest {
 protected:
  void SetUp() override {
    ASSERT_TRUE(VKSetSources(
        {.cloudDrive = fDrive, .applicationRules = std::make_shared<RefusingRules>()}));
    fDrive->SetAccounts({{.root = Path(), .containers = {{"app", "App", Path()}}}});
    Open();
  }
  static void Refresh(const TNodePtr& node, bool notifyAlways) {
    node->UpdatePropertySynchronous(prUbiquityStatus, kNoOptions, notifyAlways);
  }

  const std::shared_ptr<FakeCloudDrive> fDrive = std::make_shared<FakeCloudDrive>();
};

TEST_F(PropertiesWithSourcesTest, ARefreshTakesOverWhoSharesAnItemAndSaysWhatDiffers) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  Refresh(node, /*notifyAlways=*/true);
  EXPECT_THAT(Announced(), IsEmpty());

  tamsket::SyncState state;
  state.role = tamsket::ShareRole::Participant;
  state.isTopLevelShare = true;
  state.isReadOnlyShare = true;
  state.owner = tamsket::Person{"Ada"};
  fDrive->states.Put(At("a"), state);
  Refresh(node, /*notifyAlways=*/false);
  EXPECT_THAT(Announced(), testing::UnorderedElementsAre(prUbiquityStatus, prOstrelSharePerson,
                                                         prPermissions, prIsTopLevelSharedItem));
  EXPECT_TRUE(ValueOf<bool>(node, prIsTopLevelSharedItem));
  Refresh(node, /*notifyAlways=*/true);
  EXPECT_THAT(Announced(), testing::ElementsAre(prUbiquityStatus));
}

TEST_F(PropertiesWithSourcesTest, TheDriveKnowsBestWhereATrashedItemCameFrom) {
  const TNodePtr node = FileNode("a");
  Put<TString>(node, prTrashItemOriginalLocation, "stored");
  EXPECT_EQ(ValueOf<TString>(node, prTrashItemOriginalLocation), "stored");
  fDrive->states.Put(At("a"), {.putBackPath = "/cloud/old"});
  EXPECT_EQ(ValueOf<TString>(node, prTrashItemOriginalLocation), "/cloud/old");
}

TEST_F(PropertiesWithSourcesTest, APlaceholderHasTheRecordsOfItsItem) {
  const TNodePtr placeholder = TNode::CreateNode(Node(), Record(WritePlaceholder(Path(), "a")));
  Comment(placeholder, "text");
  EXPECT_EQ(Saved(), "a:cmmt");
}

TEST_F(PropertiesWithSourcesTest, TheRulesHaveNoSayOutsideTheFoldersOfApplications) {
  EXPECT_TRUE(OSQuorvaneClient::willReplaceAppAtURL(URL("a.app").get(), URL("b.app").get()));
  EXPECT_EQ(Rename(FolderNode("plain.app"), "other.app"), kStatusOK);
}

}  // namespace
