// Some switches are read on every call, so that a change takes effect at once.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "foundation/Preferences.h"
#include "platform/system/Preferences.h"

namespace {

void ReadSwitch(benchmark::State& state) {
  std::string folder = "/tmp/tamsket-bench.XXXXXX";
  if (!mkdtemp(folder.data())) return state.SkipWithError("no folder for the preferences");
  std::ofstream(folder + "/com.corvell.tamsket.plist")
      << "<plist><dict><key>Switch</key><true/></dict></plist>";
  QkPreferencesSetFolder(folder);
  for (auto _ : state) benchmark::DoNotOptimize(PrefsBool("Switch"_qk, false, false));
  std::filesystem::remove_all(folder);
}
BENCHMARK(ReadSwitch);

}  // namespace
