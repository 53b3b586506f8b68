// What an operation costs beside the work that it is there for.
#include <benchmark/benchmark.h>

#include <thread>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "bench/RunOperation.h"
#include "fsaccess/walking/OperationSizer.h"
#include "tests/MountedVolume.h"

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

double SecondsFor(const TNodePtrs& nodes, size_t count) {
  OperationRunner runner;
  for (size_t i = 0; i < count; ++i) runner.Add(nodes[i], kOperationMove);
  return runner.Run(TAutoRef<TOperation*>(new IdleOperation(runner.Selector())));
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

// The goal: a rename or a move within a volume takes at most 20 ms.
void MovesAnItem(benchmark::State& state) {
  const LargeFolder folder(/*count=*/100);
  std::filesystem::create_directory(folder.path / "other");
  const TNodePtr places[] = {NodeInOpenGraph(folder.path / "other"), NodeInOpenGraph(folder.path)};
  const TNodePtr item = NodeInOpenGraph(folder.path / LargeFolder::Name(0));
  double longest = 0;
  int moves = 0;
  for (auto _ : state) {
    OperationRunner runner;
    runner.Add(item, kOperationMove, places[moves++ % 2]);
    const double seconds = runner.Run(CreateNewOperation(runner.Selector(), {}, {}));
    longest = std::max(longest, seconds);
    if (runner.First().completedOperation != kOperationMove) state.SkipWithError("not moved");
  }
  state.counters["longestMs"] = longest * 1000;
}
BENCHMARK(MovesAnItem)->Unit(benchmark::kMillisecond)->Iterations(100);

// The goal: a cancel takes effect within 100 ms, inside a file of any size. From then on the copy
// does not grow. Removing what is there of it takes the file system some more time.
void CancelsInALargeFile(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  const MountedVolume volume("mkfs.ext4 -q -F", "noatime", uintmax_t{6} << 30);
  if (!volume.IsMounted()) return state.SkipWithError("needs root");
  MountedVolume::Run("dd bs=1M count=2048 if=/dev/urandom of=" + volume.Path("file"));
  std::filesystem::create_directory(volume.Path("to"));
  std::chrono::duration<double, std::milli> effect{0}, end{0};
  for (auto _ : state) {
    OperationRunner runner;
    runner.Add(NodeInOpenGraph(volume.Path("file")), kOperationCopy,
               NodeInOpenGraph(volume.Path("to")));
    const auto task = runner.Start(CreateNewOperation(runner.Selector(), {}, {}));
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    const Clock::time_point start = Clock::now();
    task->Cancel();
    std::error_code isGone;
    uintmax_t size = 0;
    while (!isGone) {
      const uintmax_t now = std::filesystem::file_size(volume.Path("to/file"), isGone);
      if (!isGone && now > std::exchange(size, now))
        effect = std::max<decltype(effect)>(effect, Clock::now() - start);
    }
    runner.Wait();
    end = std::max<decltype(end)>(end, Clock::now() - start);
    if (runner.First().completedOperation != kOperationNone) state.SkipWithError("too late");
  }
  state.counters["effectMs"] = effect.count();
  state.counters["endMs"] = end.count();
}
BENCHMARK(CancelsInALargeFile)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
