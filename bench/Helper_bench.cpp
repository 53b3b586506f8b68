// What it costs to have the helper program.
#include <benchmark/benchmark.h>

#include "services/HelperContext.h"

namespace {

// From its start to its first answer. The goal: a few milliseconds.
void StartingTheHelper(benchmark::State& state) {
  SetProgramFolder(TAMSKET_PROGRAMS);
  for (auto _ : state) {
    TVKHelperContext helper;
    if (helper.Connect() != kStatusOK) state.SkipWithError("no helper");
    state.PauseTiming();
    helper.Quit();
    state.ResumeTiming();
  }
}
BENCHMARK(StartingTheHelper)->Unit(benchmark::kMillisecond)->UseRealTime();

// With the wait for its end, as when a single request needs it.
void OneRequest(benchmark::State& state) {
  SetProgramFolder(TAMSKET_PROGRAMS);
  for (auto _ : state) {
    TVKHelperContext helper;
    if (helper.Connect() != kStatusOK ||
        helper.DeletePath("/no/item", /*deleteLocked=*/false, /*deleteBusy=*/false) == kStatusOK)
      state.SkipWithError("no helper");
  }
}
BENCHMARK(OneRequest)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
