// What a property costs through the exported functions.
#include <benchmark/benchmark.h>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "nodes/children/NodeIterator.h"
#include "tamsket/Properties.h"

namespace {

// -- One property that is known already

void PropertyOfNode(benchmark::State& state) {
  // Found before the loop, so that opening the graph is not timed.
  const TNodePtr node = NodeInOpenGraph("/");
  for (auto _ : state) {
    bool isFolder = false;
    // Wraps the address of isFolder, which is where the answer arrives.
    TPropertyReference reference(&isFolder);
    node->GetProperty(prIsFolder, reference, /*request=*/nullptr, kNoOptions);
    benchmark::DoNotOptimize(isFolder);
  }
}
BENCHMARK(PropertyOfNode);

void PropertyThroughExportedFunction(benchmark::State& state) {
  // Takes over the reference that the copy returns and releases it at the end. Node and property
  // are the same as in PropertyOfNode, so the difference between the two results is the price of
  // the exported function.
  const TAutoRef<NodeRef> node(NodeInOpenGraph("/").CopyAsNodeRef());
  for (auto _ : state) {
    bool isFolder = false;
    NodeGetPropertyAsBool(node.get(), prIsFolder, &isFolder, /*request=*/nullptr, kNoOptions);
    benchmark::DoNotOptimize(isFolder);
  }
}
BENCHMARK(PropertyThroughExportedFunction);

// -- What a file browser needs to sort a large folder

void SortRecords(benchmark::State& state) {
  const LargeFolder folder;
  const TNodePtr node = NodeInOpenGraph(folder.path);
  // Keeps the children alive: the sort records hold bare pointers to them.
  std::vector<TRef<NodeRef>> children;
  const auto iterator = node->NewNodeIterator(/*request=*/nullptr, kNoOptions);
  for (TNodePtr child = iterator->First(); child; child = iterator->Next())
    children.push_back(TAutoRef(child.CopyAsNodeRef()));
  std::vector<NodeSortRecord> records(children.size());

  for (auto _ : state) {
    for (size_t i = 0; i < records.size(); ++i) {
      // Clears the strings of the previous iteration, which are released already, before the
      // record is used again.
      records[i] = {};
      records[i].node = children[i].get();
    }
    const auto start = std::chrono::steady_clock::now();
    // One call fills all records, and it is told the size of a record. Only this call is timed.
    const VKStatus status =
        _NodeCopyValuesForSortRecordArray(static_cast<uint32_t>(records.size()), records.data(),
                                          sizeof records[0], prKind, prModificationDate);
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    if (status != kStatusOK) state.SkipWithError("a record was not filled");
    for (const NodeSortRecord& record : records) {
      // The strings in a filled record belong to the caller. They are released after the time is
      // taken, or each iteration would leave them behind.
      for (const void* string : {record.name, record.displayName, record.string}) QkRelease(string);
    }
  }
  // Takes the folder's node out of the graph before LargeFolder deletes the files on return.
  node->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr);
}
// The first run lists the folder again, with all properties.
BENCHMARK(SortRecords)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
