/*
 * Times what it costs to take and drop a reference to an object, and to cast one to its class. The
 * counting benchmarks run with one thread and with eight, so that the price of sharing a count
 * between threads shows beside the plain price.
 */
#include <benchmark/benchmark.h>

#include "foundation/Cast.h"
#include "foundation/RefCount.h"
#include "platform/objects/String.h"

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

// The system's own classes count themselves with more checks.
void RetainAndReleaseCounted(benchmark::State& state) {
  // Starts at one, so that the pairs of calls never bring it down to zero, however the threads
  // interleave.
  static std::atomic<int> shared = 1;
  for (auto _ : state) {
    TRefCount::Retain(shared);
    benchmark::DoNotOptimize(TRefCount::Release(shared));
  }
}
BENCHMARK(RetainAndReleaseCounted)->Threads(1)->Threads(8)->UseRealTime();

// What reading a value as an object of one class costs.
void CastToClass(benchmark::State& state) {
  // Held by its base class, so that the cast has something to find out.
  const TRef<ZvObject*> object = ZvString::withUTF8("text");
  for (auto _ : state) benchmark::DoNotOptimize(obix_cast<ZvString>(object.get()));
}
BENCHMARK(CastToClass);

}  // namespace
