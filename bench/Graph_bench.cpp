// Large folders in the live graph, against a plain loop of system calls: their first listing, the
// next one, and the changes that would take quadratic time if each child were searched for.
#include <benchmark/benchmark.h>

#include <thread>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/NodeIterator.h"
#include "nodes/sync/SyncOptions.h"

namespace {

// A folder's node, new and not yet listed. It leaves the graph again with all its children.
class FolderInGraph {
 public:
  explicit FolderInGraph(const LargeFolder& folder) : fNode(NodeInOpenGraph(folder.path)) {
    // A file that was written just now is compared in full at the next listing.
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
  }
  ~FolderInGraph() { fNode->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr); }

  // Counts the children, as a client does. The first time, this lists the folder.
  size_t Iterate() const {
    size_t count = 0;
    const auto iterator = fNode->NewNodeIterator(/*request=*/nullptr, kNoOptions);
    for (TNodePtr child = iterator->First(); child; child = iterator->Next()) ++count;
    return count;
  }
  size_t Synchronize() const {
    fNode->HandleSync(kSyncPopulate);
    return static_cast<size_t>(fNode->GetChildrenCount());
  }
  TNode* operator->() const { return fNode.get(); }

 private:
  TNodePtr fNode;
};

void Expect(benchmark::State& state, size_t children, size_t files) {
  if (children != files) state.SkipWithError("the graph differs from the disk");
}

void MeasurePlainLoop(Cost& cost, const LargeFolder& folder) {
  Measure(cost, [&] { return ListPlainly(folder.path.c_str()); });
}

void MeasurePopulation(benchmark::State& state, Cost& cost, const LargeFolder& folder) {
  const FolderInGraph node(folder);
  Expect(state, Measure(cost, [&] { return node.Iterate(); }), folder.files);
}

// The goals: the plain loop's time, and 500 bytes a node.
void GraphPopulation(benchmark::State& state) {
  const LargeFolder folder;
  Cost plain, own;
  for (auto _ : state) {
    MeasurePlainLoop(plain, folder);
    MeasurePopulation(state, own, folder);
    state.SetIterationTime(own.lastSeconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
  state.counters["bytes_a_node"] = own.bytesAnItem;
}
BENCHMARK(GraphPopulation)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

// The goal: no more than 12 times as long for ten times the files.
void GraphPopulationOfAMillion(benchmark::State& state) {
  const LargeFolder small, large(10 * kFiles);
  Cost plainSmall, plainLarge, ownSmall, ownLarge;
  for (auto _ : state) {
    MeasurePlainLoop(plainSmall, small);
    MeasurePopulation(state, ownSmall, small);
    MeasurePlainLoop(plainLarge, large);
    MeasurePopulation(state, ownLarge, large);
    state.SetIterationTime(ownLarge.lastSeconds);
  }
  state.counters["time_over_tenth"] = ownLarge.seconds / ownSmall.seconds;
  state.counters["plain_time_over_tenth"] = plainLarge.seconds / plainSmall.seconds;
}
BENCHMARK(GraphPopulationOfAMillion)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

// The goal: 0.7 of the plain loop's time. The first run also sorts the children.
void GraphSynchronizationAfterOneChange(benchmark::State& state) {
  const LargeFolder folder;
  const FolderInGraph node(folder);
  size_t files = node.Iterate();
  Cost plain, own;
  for (auto _ : state) {
    MeasurePlainLoop(plain, folder);
    folder.Add(files++, 1);
    Expect(state, Measure(own, [&] { return node.Synchronize(); }), files);
    state.SetIterationTime(own.lastSeconds);
    state.counters.try_emplace("first_time_over_plain", own.seconds / plain.seconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
}
BENCHMARK(GraphSynchronizationAfterOneChange)
    ->UseManualTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

// Only plain files can be passed over. Every other child gets a new record and is compared.
void GraphSynchronizationOfSubfolders(benchmark::State& state) {
  constexpr size_t kSubfolders = 10'000;
  const LargeFolder folder(0);
  for (size_t i = 0; i < kSubfolders; ++i)
    std::filesystem::create_directory(folder.path / std::to_string(i));
  const FolderInGraph node(folder);
  node.Iterate();
  Cost plain, own;
  for (auto _ : state) {
    MeasurePlainLoop(plain, folder);
    Expect(state, Measure(own, [&] { return node.Synchronize(); }), kSubfolders);
    state.SetIterationTime(own.lastSeconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
}
BENCHMARK(GraphSynchronizationOfSubfolders)
    ->UseManualTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

// Times the synchronisation that follows a change of a listed folder.
void MeasureChange(benchmark::State& state, size_t filesAfterwards, auto change) {
  Cost plain, own;
  for (auto _ : state) {
    const LargeFolder folder;
    const FolderInGraph node(folder);
    node.Iterate();
    node.Synchronize();
    MeasurePlainLoop(plain, folder);
    change(folder);
    Expect(state, Measure(own, [&] { return node.Synchronize(); }), filesAfterwards);
    state.SetIterationTime(own.lastSeconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
}

void GraphAllChildrenVanished(benchmark::State& state) {
  MeasureChange(state, 0, [](const LargeFolder& folder) {
    for (size_t i = 0; i < kFiles; ++i) std::filesystem::remove(folder.path / folder.Name(i));
  });
}
BENCHMARK(GraphAllChildrenVanished)->UseManualTime()->Iterations(2)->Unit(benchmark::kMillisecond);

// Each new file might be the one that is missing, under another name.
void GraphManyNewFiles(benchmark::State& state) {
  MeasureChange(state, kFiles + kFiles / 2 - 1, [](const LargeFolder& folder) {
    folder.Add(kFiles, kFiles / 2);
    std::filesystem::remove(folder.path / folder.Name(0));
  });
}
BENCHMARK(GraphManyNewFiles)->UseManualTime()->Iterations(2)->Unit(benchmark::kMillisecond);

// A child gets its new name, and is then found by it.
void GraphOneRename(benchmark::State& state) {
  const LargeFolder folder;
  const FolderInGraph node(folder);
  node.Iterate();
  size_t renamed = 0;
  for (auto _ : state) {
    const std::string name = folder.Name(renamed++ * 97), newName = "Old " + name;
    const TNodePtr child = node->GetChildrenList()->Find(TString(name));
    std::filesystem::rename(folder.path / name, folder.path / newName);
    const auto record = std::make_shared<TFSInfo>();
    record->Initialize((folder.path / newName).c_str());

    const auto start = std::chrono::steady_clock::now();
    child->SetFSInfo(record, /*keepProviderItem=*/true);
    const bool isFound = node->GetChildrenList()->Find(record->Name()) == child;
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    if (!isFound) state.SkipWithError("the child is not at its place");
  }
}
BENCHMARK(GraphOneRename)->UseManualTime()->Iterations(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
