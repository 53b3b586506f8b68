// What the benchmarks of listings share: a large folder, the plain loop of system calls that they
// are measured against, and the stopwatch.
#pragma once

#include <dirent.h>
#include <fcntl.h>
#include <malloc.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

inline constexpr size_t kFiles = 100'000;

struct LargeFolder {
  explicit LargeFolder(size_t count = kFiles) : files(count) {
    std::filesystem::create_directory(path);
    Add(0, files);
  }
  ~LargeFolder() { std::filesystem::remove_all(path); }

  static std::string Name(size_t number) {
    constexpr const char* kExtensions[] = {".txt", ".pdf", ".jpg", ".png",
                                           ".odt", ".mp3", ".cpp", ".zip"};
    return "Document " + std::to_string(number) + kExtensions[number % std::size(kExtensions)];
  }
  void Add(size_t first, size_t count) const {
    for (size_t i = first; i < first + count; ++i) std::ofstream(path / Name(i));
  }

  static inline int made = 0;
  const size_t files;
  const std::filesystem::path path =
      std::filesystem::temp_directory_path() /
      ("tamsket-listing-" + std::to_string(getpid()) + "-" + std::to_string(made++));
};

inline std::vector<struct statx> ListPlainly(const char* path) {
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

struct Cost {
  double seconds = 0;  // of all runs
  double lastSeconds = 0;
  double bytesAnItem = 0;  // the most that was seen: GIO keeps memory for its next listing
};

inline double BytesInUse() {
  const struct mallinfo2 memory = mallinfo2();
  return static_cast<double>(memory.uordblks + memory.hblkhd);
}

// Returns what the work made, so that freeing it is not counted.
auto Measure(Cost& cost, auto work) {
  const double before = BytesInUse();
  const auto start = std::chrono::steady_clock::now();
  auto made = work();
  cost.lastSeconds =
      std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  cost.seconds += cost.lastSeconds;
  cost.bytesAnItem = std::max(cost.bytesAnItem, (BytesInUse() - before) / kFiles);
  return made;
}
