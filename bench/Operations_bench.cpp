// What an operation costs beside the work that it is there for.
#include <benchmark/benchmark.h>

#include <semaphore>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "fsaccess/walking/OperationSizer.h"
#include "operations/OperationTask.h"

namespace {

// The goal: sizing a tree for a copy takes at most a tenth more than walking it.
void SizingForACopy(benchmark::State& state) {
  const char* const tree = "/usr/share";
  const auto source = std::make_shared<TQkURLInfo>();
  source->Initialize(tree);
  Cost walking, sizing;
  for (auto _ : state) {
    const size_t walked = Measure(walking, [&] {
      TDeepQkURLIterator walk(*source, {.keys = TQkURLInfo::GetBasicInfoPropertyKeys(),
                                        .kind = CopyOperationKind::Sizing});
      const auto item = std::make_shared<TQkURLInfo>();
      size_t count = 0;
      for (TDeepQkURLIterator::Step step; walk.Next(item, step) == kStatusOK; step = {}) ++count;
      return count;
    });
    const int64_t sized = Measure(sizing, [&] {
      TCopyChecks checks(source, {});
      TOperationSizer sizer({.fSource = source, .fBlockSize = 4096});
      sizer.SetCopyChecks(&checks);
      sizer.ComputeSizeWithTimeout(0);
      return sizer.RunningTotals().fFSItems;
    });
    if (static_cast<size_t>(sized) != walked + 1) state.SkipWithError("other items");
  }
  state.counters["ofTheWalk"] = sizing.seconds / walking.seconds;
}
BENCHMARK(SizingForACopy)->Unit(benchmark::kMillisecond)->Iterations(3);

class IdleOperation final : public TOperation {
 public:
  explicit IdleOperation(const OperationSelector& selector)
      : TOperation(selector, kOperationNoOptions) {}
  int32_t OperationSize(const TNodePtr&, const TNodePtr&, TOperationRecord&) override { return 0; }
};

struct Records {
  static OperationRecord* Next(void* context) {
    auto& self = *static_cast<Records*>(context);
    return self.position < self.all.size() ? &self.all[self.position++] : nullptr;
  }
  std::vector<OperationRecord> all;
  size_t position = 0;
  std::binary_semaphore end{0};
};

double SecondsFor(const TNodePtrs& nodes, size_t count) {
  Records records;
  for (size_t i = 0; i < count; ++i) {
    records.all.push_back({});
    records.all.back().source = TNode::AsNodeRef(nodes[i].get());
    records.all.back().requestedOperation = kOperationMove;
  }
  OperationOptionsBlock options = {};
  OperationIterator iterator = {&records,
                                [](void* context) {
                                  static_cast<Records*>(context)->position = 0;
                                  return Records::Next(context);
                                },
                                Records::Next};
  const VKBlock completion{[](void* context) { static_cast<Records*>(context)->end.release(); },
                           {&records, nullptr, nullptr}};
  VKOperationHandlers handlers = {};
  handlers.completion = &completion;
  const TRef<TOperation*> operation =
      TAutoRef<TOperation*>(new IdleOperation({&iterator, &options}));
  operation->SetHandlers(handlers);
  const auto start = std::chrono::steady_clock::now();
  TNodeOperationTask::Make(operation)->Run();
  records.end.acquire();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The goal: ten times as many records take about ten times as long.
void TenTimesTheRecords(benchmark::State& state) {
  const LargeFolder folder;
  const TNodePtr node = NodeInOpenGraph(folder.path);
  node->PopulateIfNeeded(/*prefetch=*/false);
  const TNodePtrs nodes = node->CopyChildren();
  double few = 0, many = 0;
  for (auto _ : state) {
    few += SecondsFor(nodes, kFiles / 10);
    many += SecondsFor(nodes, kFiles);
  }
  state.counters["times"] = many / few;
}
BENCHMARK(TenTimesTheRecords)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
