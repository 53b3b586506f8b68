/*
 * Checks the arithmetic and notifications of a progress, its handlers, and publishing to
 * subscribers by folder. The first three tests call a progress and look at the result at once. The
 * published ones work through a queue: handlers note what they hear in a list, and the test reads
 * it after a last subscriber has shown that the queue got that far.
 */
#include "platform/coordination/Progress.h"

#include <gmock/gmock.h>

#include <future>
#include <string>
#include <vector>

#include "platform/objects/Observing.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Writes each change down as "key old new". It needs both values in the change, so it has to be
// registered with the options for new and old.
class ChangeRecorder final : public ZvObserver {
 public:
  void observeValueForKeyPath(QkStringRef key, ZvObject*, ZvDictionary* change) override {
    fChanges.push_back(key->description() + " " +
                       change->objectForKey(ZvKeyValueChangeOldKey)->description() + " " +
                       change->objectForKey(ZvKeyValueChangeNewKey)->description());
  }
  std::vector<std::string> Take() { return std::exchange(fChanges, {}); }

 private:
  std::vector<std::string> fChanges;
};

TEST(Progress, TheFractionStaysBetweenNothingAndAll) {
  const struct {
    int64_t completed, total;
    double fraction;
    bool indeterminate;
  } cases[] = {{1, 4, 0.25, false}, {9, 4, 1, false}, {0, 0, 0, true},
               {3, -1, 0, true},    {-1, 4, 0, true}, {0, 4, 0, false}};
  const TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(0);
  for (const auto& one : cases) {
    // One progress goes through all cases, so each must also replace the result before it: after 9
    // of 4 gives 1, 0 of 0 has to bring back 0 and indeterminate.
    progress->setUnitCounts(one.completed, one.total);
    EXPECT_EQ(progress->fractionCompleted(), one.fraction) << progress->description();
    EXPECT_EQ(progress->isIndeterminate(), one.indeterminate) << progress->description();
  }
}

TEST(Progress, ObserversHearOfTheFourKeys) {
  const TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(0);
  const TAutoRef<ChangeRecorder*> recorder(new ChangeRecorder);
  for (QkStringRef key : {ZvProgressIndeterminateKeyPath, ZvProgressFractionCompletedKeyPath,
                          ZvProgressPausableKeyPath, ZvProgressCancellableKeyPath}) {
    ZvAddObserver(progress.get(), recorder.get(), key,
                  ZvKeyValueObservingOptionNew | ZvKeyValueObservingOptionOld);
  }
  // Both counts change in one call, so the fraction goes from 0 to 0.25 in a single step.
  progress->setUnitCounts(1, 4);
  EXPECT_THAT(recorder->Take(),
              ElementsAre("fractionCompleted 0 0.25", "indeterminate true false"));
  // 2 of 4 is 0.5, then 2 of 2 is 1. The progress stays determinate throughout, so that key is
  // silent.
  progress->setCompletedUnitCount(2);
  progress->setTotalUnitCount(2);
  EXPECT_THAT(recorder->Take(),
              ElementsAre("fractionCompleted 0.25 0.5", "fractionCompleted 0.5 1"));
  progress->setPausable(true);
  progress->setCancellable(true);
  // Sets what is already set, which observers must not hear of.
  progress->setCancellable(true);
  EXPECT_THAT(recorder->Take(), ElementsAre("pausable false true", "cancellable false true"));
}

TEST(Progress, AHandlerRunsOnceAlsoWhenItComesLate) {
  const TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(1);
  std::string calls;
  // "early" would show up if the handler ran before the progress counts as cancelled.
  progress->setCancellationHandler(
      [&] { calls += progress->isCancelled() ? "cancel " : "early "; });
  progress->cancel();
  progress->cancel();
  EXPECT_FALSE(progress->isPaused());
  // Pausing comes before there is a handler; setting one afterwards has to make up for it, and the
  // second pause must not run it again.
  progress->pause();
  progress->setPausingHandler([&] { calls += "pause"; });
  progress->pause();
  EXPECT_EQ(calls, "cancel pause");
}

// Notes "+1" when the progress with total 1 appears and "-1" when it goes. The list has no lock:
// handlers write it on the queue, and tests read it through Heard, which waits first.
class PublishedProgress : public testing::Test {
 protected:
  static TRef<ZvURL*> URL(const char* path) {
    return ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/false);
  }
  // Tests tell one from another by its total.
  static TRef<ZvProgress*> Publish(int64_t total, const char* path,
                                   QkStringRef key = ZvProgressFileURLKey) {
    const TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(total);
    progress->setUserInfoObject(URL(path).get(), key);
    progress->publish();
    return progress;
  }
  TRef<ZvObject*> Subscribe(const char* folder) {
    return ZvProgress::addSubscriberForFileURL(URL(folder).get(), [this](ZvProgress* progress) {
      const std::string name = std::to_string(progress->totalUnitCount());
      // The name is copied into the returned handler, which thus need not ask the progress again.
      fHeard.push_back("+" + name);
      return [this, name] { fHeard.push_back("-" + name); };
    });
  }
  // All handlers run on one queue, so a last one tells that the others are through.
  std::vector<std::string> Heard() {
    // Shared, because the handler may outlive this call: the subscriber is removed later, on the
    // queue.
    const auto through = std::make_shared<std::promise<void>>();
    const TRef<ZvObject*> last =
        ZvProgress::addSubscriberForFileURL(URL("/last").get(), [through](ZvProgress*) {
          through->set_value();
          return ZvProgress::Handler();
        });
    // Withdrawn at once, or the subscriber of the next call would find it there, hear of two items
    // and set its promise twice, which throws.
    Publish(0, "/last/one")->unpublish();
    through->get_future().wait();
    ZvProgress::removeSubscriber(last.get());
    return std::exchange(fHeard, {});
  }

 private:
  std::vector<std::string> fHeard;
};

TEST_F(PublishedProgress, ASubscriberHearsOfItemsDirectlyInItsFolder) {
  const TRef<ZvProgress*> earlier = Publish(1, "/work/a");
  Publish(2, "/work/gone")->unpublish();
  const TRef<ZvObject*> subscriber = Subscribe("/work");
  // Their folders are "/", "/work/deeper" and "/workshop"; none equals "/work".
  for (const char* elsewhere : {"/work", "/work/deeper/b", "/workshop/c"})
    Publish(3, elsewhere)->unpublish();
  Publish(4, "/work/.d.wyrf", ZvProgressPhysicalFileURLKey)->unpublish();
  // Already out, so no second "+1"; likewise the second unpublish below brings no second "-1".
  earlier->publish();
  earlier->unpublish();
  earlier->unpublish();
  EXPECT_THAT(Heard(), ElementsAre("+1", "+4", "-4", "-1"));
  ZvProgress::removeSubscriber(subscriber.get());
  EXPECT_THAT(Heard(), IsEmpty());
}

TEST_F(PublishedProgress, RemovingASubscriberRunsWhatItIsOwedOnce) {
  const TRef<ZvObject*> subscriber = Subscribe("/owed");
  const TRef<ZvProgress*> progress = Publish(1, "/owed/a");
  EXPECT_THAT(Heard(), ElementsAre("+1"));
  ZvProgress::removeSubscriber(subscriber.get());
  EXPECT_THAT(Heard(), ElementsAre("-1"));
  // The removal has already run the handler for this one, so its withdrawal must stay silent.
  progress->unpublish();
  Publish(2, "/owed/b")->unpublish();
  ZvProgress::removeSubscriber(subscriber.get());
  EXPECT_THAT(Heard(), IsEmpty());
}

}  // namespace
