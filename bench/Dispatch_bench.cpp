// A million small blocks through queues, beside one thread that runs them from a vector.

#include <benchmark/benchmark.h>

#include <vector>

#include "platform/threads/Dispatch.h"

namespace {

constexpr int64_t kBlocks = 1'000'000;

struct alignas(64) Counter {
  int64_t value = 0;
};

void MillionBlocksWithoutAQueue(benchmark::State& state) {
  Counter counter;
  std::vector<Block> blocks;
  for (auto _ : state) {
    blocks.clear();
    for (int64_t i = 0; i < kBlocks; ++i) blocks.push_back([&counter] { ++counter.value; });
    for (const Block& block : blocks) block();
  }
  benchmark::DoNotOptimize(counter);
}
BENCHMARK(MillionBlocksWithoutAQueue)->Unit(benchmark::kMillisecond)->UseRealTime();

// One thread gives the blocks to the queues in turn.
void MillionBlocksThroughSerialQueues(benchmark::State& state) {
  const auto count = static_cast<size_t>(state.range(0));
  std::vector<TRef<DispatchQueue*>> queues;
  for (size_t i = 0; i < count; ++i) queues.push_back(DispatchQueue::make("benchmark"));
  std::vector<Counter> counters(count);
  for (auto _ : state) {
    for (size_t i = 0; i < kBlocks; ++i) {
      queues[i % count]->async([counter = &counters[i % count]] { ++counter->value; });
    }
    for (const TRef<DispatchQueue*>& queue : queues) queue->sync([] {});
  }
}
BENCHMARK(MillionBlocksThroughSerialQueues)
    ->Arg(1)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
