// What one event costs: queueing it for one registration, and taking and freeing it. Beside it
// stands the least that any queue between threads does.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <array>
#include <deque>
#include <mutex>

#include "events/EventQueue.h"
#include "nodes/Node.h"

namespace {

// One iteration queues or drains this many events. Timings and byte counts are divided by it, so a
// change leaves the figures for one event comparable.
constexpr int kEvents = 100'000;

// A client with one registration, on a virtual node, so that no disk takes part.
class ObservedNode {
 public:
  ObservedNode() {
    TContext::CountOpen();
    fNode->RegisterChangeNotification(fNotifier.get(), kNotifySelf);
  }
  // Undoes the constructor's steps while the members still exist: the registration goes first,
  // then the queue that it delivers to, then the count.
  ~ObservedNode() {
    fNode->UnregisterChangeNotification(fNotifier.get(), fNode, kNotifySelf);
    TBlockingEventQueue::RemoveClientQueue(fQueue);
    TContext::CountClose();
  }

  void Send() const {
    for (int i = 0; i < kEvents; ++i) fNode->SendNotification(kEventMoved, fNode);
  }
  // As a client does, which names its queue in each call.
  int Take() const {
    // The queue is looked up again for each event and once more for the call that finds nothing,
    // so 100,000 events cost 100,001 lookups. What is taken is dropped at once.
    int taken = 0;
    while (TBlockingEventQueue::EventQueueFromID(fQueue)->TakeNextEvent()) ++taken;
    return taken;
  }

 private:
  const TNodePtr fNode =
      TNode::CreateNode({}, std::make_shared<TFSInfo>(FSInfoVirtualType::Document));
  const OpaqueEventQueue fQueue = TBlockingEventQueue::CreateEventQueue();
  // Takes fQueue, so it must stay declared after it: members are initialised in the order of their
  // declaration.
  const TRef<TClientChangeNotifier*> fNotifier =
      TClientChangeNotifier::Make({}, fQueue, nullptr, DispatchQueue::make("client").get());
};

void ReportTimeForOne(benchmark::State& state) {
  using enum benchmark::Counter::Flags;
  // The rate is multiplied by the iterations, divided by the time and then inverted, which gives
  // seconds for one event. Ten iterations in 0.05 s are 20,000,000 events a second, shown as 50
  // ns.
  state.counters["each"] = benchmark::Counter(kEvents, kIsIterationInvariantRate | kInvert);
}

void QueueEvents(benchmark::State& state) {
  const ObservedNode observed;
  for (auto _ : state) {
    state.PauseTiming();
    const size_t before = mallinfo2().uordblks;
    state.ResumeTiming();
    observed.Send();
    state.PauseTiming();
    // Read before the events are taken, while they still occupy memory. Each iteration overwrites
    // the figure, so the last one is reported.
    state.counters["bytes"] = static_cast<double>(mallinfo2().uordblks - before) / kEvents;
    // Empties the queue outside the timing, so that the next iteration starts with none waiting.
    if (observed.Take() != kEvents) state.SkipWithError("events were lost");
    state.ResumeTiming();
  }
  ReportTimeForOne(state);
}
BENCHMARK(QueueEvents)->Unit(benchmark::kMillisecond);

void TakeAndFreeEvents(benchmark::State& state) {
  const ObservedNode observed;
  for (auto _ : state) {
    state.PauseTiming();
    observed.Send();
    state.ResumeTiming();
    if (observed.Take() != kEvents) state.SkipWithError("events were lost");
  }
  ReportTimeForOne(state);
}
BENCHMARK(TakeAndFreeEvents)->Unit(benchmark::kMillisecond);

void QueueAndTakePlainRecords(benchmark::State& state) {
  using Record = std::array<std::byte, sizeof(WvNodeEvent)>;
  std::mutex mutex;
  std::deque<std::unique_ptr<Record>> queue;
  for (auto _ : state) {
    for (int i = 0; i < kEvents; ++i) {
      const std::lock_guard guard(mutex);
      // One allocation of an event's size under one lock, with no other thread competing for it.
      queue.push_back(std::make_unique<Record>());
    }
    for (int i = 0; i < kEvents; ++i) {
      const std::lock_guard guard(mutex);
      queue.pop_front();
    }
  }
  ReportTimeForOne(state);
}
BENCHMARK(QueueAndTakePlainRecords)->Unit(benchmark::kMillisecond);

}  // namespace
