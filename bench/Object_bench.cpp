#include <benchmark/benchmark.h>

#include "platform/String.h"

namespace {

void RetainAndRelease(benchmark::State& state) {
  static const TRef<ZvString*> shared = ZvString::withUTF8("shared by all threads");
  for (auto _ : state) benchmark::DoNotOptimize(TRef<ZvString*>(shared));
}
BENCHMARK(RetainAndRelease)->Threads(1)->Threads(8)->UseRealTime();

void RetainAndReleaseConstant(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(TRef<ZvString*>("constant"_qk));
}
BENCHMARK(RetainAndReleaseConstant)->Threads(1)->Threads(8)->UseRealTime();

}  // namespace
