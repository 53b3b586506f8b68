/*
 * Checks when a folder's state calls its collection observer, and which children lose the mark for
 * wanted sizes. A fake observer, handed out through the global gCloudObservers, logs its starts,
 * stops and resets as words. The first test compares that log after each step, from a restart with
 * nothing to restart up to the folder's removal. The second sets the same mark on two folders and
 * lets a client observe one of them deeply.
 */
#include "nodes/children/FolderState.h"

#include "nodes/GraphTest.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/ProviderTest.h"
#include "tests/NodeClient.h"

namespace {

// Notes what it is told, and asks the folder's state from inside each call.
class Observer final : public ICollectionObserver {
 public:
  // The getter reads a field that the state's lock guards, so the state has to store the observer
  // first, release the lock, and then start it.
  void startObserving(YBItemCollection*, const TNodePtr& folder, DispatchQueue*) override {
    EXPECT_EQ(folder->GetChildrenList()->GetCollectionStatusObserver().get(), this);
    fCalls += "start ";
  }
  void stopObserving() override { fCalls += "stop "; }
  void resetError() override { fCalls += "reset "; }
  TRef<QkErrorRef> ybError() const override { return fError; }
  std::vector<TRef<YBItem*>> ybItems() override { return {}; }
  bool isPopulated() const override { return true; }
  void updateNodesYBItemsFromCollection() override {}

  std::string fCalls;
  const TRef<QkErrorRef> fError = ZvError::withPOSIX(kEIO, nullptr);
};

class Cloud final : public FakeCloudObservers {
 public:
  std::shared_ptr<ICollectionObserver> MakeCollectionObserver() override { return fObserver; }

  const std::shared_ptr<Observer> fObserver = std::make_shared<Observer>();
};

using FolderStateTest = GraphTest;

TEST_F(FolderStateTest, TheCollectionObserverRunsFromItsFirstStartToTheFoldersRemoval) {
  // Never deleted, so that the global pointer set below stays valid after the test has ended.
  static Cloud& cloud = *new Cloud;
  gCloudObservers = &cloud;
  const TNodePtr folder = FolderNode("folder");
  TFolderState& state = *folder->GetChildrenList();
  const auto start = [&](bool restart) {
    state.StartCollectionStatusObserver(nullptr, folder, nullptr, restart);
    // Answers the words of this one call and empties the log for the next step.
    return std::exchange(cloud.fObserver->fCalls, "");
  };

  EXPECT_EQ(start(/*restart=*/true), "");
  EXPECT_FALSE(state.StopCollectionStatusObserver());
  EXPECT_EQ(start(/*restart=*/false), "start ");
  EXPECT_EQ(start(/*restart=*/false), "stop start ");
  EXPECT_EQ(start(/*restart=*/true), "stop reset start ");

  TRef<QkErrorRef> error;
  EXPECT_EQ(folder->CopyEnumeratorError(error), kStatusOK);
  EXPECT_EQ(error, cloud.fObserver->fError);
  // A file has no children list to ask, so the status differs from that of a folder without an
  // error.
  EXPECT_EQ(FileNode("file")->CopyEnumeratorError(error), kStatusNoValue);

  folder->RemoveSelf(nullptr);
  // The earlier words were taken out by `start`, so this stop comes from the removal, which also
  // drops the observer.
  EXPECT_EQ(cloud.fObserver->fCalls, "stop ");
  EXPECT_FALSE(state.GetCollectionStatusObserver());
}

TEST_F(FolderStateTest, OnlyDeeplyObservedChildrenKeepTheirSizes) {
  const TNodePtr observed = FolderNode("observed");
  const TNodePtr other = FolderNode("other");
  NodeClient client;
  client.Observe(observed, kNotifyDeepChildren);
  Settle();
  for (const TNodePtr& child : {observed, other}) child->GetFSInfo()->Set(RecordFlag::kSizesWanted);

  Node()->GetChildrenList()->ClearSizesFetchedForUnobservedNodes();
  EXPECT_TRUE(observed->GetFSInfo()->Has(RecordFlag::kSizesWanted));
  EXPECT_FALSE(other->GetFSInfo()->Has(RecordFlag::kSizesWanted));
}

}  // namespace
