#include "foundation/KeyValueObserver.h"

#include <gtest/gtest.h>

namespace {

struct KeyValueObserverTest : testing::Test {
  void Change() {
    ZvChangeValue(object.get(), "state"_qk, [] {});
  }
  TKeyValueObserver Observe() {
    TKeyValueObserver observer;
    observer.StartObserving(
        object.get(), "state", [this] { ++calls; }, 0);
    return observer;
  }

  TRef<ZvObject*> object = ZvMutableArray::withCapacity(0);
  int calls = 0;
};

TEST_F(KeyValueObserverTest, ObservationGoesWhereTheObserverIsMoved) {
  TKeyValueObserver first = Observe();
  Change();
  EXPECT_EQ(calls, 1);
  {
    const TKeyValueObserver second = std::move(first);
    first.StopObserving();
    Change();
    EXPECT_EQ(calls, 2);
  }
  Change();
  EXPECT_EQ(calls, 2);
}

TEST_F(KeyValueObserverTest, EmptyingAListEndsItsObservations) {
  std::vector<TKeyValueObserver> list;
  TRef<ZvObject*> seen;
  for (const char* key : {"state", "other"}) {
    TKeyValueObserver::StartObserving(
        list, object.get(), key,
        [&](ZvDictionary* change) { seen = change->objectForKey(ZvKeyValueChangeNewKey); },
        ZvKeyValueObservingOptionNew);
  }
  Change();
  EXPECT_EQ(seen, kQkNull);
  seen = nullptr;
  list.clear();
  Change();
  EXPECT_EQ(seen, nullptr);
}

TEST_F(KeyValueObserverTest, ObserverMayOutliveItsObject) {
  TKeyValueObserver observer = Observe();
  object = nullptr;
  observer.StopObserving();
}

}  // namespace
