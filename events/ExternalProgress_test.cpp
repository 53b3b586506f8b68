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
  TRef<ZvProgress*> Publish(const std::string& name) const {
    TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(10);
    progress->setKind(ZvProgressKindFile);
    progress->setUserInfoObject(const_cast<QkURL*>(URL(name).get()), ZvProgressFileURLKey);
    progress->setCancellable(true);
    progress->publish();
    return progress;
  }
  static double Percentage(const TNodePtr& node) {
    const TRef<QkDictionaryRef> shown = node->CopyInlineProgress();
    if (!shown) return -1;
    return obix_cast<ZvNumber>(shown->objectForKey(kNodeInlineProgressPercentageDoneKey))
        ->doubleValue();
  }

  NodeClient fClient;
};

TEST_F(ExternalProgress, AnItemShowsWhatIsPublishedForItUntilItsEnd) {
  const TNodePtr file = FileNode("a");
  fClient.Observe(Node());
  Settle();
  const TRef<ZvProgress*> progress = Publish("a");
  EXPECT_TRUE(fClient.WaitFor(kEventChildPropertyChanged, file, prInlineProgress));
  progress->setCompletedUnitCount(5);
  EXPECT_TRUE(fClient.WaitUntil([&] { return Percentage(file) == 50; }));

  TProgressMap::CancelProgress(*file, /*byUser=*/true);
  EXPECT_TRUE(progress->isCancelled());
  // The progress is removed, though it names another file by now.
  progress->setUserInfoObject(const_cast<QkURL*>(URL("b").get()), ZvProgressFileURLKey);
  progress->unpublish();
  EXPECT_TRUE(fClient.WaitUntil([&] { return Percentage(file) == -1; }));
}

TEST_F(ExternalProgress, AFolderThatIsNoLongerObservedIsNotFollowed) {
  const TNodePtr file = FileNode("a");
  const TNodePtr folder = Node();
  SubscribeToPublishedProgress(*folder);
  SubscribeToPublishedProgress(*folder);
  UnsubscribeFromPublishedProgress(*folder);
  const TRef<ZvProgress*> progress = Publish("a");
  // A later subscriber hears of it after the folder's would have.
  std::binary_semaphore isPublished{0};
  const TRef<ZvObject*> later =
      ZvProgress::addSubscriberForFileURL(folder->QkURL().get(), [&](ZvProgress*) {
        isPublished.release();
        return ZvProgress::Handler();
      });
  isPublished.acquire();
  ZvProgress::removeSubscriber(later.get());
  TProgressMap::GetProgressDispatchQueue()->sync([] {});
  EXPECT_EQ(Percentage(file), -1);
  progress->unpublish();
}

}  // namespace
