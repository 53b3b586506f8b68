// Copies against `cp -a` in the same run. All keep the same things: owners, modes, dates, extended
// attributes, access lists, hard links and holes.
//
// They run as root on volumes of their own, because the results of a volume that others use say
// little.
#include <benchmark/benchmark.h>
#include <sys/xattr.h>

#include <random>

#include "bench/Measuring.h"
#include "bench/OpenGraph.h"
#include "bench/RunOperation.h"
#include "copyengine/FSCopyOperation.h"
#include "tamsket/Status.h"
#include "tests/MountedVolume.h"
#include "tests/NodeClient.h"

namespace {

constexpr uintmax_t kGiB = 1024 * 1024 * 1024;

TQkURLInfo::Ptr InfoOf(const std::string& path) {
  const auto info = std::make_shared<TQkURLInfo>();
  info->Initialize(path.c_str());
  return info;
}

// Takes anything callable and times it with a clock that never steps back.
double Seconds(const auto& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// What was written before must not slow down what is measured.
double CopyWithUs(const std::string& source, const std::string& folder, FileOperationMask options) {
  sync();
  const _NodeOperationCopyCallbacksV5 callbacks = {};
  return Seconds([&] {
    TFSCopyOperation operation(&callbacks, kFSCopy, InfoOf(source), InfoOf(folder), nullptr,
                               options | kFSExactPermissions, callbacks, 0, nullptr);
    // A copy that failed early would look fast, so it ends the run instead of giving a number. The
    // copy by `cp` is held to the same.
    if (operation.Run() != kStatusOK) std::abort();
  });
}

double CopyWithCp(const std::string& source, const std::string& folder) {
  sync();
  return Seconds([&] {
    // The time includes starting the process. The command is joined without quoting, so the paths
    // must not contain spaces.
    if (!MountedVolume::Run("cp -a " + source + " " + folder)) std::abort();
  });
}

// The whole road of a client's operation, while it also observes the destination.
double CopyWithOperation(const std::string& source, const std::string& folder) {
  sync();
  // Finding the nodes and starting to observe happen before the measured part; only the
  // operation's run is timed.
  const TNodePtr from = NodeInOpenGraph(source);
  const TNodePtr to = NodeInOpenGraph(folder);
  NodeClient client;
  client.Observe(to);
  OperationRunner runner;
  runner.Add(from, kOperationCopy, to);
  const double seconds = runner.Run(CreateNewOperation(runner.Selector(), {}, {}));
  if (runner.First().completedOperation != kOperationCopy) std::abort();
  return seconds;
}

// Runs both several times, in turns, and tells the ratio of their best times.
void Compare(benchmark::State& state, const std::string& source, const std::string& destination,
             const std::function<double(const std::string&, const std::string&)>& copy) {
  // Larger than any real time, so the first run replaces both.
  double ours = 1e9, theirs = 1e9;
  for (auto _ : state) {
    for (int run = 0; run < 5; ++run) {
      // Each copy goes into a new, empty folder that is removed afterwards. Neither side ever
      // overwrites older files, and the copies do not pile up on a small volume.
      const std::string folder = destination + "/run";
      std::filesystem::create_directory(folder);
      theirs = std::min(theirs, CopyWithCp(source, folder));
      std::filesystem::remove_all(folder);
      std::filesystem::create_directory(folder);
      ours = std::min(ours, copy(source, folder));
      std::filesystem::remove_all(folder);
    }
  }
  // The result to read: 3 s against 2.5 s gives 1.2, and below 1 we are faster. The time that the
  // library itself reports covers both copies and the removals between them.
  state.counters["ofCp"] = ours / theirs;
  state.counters["cpSeconds"] = theirs;
}

void Compare(benchmark::State& state, const std::string& source, const std::string& destination,
             FileOperationMask options = kFSNoOptions) {
  // Binds the options, so the overload above can call CopyWithUs with just the two paths.
  Compare(state, source, destination, [&](const std::string& from, const std::string& folder) {
    return CopyWithUs(from, folder, options);
  });
}

void MakeSmallFiles(const std::string& tree) {
  // The fixed seed gives the same sizes in each run, which keeps results comparable.
  std::mt19937 random(1);
  const std::string text(16 * 1024, 'x');
  for (int folder = 0; folder < 200; ++folder) {
    const std::string path = tree + "/" + std::to_string(folder);
    std::filesystem::create_directories(path);
    for (int file = 0; file < 100; ++file) {
      const std::string name = path + "/" + std::to_string(file) + ".txt";
      // From 0 to 16,383 bytes, about 8 KiB on average, so the 20,000 files hold some 160 MB. The
      // stream is a temporary and closes at the end of the statement, before the attributes are
      // set.
      std::ofstream(name).write(text.data(), random() % text.size());
      // The lengths 5 and 13 leave out the terminating zero.
      setxattr(name.c_str(), "user.first", "value", 5, 0);
      setxattr(name.c_str(), "user.second", "another value", 13, 0);
    }
  }
}

void SmallFiles(benchmark::State& state) {
  const MountedVolume volume("mkfs.ext4 -q -F", "noatime", 4 * kGiB);
  if (!volume.IsMounted()) return state.SkipWithError("needs root");
  MakeSmallFiles(volume.Path("tree"));
  // The argument 1 copies with the default options, and 0 adds kFSSkipSizing. Source and
  // destination lie on the same volume.
  Compare(state, volume.Path("tree"), volume.Path(), state.range(0) ? kFSNoOptions : kFSSkipSizing);
}
BENCHMARK(SmallFiles)
    ->ArgName("sized")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

// The goal: at most 1.2.
void SmallFilesByOperation(benchmark::State& state) {
  const MountedVolume volume("mkfs.ext4 -q -F", "noatime", 4 * kGiB);
  if (!volume.IsMounted()) return state.SkipWithError("needs root");
  MakeSmallFiles(volume.Path("tree"));
  Compare(state, volume.Path("tree"), volume.Path(), CopyWithOperation);
}
BENCHMARK(SmallFilesByOperation)->Unit(benchmark::kMillisecond)->Iterations(1);

void LargeFile(benchmark::State& state) {
  const MountedVolume volume("mkfs.ext4 -q -F", "noatime", 6 * kGiB);
  const MountedVolume other("mkfs.ext4 -q -F", "noatime", 6 * kGiB);
  if (!other.IsMounted()) return state.SkipWithError("needs root");
  const std::string file = volume.Path("file");
  // Random bytes, so no layer can gain by compressing them or by leaving out zeros.
  MountedVolume::Run("dd bs=1M count=1024 if=/dev/urandom of=" + file);
  // The argument 0 copies within one volume, 1 from one volume to another.
  Compare(state, file, state.range(0) ? other.Path() : volume.Path());
}
BENCHMARK(LargeFile)
    ->ArgName("toOther")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

void SparseFile(benchmark::State& state) {
  const MountedVolume volume("mkfs.ext4 -q -F", "noatime", 4 * kGiB);
  if (!volume.IsMounted()) return state.SkipWithError("needs root");
  const std::string file = volume.Path("file");
  MountedVolume::Run("dd bs=1M count=200 if=/dev/urandom of=" + file);
  // Only the first 200 MiB hold data; growing the file to 4 GiB leaves the rest a hole. The volume
  // is itself only 4 GiB, so a copy that wrote the hole out as zeros would not fit and would abort
  // the run.
  std::filesystem::resize_file(file, 4 * kGiB);
  Compare(state, file, volume.Path());
}
BENCHMARK(SparseFile)->Unit(benchmark::kMillisecond)->Iterations(1);

void Clone(benchmark::State& state) {
  // On btrfs two files can share their blocks, so a copy need not write the 1 GiB again. This
  // compares how fast both sides get there.
  const MountedVolume volume("mkfs.btrfs -q", "noatime", 4 * kGiB);
  if (!volume.IsMounted()) return state.SkipWithError("needs root and btrfs-progs");
  const std::string file = volume.Path("file");
  MountedVolume::Run("dd bs=1M count=1024 if=/dev/urandom of=" + file);
  Compare(state, file, volume.Path());
}
BENCHMARK(Clone)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
