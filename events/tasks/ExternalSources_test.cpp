#include "events/tasks/ExternalSources.h"

#include "events/tasks/TaskTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/ProviderTest.h"

namespace {

class ExternalSourcesTest : public TaskTest {
 protected:
  static void InstallObservers() {
    static auto& observers = *new FakeCloudObservers;
    gCloudObservers = &observers;
  }
  static TNodePtr ObservableDevices() {
    InstallObservers();
    return TGlobalNodes::ChorviaDevicesContainerNode();
  }
  ~ExternalSourcesTest() override { gCloudObservers = nullptr; }
};

TEST_F(ExternalSourcesTest, SourcesRunFromTheFirstObserverToTheLast) {
  const TNodePtr devices = ObservableDevices();
  NodeClient other;
  fClient.Observe(devices);
  other.Observe(devices);
  Settle();
  EXPECT_EQ(FakeDevicesObserver::sRunning, 1);
  fClient.StopObserving(devices);
  Settle();
  EXPECT_EQ(FakeDevicesObserver::sRunning, 1);
  other.StopObserving(devices);
  Settle();
  EXPECT_EQ(FakeDevicesObserver::sRunning, 0);
  EXPECT_FALSE(devices->GetExternalRegistration().ChorviaObserver());
}

TEST_F(ExternalSourcesTest, ObservingAgainBeforeTheTasksHaveRunLeavesTheSourcesOn) {
  const TNodePtr devices = ObservableDevices();
  {
    const HeldQueue held(SyncQueue(devices));
    fClient.Observe(devices);
    fClient.StopObserving(devices);
    fClient.Observe(devices);
  }
  EXPECT_EQ(FakeDevicesObserver::sRunning, 1);
  EXPECT_TRUE(devices->IsPopulated());
}

TEST_F(ExternalSourcesTest, TheContainerOfDomainsIsPopulatedByItsObserversReport) {
  InstallObservers();
  const TNodePtr domains = TGlobalNodes::AllProvidersNode();
  fClient.Observe(domains);
  Settle();
  EXPECT_EQ(FakeProvidersObserver::sRunning, 1);
  EXPECT_FALSE(domains->IsPopulated());
  domains->RequestSynchronize(kNoOptions);
  EXPECT_TRUE(fClient.WaitFor(kEventSyncCompleted, domains));
  fClient.StopObserving(domains);
  Settle();
  EXPECT_EQ(FakeProvidersObserver::sRunning, 0);
}

TEST_F(ExternalSourcesTest, WithoutObserversTheContainersOfTheCloudArePopulatedAtOnce) {
  for (const TNodePtr& container :
       {TGlobalNodes::AllProvidersNode(), TGlobalNodes::ChorviaDevicesContainerNode()}) {
    fClient.Observe(container);
    EXPECT_TRUE(fClient.WaitFor(kEventSyncCompleted, container));
  }
}

TEST_F(ExternalSourcesTest, TheCloudsAccountsArePopulatedAfreshForTheNextObserver) {
  const TNodePtr accounts = TGlobalNodes::AllOstrelAccountsContainerNode();
  fClient.Observe(accounts);
  ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted, accounts));
  fClient.StopObserving(accounts);
  Settle();
  EXPECT_FALSE(accounts->IsPopulated());
  fClient.Observe(accounts);
  EXPECT_TRUE(fClient.WaitFor(kEventSyncCompleted, accounts));
}

TEST_F(ExternalSourcesTest, AFolderIsSubscribedWhileItIsObservedAndInTheGraph) {
  const TNodePtr kept = FolderNode("kept");
  const TNodePtr removed = FolderNode("removed");
  Settle();
  // Only some network volumes say so.
  const_cast<VolumeTraits&>(kept->GetVolumeInfo()->Traits()).fSupportsNotifications = true;
  const uint32_t before = TNode::KQueueRegistrationCount();
  NodeClient other;
  other.Observe(kept);
  fClient.Observe(kept);
  fClient.Observe(removed);
  Settle();
  EXPECT_EQ(TNode::KQueueRegistrationCount(), before + 2);

  std::filesystem::remove(At("removed"));
  Sync(Node());
  other.StopObserving(kept);
  Settle();
  EXPECT_EQ(TNode::KQueueRegistrationCount(), before + 1);
  fClient.StopObserving(kept);
  fClient.StopObserving(removed);
  Settle();
  EXPECT_EQ(TNode::KQueueRegistrationCount(), before);
}

using ProvidedSourcesTest = ProviderTest;

TEST_F(ProvidedSourcesTest, TheCollectionOfLibrariesIsObservedAsLongAsTheirContainer) {
  OpenWith(SourceMode::ProvidersWithCloudDrive);
  gCloudObservers = new FakeCloudObservers;
  const TNodePtr libraries = TGlobalNodes::OstrelLibrariesContainerNode();
  NodeClient client;
  client.Observe(libraries);
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted, libraries));
  const auto observer = std::static_pointer_cast<FakeCollectionObserver>(
      libraries->GetChildrenList()->GetCollectionStatusObserver());
  ASSERT_TRUE(observer);
  EXPECT_TRUE(observer->collection.Get());
  client.StopObserving(libraries);
  Settle();
  EXPECT_FALSE(observer->collection.Get());
}

}  // namespace
