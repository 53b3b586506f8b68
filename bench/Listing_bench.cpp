// Listing a folder of 100,000 files with the basic keys, against a plain loop of system calls and
// against GIO: into URL records, and into file information records with their kinds and icons. The
// rivals take turns, so that a busy machine slows all of them.
#include <benchmark/benchmark.h>
#include <gio/gio.h>

#include <algorithm>

#include "bench/Measuring.h"
#include "fsaccess/walking/URLIterator.h"
#include "fsinfo/sync/ChildrenFetcher.h"

namespace {

auto ListWithGIO(const char* path) {
  constexpr char kAttributes[] =
      "standard::name,standard::type,standard::size,standard::allocated-size,standard::is-hidden,"
      "time::*,unix::mode,unix::uid,unix::gid,unix::nlink,unix::inode";
  // The items own their references and are returned, so that releasing them falls outside the
  // measured time.
  std::vector<std::unique_ptr<GFileInfo, void (*)(void*)>> items;
  // Room for all items is made at once, so that a growing vector does not copy its contents during
  // the measurement. The other listings do the same.
  items.reserve(kFiles);
  GFile* const folder = g_file_new_for_path(path);
  // Links are described themselves and not followed, as in the plain loop.
  GFileEnumerator* const walk = g_file_enumerate_children(
      folder, kAttributes, G_FILE_QUERY_INFO_NOFOLLOW_SYMLINKS, nullptr, nullptr);
  // Errors are not asked for, so a failure ends the loop just as the end of the folder does.
  // MeasureListing then notices that the number of items is wrong.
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
  // Next fills the record that it is given. The filled one moves into the list and a new one takes
  // its place, so that no two items share a record. The last new one stays unfilled and is
  // dropped.
  for (auto item = std::make_shared<TQkURLInfo>(); walk.Next(item) == 0;)
    items.push_back(std::exchange(item, std::make_shared<TQkURLInfo>()));
  return items;
}

std::vector<TFSInfo::Ptr> FetchChildren(const char* path) {
  const auto folder = std::make_shared<TFSInfo>();
  folder->Initialize(path);
  TFSInfoSynchronizer fetcher(folder);
  // The fetch comes first, and Next then hands out the children one by one until it returns null.
  fetcher.FetchChildren({});
  std::vector<TFSInfo::Ptr> items;
  items.reserve(kFiles);
  while (TFSInfo::Ptr item = fetcher.Next()) items.push_back(std::move(item));
  return items;
}

// The items that have both.
size_t FetchKindsAndIcons(const std::vector<TFSInfo::Ptr>& items) {
  // An item counts only if both calls succeed, its kind is not empty and it has an icon. Without a
  // kind, the icon is not even asked for. The kind and the icon reference are dropped after each
  // item, so the memory measured is what remains in use elsewhere.
  return std::ranges::count_if(items, [](const TFSInfo::Ptr& item) {
    TString kind;
    TRef<IconRef> icon;
    bool changed = false;
    return item->GetKindWithoutPlatform(kind, kNoOptions) == kStatusOK && !kind.IsEmpty() &&
           item->CopyIconRef(kNoOptions, icon, changed) == kStatusOK && icon;
  });
}

// Times one listing and adds it to the cost. The items go to the caller, who decides when they are
// freed.
auto MeasureListing(benchmark::State& state, auto list, const LargeFolder& folder, Cost& cost) {
  auto items = Measure(cost, [&] { return list(folder.path.c_str()); });
  if (items.size() != kFiles) state.SkipWithError("a listing is not complete");
  return items;
}

void Listing(benchmark::State& state) {
  const LargeFolder folder;
  Cost plain, gio, own;
  for (auto _ : state) {
    // Each result is dropped at the end of its statement, so one rival's items are gone before the
    // next rival is measured.
    MeasureListing(state, ListPlainly, folder, plain);
    MeasureListing(state, ListWithGIO, folder, gio);
    MeasureListing(state, ListWithRecords, folder, own);
    // Only our own listing counts as the iteration's time. The rivals appear in the ratios, which
    // compare the sums of all iterations: 0.65 s in all against 1 s gives 0.65.
    state.SetIterationTime(own.lastSeconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
  state.counters["gio_time_over_plain"] = gio.seconds / plain.seconds;
  state.counters["bytes_an_item"] = own.bytesAnItem;
  state.counters["gio_bytes_an_item"] = gio.bytesAnItem;
}
BENCHMARK(Listing)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

// The goals: 0.65 of the plain loop's time and 390 bytes an item, and half of the loop's time more
// for kinds and icons.
void ChildrenFetcher(benchmark::State& state) {
  const LargeFolder folder;
  Cost plain, own, kinds;
  for (auto _ : state) {
    MeasureListing(state, ListPlainly, folder, plain);
    // These records must live on, because their kinds and icons are measured next, as a cost of
    // its own on top of the listing.
    const auto items = MeasureListing(state, FetchChildren, folder, own);
    if (Measure(kinds, [&] { return FetchKindsAndIcons(items); }) != kFiles)
      state.SkipWithError("an item lacks its kind or icon");
    state.SetIterationTime(own.lastSeconds);
  }
  state.counters["time_over_plain"] = own.seconds / plain.seconds;
  state.counters["bytes_an_item"] = own.bytesAnItem;
  state.counters["kinds_time_over_plain"] = kinds.seconds / plain.seconds;
  state.counters["kinds_bytes_an_item"] = kinds.bytesAnItem;
}
BENCHMARK(ChildrenFetcher)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
