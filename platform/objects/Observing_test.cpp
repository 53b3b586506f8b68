/*
 * Checks observing with a Progress, whose count changes through ZvChangeValue, and a Recorder,
 * which keeps the number of calls and the last change. The fixture makes a new pair for each test.
 * Options of 0 ask for the call alone, without values.
 */
#include "platform/objects/Observing.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "platform/objects/Values.h"

namespace {

class Progress final : public ZvObject {
 public:
  void setCount(int64_t count) {
    // The assignment must happen inside the function: ZvChangeValue reads the old value before
    // running it and the new one after.
    ZvChangeValue(this, "count"_qk, [&] { fCount = count; });
  }
  TRef<ZvObject*> valueForKey(std::string_view key) const override {
    return key == "count" ? ZvNumber::with(fCount.load()) : nullptr;
  }

 private:
  std::atomic<int64_t> fCount = 0;
};

class Recorder final : public ZvObserver {
 public:
  void observeValueForKeyPath(QkStringRef, ZvObject*, ZvDictionary* change) override {
    ++fCalls;
    // Takes a reference, because Tell drops its own when it returns.
    fChange = change;
  }
  std::string LastChange(ZvString* key) const {
    const ZvObject* const value = fChange->objectForKey(key);
    return value ? value->description() : "";
  }

  int fCalls = 0;
  TRef<ZvDictionary*> fChange;
};

struct ObservingTest : testing::Test {
  void Observe(ZvString* key, unsigned long options) {
    ZvAddObserver(progress.get(), recorder.get(), key, options);
  }
  const TRef<Progress*> progress{TAutoRef(new Progress)};
  const TRef<Recorder*> recorder{TAutoRef(new Recorder)};
};

TEST_F(ObservingTest, ObserverHearsWhatItAskedFor) {
  Observe("count"_qk, ZvKeyValueObservingOptionNew | ZvKeyValueObservingOptionOld);
  progress->setCount(5);
  EXPECT_EQ(recorder->fCalls, 1);
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeOldKey), "0");
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeNewKey), "5");
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeKindKey), "1");
}

TEST_F(ObservingTest, FirstValueCanComeAtOnce) {
  // The value arrives inside ZvAddObserver, so the starting 0 is seen without any change.
  Observe("count"_qk, ZvKeyValueObservingOptionInitial | ZvKeyValueObservingOptionNew);
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeNewKey), "0");
}

TEST_F(ObservingTest, RemovalsAreTold) {
  Observe("items"_qk, ZvKeyValueObservingOptionNew | ZvKeyValueObservingOptionOld);
  // Progress has no value for this key and needs none: the removed element is handed over
  // directly. The kind is Removal, 3, and the null new value reads as an empty string.
  ZvTellChange(progress.get(), "items"_qk, ZvKeyValueChange::Removal, "gone"_qk, nullptr);
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeKindKey), "3");
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeOldKey), "gone");
  EXPECT_EQ(recorder->LastChange(ZvKeyValueChangeNewKey), "");
}

TEST_F(ObservingTest, OtherPropertiesAndRemovedObserversAreLeftAlone) {
  // This observation stays in place, so the test also shows that a change of count does not reach
  // an observer of another key.
  Observe("other"_qk, 0);
  Observe("count"_qk, 0);
  ZvRemoveObserver(progress.get(), recorder.get(), "count"_qk);
  progress->setCount(1);
  EXPECT_EQ(recorder->fCalls, 0);
}

// An observer that removes itself, and with it the last reference, while it is told.
TEST_F(ObservingTest, ObserverMayGoWhileItIsTold) {
  class Once final : public ZvObserver {
   public:
    explicit Once(int& calls) : fCalls(calls) {}
    void observeValueForKeyPath(QkStringRef key, ZvObject* object, ZvDictionary*) override {
      // This drops the reference held by the object's side. The copied observation that
      // ZvChangeValue is going through still holds one, so fCalls can be reached afterwards.
      ZvRemoveObserver(object, this, key);
      ++fCalls;
    }
    int& fCalls;
  };
  int calls = 0;
  ZvAddObserver(progress.get(), TAutoRef(new Once(calls)).get(), "count"_qk, 0);
  progress->setCount(1);
  progress->setCount(2);
  EXPECT_EQ(calls, 1);
}

TEST_F(ObservingTest, ObserversComeAndGoWhileOthersChangeTheValue) {
  class Silent final : public ZvObserver {
    void observeValueForKeyPath(QkStringRef, ZvObject*, ZvDictionary*) override {}
  };
  std::thread changer([this] {
    for (int i = 0; i < 2000; ++i) progress->setCount(i);
  });
  for (int i = 0; i < 500; ++i) {
    // Given up at the end of each round, while the changer may still be telling it; the changer's
    // copied observation keeps it alive until then.
    const TRef<Silent*> observer{TAutoRef(new Silent)};
    ZvAddObserver(progress.get(), observer.get(), "count"_qk, ZvKeyValueObservingOptionOld);
    ZvRemoveObserver(progress.get(), observer.get(), "count"_qk);
  }
  // The thread uses the fixture's progress, so it must end before the fixture does.
  changer.join();
}

}  // namespace
