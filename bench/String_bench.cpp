/*
 * Measures what strings cost: making and copying them, hashing them, and comparing and sorting
 * them by several orders. Hashing and sorting work on the same 100,000 generated names, which are
 * made before the timed loop. The other benchmarks use one short name, or an empty one.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "foundation/Collator.h"

namespace {

// Names as folders have them: ASCII, and one in sixteen with other letters.
std::vector<TString> Names() {
  std::vector<TString> names;
  // A fixed seed, so that each run of the program works on the same names.
  std::mt19937 random(1);
  const char* const words[] = {"Report", "photo", "IMG_", "Letter to ", "draft-", "backup"};
  const char* const ends[] = {".txt", ".jpeg", ".JPG", " copy.pdf", "", ".tar.gz"};
  for (int i = 0; i < 100'000; ++i) {
    names.push_back(std::string(words[random() % 6]) + (i % 16 ? "" : "Übersicht ") +
                    std::to_string(random() % 1'000'000) + ends[random() % 6]);
  }
  return names;
}

void CopyString(benchmark::State& state) {
  const TString name("Letter to Anna.txt");
  for (auto _ : state) benchmark::DoNotOptimize(TString(name));
}
// Each thread copies a string of its own; the run with eight shows whether copies still get in
// each other's way.
BENCHMARK(CopyString)->Threads(1)->Threads(8)->UseRealTime();

void CopyEmptyString(benchmark::State& state) {
  const TString name;
  for (auto _ : state) benchmark::DoNotOptimize(TString(name));
}
BENCHMARK(CopyEmptyString)->Threads(1)->Threads(8)->UseRealTime();

void MakeString(benchmark::State& state) {
  const std::string text = "Letter to Anna.txt";
  for (auto _ : state) benchmark::DoNotOptimize(TString(text));
}
BENCHMARK(MakeString);

// A pass hashes all names, so one millisecond means 10 nanoseconds for a name.
void Hash100000Names(benchmark::State& state) {
  const std::vector<TString> names = Names();
  for (auto _ : state) {
    for (const TString& name : names) benchmark::DoNotOptimize(FowlerNollVoHash::hash(name));
  }
}
BENCHMARK(Hash100000Names)->Unit(benchmark::kMillisecond);

// The names first differ at their twelfth character, "n" against "N". A literal comparison can end
// there, while one without case has to go through all eighteen.
void CompareNames(benchmark::State& state, unsigned options) {
  const TString a("Letter to Anna.txt");
  const TString b("Letter to ANNA.txt");
  for (auto _ : state) benchmark::DoNotOptimize(QkStringCompare(a.Held(), b.Held(), options));
}
BENCHMARK_CAPTURE(CompareNames, Literally, kQkCompareLiteral);
BENCHMARK_CAPTURE(CompareNames, WithoutCase, kQkCompareCaseInsensitive);

template <class Less>
void Sort100000Names(benchmark::State& state, Less less) {
  const std::vector<TString> names = Names();
  for (auto _ : state) {
    // Pointers are sorted, so moving an element costs the same for each order and the names stay
    // as they were. The list is built anew in each pass, since sorting a sorted one would measure
    // something else.
    std::vector<const TString*> sorted;
    for (const TString& name : names) sorted.push_back(&name);
    std::sort(sorted.begin(), sorted.end(),
              [&](const TString* a, const TString* b) { return less(*a, *b); });
    benchmark::DoNotOptimize(sorted.data());
  }
}
BENCHMARK_CAPTURE(Sort100000Names, ShorterFirst, std::less<TString>())
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort100000Names, Literally, [](const TString& a, const TString& b) {
  return a.StringCompare(b) < 0;
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Sort100000Names, AsInStoredFiles, [](const TString& a, const TString& b) {
  return _QkStringCompareForBrinda(a.Held(), b.Held(), 513) < 0;
})->Unit(benchmark::kMillisecond);

}  // namespace
