/*
 * Keeps one record per path in a map behind a lock, for the whole process.
 * UpdateIterationPerfData() counts the listing and replaces the other figures, and
 * CopyPerfCounterForPath() turns the record into a dictionary that later updates leave alone.
 */
#include "fsaccess/volumes/ListingStatistics.h"

#include <mutex>
#include <unordered_map>

#include "platform/objects/UnfairLock.h"
#include "platform/objects/Values.h"

namespace {

struct Figures {
  int64_t listings = 0;
  double duration = 0;
  bool shouldHaveUsedReadDir = false;
  bool didUseReadDir = false;
  int64_t items = 0;
};

UnfairLock gLock;

// Guarded by gLock.
std::unordered_map<TString, Figures>& FiguresByPath() {
  // Never destroyed, so threads that still list while the process exits find it intact.
  static auto& figures = *new std::unordered_map<TString, Figures>;
  return figures;
}

}  // namespace

void ListingStatistics::UpdateIterationPerfData(const TString& path, double duration,
                                                bool shouldHaveUsedReadDir, bool didUseReadDir,
                                                unsigned long numberOfItems) {
  const std::lock_guard guard(gLock);
  Figures& figures = FiguresByPath()[path];
  // The right side is built before the assignment, so it reads the old count: a new path starts
  // from 0 and gets 1.
  figures = {figures.listings + 1, duration, shouldHaveUsedReadDir, didUseReadDir,
             static_cast<int64_t>(numberOfItems)};
}

TRef<QkDictionaryRef> ListingStatistics::CopyPerfCounterForPath(const TString& path) {
  const std::lock_guard guard(gLock);
  const auto found = FiguresByPath().find(path);
  if (found == FiguresByPath().end()) return nullptr;
  const Figures& figures = found->second;
  return ZvDictionary::with({
      {"iterationCount"_qk, ZvNumber::with(figures.listings)},
      {"duration"_qk, ZvNumber::with(figures.duration)},
      {"shouldHaveUsedReaddir"_qk, ZvNumber::with(int32_t{figures.shouldHaveUsedReadDir})},
      {"didUseReaddir"_qk, ZvNumber::with(int32_t{figures.didUseReadDir})},
      {"numberOfItems"_qk, ZvNumber::with(figures.items)},
  });
}
