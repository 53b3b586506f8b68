// What it costs to know an item's volume, which every record of an item asks.
#include <benchmark/benchmark.h>

#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "platform/volumes/Mounts.h"

namespace {

void CurrentMountTable(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(MountTable::current());
}
// Runs with one, two and four threads, to show whether callers hold each other up.
BENCHMARK(CurrentMountTable)->ThreadRange(1, 4);

void RecordOfAKnownVolume(benchmark::State& state) {
  const TRef<QkURLRef> item = TQkURLInfo::BootURL();
  // Keeps the volume's record in use during the loop, so that the lookups can find it.
  const TFSVolumeInfo::Ptr held = TFSVolumeInfo::GetVolumeInfoFor(item.get());
  for (auto _ : state) benchmark::DoNotOptimize(TFSVolumeInfo::GetVolumeInfoFor(item.get()));
}
BENCHMARK(RecordOfAKnownVolume);

void RecordOfANewVolume(benchmark::State& state) {
  const TRef<QkURLRef> item = TQkURLInfo::BootURL();
  // Nothing holds the record here: the result of each pass is let go before the next one asks.
  for (auto _ : state) benchmark::DoNotOptimize(TFSVolumeInfo::GetVolumeInfoFor(item.get()));
}
BENCHMARK(RecordOfANewVolume);

}  // namespace
