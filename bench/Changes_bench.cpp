// From a change on disk to the client's event, beside a plain reader of inotify; and what watching
// costs while the disk is busy, and while it is quiet.
#include <benchmark/benchmark.h>
#include <sys/inotify.h>
#include <sys/resource.h>

#include <thread>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "tests/NodeClient.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

double MillisecondsSince(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Returns only after the first sync is complete, so the initial listing of the folder is not
// measured as part of a later change.
TNodePtr Observe(NodeClient& client, const std::filesystem::path& path) {
  const TNodePtr node = NodeInOpenGraph(path);
  client.Observe(node);
  client.WaitFor(kEventSyncCompleted, node);
  return node;
}

// Measures the least that any watcher could need: the time from just before a file is created
// until a blocked read of inotify returns.
double PlainLatency(const LargeFolder& folder, size_t number) {
  const int notices = inotify_init();
  inotify_add_watch(notices, folder.path.c_str(), IN_CREATE);
  Clock::time_point start;
  std::jthread writer([&] {
    // Gives the calling thread time to block in read(), so that waking it is part of the latency.
    std::this_thread::sleep_for(10ms);
    start = Clock::now();
    folder.Add(number, 1);
  });
  // Ample for a notice: its header is 16 bytes, and a name takes at most 256 more with its
  // terminator.
  char buffer[4096];
  benchmark::DoNotOptimize(read(notices, buffer, sizeof buffer));
  const double latency = MillisecondsSince(start);
  close(notices);
  return latency;
}

// The goals: 1 ms for 100 items, 5 ms at the slowest; 50 ms for 10,000 items.
void ChangeToEventAfterAQuietSecond(benchmark::State& state) {
  // The plain reader gets a folder that the client does not observe, so its files cause the client
  // no work.
  const LargeFolder folder(static_cast<size_t>(state.range(0))), unobserved(0);
  NodeClient client;
  Observe(client, folder.path);
  std::vector<double> own, plain;
  for (auto _ : state) {
    // Goes on after the names already in the folder: with 100 files the first new one is number
    // 100, then 101, as `own` grows by one in each pass.
    const size_t number = folder.files + own.size();
    plain.push_back(PlainLatency(unobserved, number));
    std::this_thread::sleep_for(1500ms);  // the file's later notices count as changes too
    // Handles what is still pending, so the time below covers only the new file.
    client.RunWakeUps();
    const auto start = Clock::now();
    folder.Add(number, 1);
    if (!client.WaitFor(kEventChildAdded, LargeFolder::Name(number))) state.SkipWithError("lost");
    own.push_back(MillisecondsSince(start));
    // The benchmark library wants seconds, and the list holds milliseconds.
    state.SetIterationTime(own.back() / 1000);
  }
  std::ranges::sort(own);
  std::ranges::sort(plain);
  // With 25 passes this is index 12 of the sorted times, with twelve on either side.
  state.counters["median_ms"] = own[own.size() / 2];
  state.counters["slowest_ms"] = own.back();
  state.counters["plain_median_ms"] = plain[plain.size() / 2];
}
BENCHMARK(ChangeToEventAfterAQuietSecond)
    ->Arg(100)
    ->Arg(10'000)
    ->UseManualTime()
    ->Iterations(25)
    ->Unit(benchmark::kMillisecond);

// The goals: 21 wake-ups in ten seconds; the last change is told of within 1.3 s.
void ChangesOfABusyMinute(benchmark::State& state) {
  const LargeFolder folder(static_cast<size_t>(state.range(0)));
  NodeClient client;
  Observe(client, folder.path);
  for (auto _ : state) {
    const int wakeUpsBefore = client.RunWakeUps();
    size_t number = folder.files;
    // Adds about a hundred files a second for a minute and lets the client handle its wake-ups
    // after each, as a running program would.
    for (const auto end = Clock::now() + 60s; Clock::now() < end; client.RunWakeUps()) {
      std::this_thread::sleep_for(10ms);
      folder.Add(number++, 1);
    }
    const auto start = Clock::now();
    // RunWakeUps returns a running total, so the difference is that of the minute, and a sixth of
    // it is that of ten seconds: 126 wake-ups give 21.
    state.counters["wake_ups_in_10_s"] = (client.RunWakeUps() - wakeUpsBefore) / 6.0;
    // `number` was raised after the last file was added, so that file is one below it.
    if (!client.WaitFor(kEventChildAdded, LargeFolder::Name(number - 1)))
      state.SkipWithError("lost");
    state.SetIterationTime(MillisecondsSince(start) / 1000);
  }
}
BENCHMARK(ChangesOfABusyMinute)
    ->Arg(100)
    ->Arg(100'000)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// What the process has used, but for the calling thread.
struct UseOfOtherThreads {
  // Takes the use of the whole process and subtracts that of the caller, so the thread that makes
  // the changes or waits does not count. Two such readings, one before and one after, give the use
  // in between.
  UseOfOtherThreads() {
    rusage all, own;
    getrusage(RUSAGE_SELF, &all);
    getrusage(RUSAGE_THREAD, &own);
    const auto time = [](const rusage& use) {
      // User and system time together, in microseconds: 1 s and 500,000 µs become 1,500,000.
      return 1e6 * static_cast<double>(use.ru_utime.tv_sec + use.ru_stime.tv_sec) +
             static_cast<double>(use.ru_utime.tv_usec + use.ru_stime.tv_usec);
    };
    microseconds = time(all) - time(own);
    sleeps = all.ru_nvcsw - own.ru_nvcsw;
  }
  double microseconds;
  // Voluntary context switches. A thread that wakes up and goes back to waiting adds one, so their
  // growth serves as the count of wake-ups.
  long sleeps;
};

// The goal: 1 µs. This counts the listings too.
void ChangesCostTheReader(benchmark::State& state) {
  constexpr int kWrites = 2'000'000;
  const LargeFolder folder(2);
  NodeClient client;
  Observe(client, folder.path);
  const int logs[] = {open((folder.path / LargeFolder::Name(0)).c_str(), O_WRONLY),
                      open((folder.path / LargeFolder::Name(1)).c_str(), O_WRONLY)};
  for (auto _ : state) {
    const UseOfOtherThreads before;
    // In turn, or the kernel would merge the notices.
    for (int i = 0; i < kWrites; ++i) benchmark::DoNotOptimize(write(logs[i % 2], "x", 1));
    // The writes themselves run on the calling thread and are left out. What remains is the work
    // of the others, divided by the number of writes.
    state.counters["us_a_notice"] =
        (UseOfOtherThreads().microseconds - before.microseconds) / kWrites;
  }
  for (const int log : logs) close(log);
}
BENCHMARK(ChangesCostTheReader)->Iterations(1)->Unit(benchmark::kMillisecond);

// The goal: none.
void ChangelessFoldersWakeNobody(benchmark::State& state) {
  const LargeFolder top(0);
  TFSVolumeInfo::gAllowRootStoreCreation = true;
  NodeClient client;
  for (int i = 0; i < 1000; ++i) {
    const std::filesystem::path path = top.path / std::to_string(i);
    std::filesystem::create_directories(path / "item");
    TString comment = "a comment";
    // Observe has waited for the listing, so the folder's one child, created just before, is there
    // for front() to return.
    Observe(client, path)
        ->CopyChildren()
        .front()
        ->SetProperty(prWayfenComment, TPropertyReference(&comment), nullptr, /*notify=*/true,
                      kNoOptions);
  }
  // Writes the comments out now, or doing so later could wake threads during the measured sleep.
  TFSVolumeInfo::FlushVolumes(/*force=*/true);
  std::this_thread::sleep_for(20s);  // idle threads of the pool end
  for (auto _ : state) {
    const UseOfOtherThreads before;
    std::this_thread::sleep_for(20s);
    state.counters["wake_ups"] = static_cast<double>(UseOfOtherThreads().sleeps - before.sleeps);
  }
}
BENCHMARK(ChangelessFoldersWakeNobody)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
