/*
 * Publishes progress for files in a test folder and checks what their nodes show. Publications,
 * withdrawals and the updates they cause arrive on other threads, so a test either waits for a
 * value to appear or, to show that nothing happens, calls WaitForPublishing first.
 */
#include "events/ExternalProgress.h"

#include <gtest/gtest.h>

#include <semaphore>

#include "nodes/GraphTest.h"
#include "nodes/properties/ProgressMap.h"
#include "platform/coordination/Progress.h"
#include "tests/NodeClient.h"

namespace {

class ExternalProgress : public GraphTest {
 protected:
  // Of ten units in total, each completed one counts for 10 percent.
  TRef<ZvProgress*> Publish(const std::string& name) const {
    TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(10);
    progress->setKind(ZvProgressKindFile);
    progress->setUserInfoObject(const_cast<QkURL*>(URL(name).get()), ZvProgressFileURLKey);
    progress->setCancellable(true);
    progress->publish();
    return progress;
  }
  // Until all subscribers have heard of all that was published and withdrawn so far.
  void WaitForPublishing() const {
    // Publishes a last progress and waits until a subscriber of its own hears of it. That works
    // even when the folder itself is not followed, but relies on subscribers hearing of
    // publications in order.
    std::binary_semaphore isPublished{0};
    const TRef<ZvProgress*> last = Publish("last");
    const TRef<ZvObject*> subscriber =
        ZvProgress::addSubscriberForFileURL(Node()->QkURL().get(), [&](ZvProgress* progress) {
          if (progress == last.get()) isPublished.release();
          return ZvProgress::Handler();
        });
    isPublished.acquire();
    ZvProgress::removeSubscriber(subscriber.get());
    last->unpublish();
    // Returns only after the blocks posted earlier, so each Begin and End that is due has run.
    TProgressMap::GetProgressDispatchQueue()->sync([] {});
  }
  // No progress gives -1, which a progress at 0 percent cannot be mistaken for.
  static double Percentage(const TNodePtr& node) {
    const TRef<QkDictionaryRef> shown = node->CopyInlineProgress();
    if (!shown) return -1;
    return obix_cast<ZvNumber>(shown->objectForKey(kNodeInlineProgressPercentageDoneKey))
        ->doubleValue();
  }
  TNodePtr ObservedFile() {
    const TNodePtr file = FileNode("a");
    fClient.Observe(Node());
    Settle();
    return file;
  }
  void WaitUntilShown(const TNodePtr& file, double percentage) {
    EXPECT_TRUE(fClient.WaitUntil([&] { return Percentage(file) == percentage; }));
  }

  NodeClient fClient;
};

TEST_F(ExternalProgress, AnItemShowsWhatIsPublishedForItUntilItsEnd) {
  const TNodePtr file = ObservedFile();
  const TRef<ZvProgress*> progress = Publish("a");
  EXPECT_TRUE(fClient.WaitFor(kEventChildPropertyChanged, file, prInlineProgress));
  progress->setCompletedUnitCount(5);
  WaitUntilShown(file, 50);

  // Goes through the canceller that Begin put into the record, and so reaches the published
  // progress.
  TProgressMap::CancelProgress(*file, /*byUser=*/true);
  EXPECT_TRUE(progress->isCancelled());
  // The progress is removed, though it names another file by now.
  progress->setUserInfoObject(const_cast<QkURL*>(URL("b").get()), ZvProgressFileURLKey);
  // The withdrawal finds the entry by the progress, and the entry has kept its first path and URL.
  progress->unpublish();
  WaitUntilShown(file, -1);
}

TEST_F(ExternalProgress, OneThatHasFinishedLeavesTheNextAlone) {
  const TNodePtr file = ObservedFile();
  const TRef<ZvProgress*> first = Publish("a");
  first->setCompletedUnitCount(5);
  WaitUntilShown(file, 50);
  // Ten of ten gives a fraction of 1, so the record ends here, before the progress is withdrawn.
  first->setCompletedUnitCount(10);
  WaitUntilShown(file, -1);
  const TRef<ZvProgress*> second = Publish("a");
  second->setCompletedUnitCount(3);
  WaitUntilShown(file, 30);
  // The file now shows the second progress. End must see that the first has finished, and must not
  // close the record at 100 percent.
  first->unpublish();
  // Without this wait, the check could pass before the withdrawal was handled.
  WaitForPublishing();
  EXPECT_EQ(Percentage(file), 30);
  second->unpublish();
}

TEST_F(ExternalProgress, SubscribingAgainLosesNothing) {
  const TNodePtr file = ObservedFile();
  const TRef<ZvProgress*> progress = Publish("a");
  progress->setCompletedUnitCount(4);
  WaitUntilShown(file, 40);
  // Replaces the subscriber while the progress is at 40 percent, which must neither end it nor
  // lose it.
  SubscribeToPublishedProgress(*Node());
  WaitForPublishing();
  EXPECT_EQ(Percentage(file), 40);
  progress->unpublish();
}

TEST_F(ExternalProgress, ARenamedFolderIsStillFollowed) {
  const TNodePtr folder = FolderNode("f"), file = FileNode("f/a");
  fClient.Observe(folder);
  Settle();
  const TRef<ZvProgress*> running = Publish("f/a");
  EXPECT_TRUE(fClient.WaitFor(kEventChildPropertyChanged, file, prInlineProgress));
  Put(folder, prName, TString("renamed"));
  Sync(folder);
  Settle();
  fClient.Take();
  // Published under the old path, it must still reach the same node, which Begin has remembered.
  running->unpublish();
  EXPECT_TRUE(fClient.WaitFor(kEventChildPropertyChanged, file, prInlineProgress));

  // The new path is heard of only if the folder is subscribed under its new URL.
  const TRef<ZvProgress*> progress = Publish("renamed/a");
  progress->setCompletedUnitCount(4);
  WaitUntilShown(file, 40);
  progress->unpublish();
}

TEST_F(ExternalProgress, AFolderThatWasRenamedBetweenTwoObserversIsFollowed) {
  const TNodePtr folder = FolderNode("f"), file = FileNode("f/a");
  fClient.Observe(folder);
  Settle();
  fClient.StopObserving(folder);
  // Nobody observes the folder during the rename, so the next observer has to bring a subscription
  // for the new path.
  Put(folder, prName, TString("renamed"));
  fClient.Observe(folder);
  Settle();
  const TRef<ZvProgress*> progress = Publish("renamed/a");
  progress->setCompletedUnitCount(4);
  WaitUntilShown(file, 40);
  progress->unpublish();
}

TEST_F(ExternalProgress, AFolderThatIsNoLongerObservedIsNotFollowed) {
  const TNodePtr file = FileNode("a");
  const TNodePtr folder = Node();
  SubscribeToPublishedProgress(*folder);
  // The second subscriber takes the place of the first, so the single unsubscription below must
  // leave neither.
  SubscribeToPublishedProgress(*folder);
  UnsubscribeFromPublishedProgress(*folder);
  const TRef<ZvProgress*> progress = Publish("a");
  WaitForPublishing();
  EXPECT_EQ(Percentage(file), -1);
  progress->unpublish();
}

}  // namespace
