// Listing a folder of 100,000 files with the basic keys, against a plain loop of system calls and
// against GIO. The three take turns, so that a busy machine slows all of them.
#include <benchmark/benchmark.h>
#include <dirent.h>
#include <fcntl.h>
#include <gio/gio.h>
#include <malloc.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "fsaccess/walking/URLIterator.h"

namespace {

constexpr size_t kFiles = 100'000;

struct LargeFolder {
  LargeFolder() {
    std::filesystem::create_directory(path);
    for (size_t i = 0; i < kFiles; ++i)
      std::ofstream(path / ("Document " + std::to_string(i) + ".txt"));
  }
  ~LargeFolder() { std::filesystem::remove_all(path); }

  const std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("tamsket-listing-" + std::to_string(getpid()));
};

std::vector<struct statx> ListPlainly(const char* path) {
  std::vector<struct statx> items;
  items.reserve(kFiles);
  const int folder = open(path, O_RDONLY | O_DIRECTORY);
  std::vector<char> buffer(64 * 1024);
  for (ssize_t size; (size = getdents64(folder, buffer.data(), buffer.size())) > 0;) {
    for (ssize_t at = 0; at < size;) {
      const auto* const entry = reinterpret_cast<const dirent64*>(&buffer[at]);
      at += entry->d_reclen;
      if (entry->d_name[0] == '.') continue;
      statx(folder, entry->d_name, AT_SYMLINK_NOFOLLOW, STATX_BASIC_STATS | STATX_BTIME,
            &items.emplace_back());
    }
  }
  close(folder);
  return items;
}

auto ListWithGIO(const char* path) {
  constexpr char kAttributes[] =
      "standard::name,standard::type,standard::size,standard::allocated-size,standard::is-hidden,"
      "time::*,unix::mode,unix::uid,unix::gid,unix::nlink,unix::inode";
  std::vector<std::unique_ptr<GFileInfo, void (*)(void*)>> items;
  items.reserve(kFiles);
  GFile* const folder = g_file_new_for_path(path);
  GFileEnumerator* const walk = g_file_enumerate_children(
      folder, kAttributes, G_FILE_QUERY_INFO_NOFOLLOW_SYMLINKS, nullptr, nullptr);
  while (GFileInfo* const item = g_file_enumerator_next_file(walk, nullptr, nullptr))
    items.emplace_back(item, g_object_unref);
  g_object_unref(walk);
  g_object_unref(folder);
  return items;
}

std::vector<TQkURLInfo::Ptr> ListWithRecords(const char* path) {
  std::vector<TQkURLInfo::Ptr> items;
  items.reserve(kFiles);
  TQkURLInfo folder;
  folder.Initialize(path);
  TQkURLIterator walk(folder, TQkURLInfo::GetBasicInfoPropertyKeys(), false);
  for (auto item = std::make_shared<TQkURLInfo>(); walk.Next(item) == 0;)
    items.push_back(std::exchange(item, std::make_shared<TQkURLInfo>()));
  return items;
}

struct Cost {
  double seconds = 0;
  double bytesAnItem = 0;  // the most that was seen: GIO keeps memory for its next listing
};

double BytesInUse() {
  const struct mallinfo2 memory = mallinfo2();
  return static_cast<double>(memory.uordblks + memory.hblkhd);
}

// Returns the time of this run.
double Measure(benchmark::State& state, auto list, const char* path, Cost& cost) {
  const double before = BytesInUse();
  const auto start = std::chrono::steady_clock::now();
  const auto items = list(path);
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  if (items.size() != kFiles) state.SkipWithError("a listing is not complete");
  cost.seconds += time.count();
  cost.bytesAnItem = std::max(cost.bytesAnItem, (BytesInUse() - before) / kFiles);
  return time.count();
}

void Listing(benchmark::State& state) {
  const LargeFolder folder;
  Cost plain, gio, own;
  for (auto _ : state) {
    Measure(state, ListPlainly, folder.path.c_str(), plain);
    Measure(state, ListWithGIO, folder.path.c_str(), gio);
    state.SetIterationTime(Measure(state, ListWithRecords, folder.path.c_str(), own));
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
  state.counters["gio_time_over_plain"] = gio.seconds / plain.seconds;
  state.counters["bytes_an_item"] = own.bytesAnItem;
  state.counters["gio_bytes_an_item"] = gio.bytesAnItem;
}
BENCHMARK(Listing)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
