// A folder's store against SQLite with its default journal, doing the same work on the same disk:
// both end with records in memory that can be looked up, and with the same changes on the disk. The
// store makes a record when it is first asked for; "AndReadAll" asks for all.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>
#include <filesystem>
#include <thread>

#include "Storage/SampleRecords.h"
#include "fsaccess/items/URLInfo.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"

namespace {

using namespace std::chrono_literals;

// Owns a new directory and removes it with all that it holds at the end. The benchmarks declare it
// before the store or the database that works in it, so it is destroyed after them. Pass it by
// reference: a copy would remove the directory when that copy ends.
class Folder {
 public:
  Folder() : fPath("/var/tmp/tamsket-bench.XXXXXX") {
    // mkdtemp writes the name that it chose over the X's, in the string's own buffer.
    if (!mkdtemp(fPath.data())) std::abort();
  }
  ~Folder() { std::filesystem::remove_all(fPath); }
  const std::string& Path() const { return fPath; }

 private:
  std::string fPath;
};

// The number fills the first four bytes in the machine's byte order, and the other twelve stay
// zero. Two different numbers therefore give two different values of the same size.
TPropertyValue Position(uint32_t x) {
  uint8_t place[16] = {};
  std::memcpy(place, &x, sizeof x);
  return TPropertyValue(Blob{sizeof place, sizeof place, place});
}

// -- The store

using Store = TBrindaPlusPropertyStore;

// Starts from a new item and a new store each time, so a caller can time a load from the
// beginning. GetProperties is called before returning, so that the reading it asks for is part of
// that time.
Store::Ptr LoadStore(const Folder& folder) {
  const auto item = std::make_shared<TQkURLInfo>();
  if (item->Initialize(folder.Path().c_str()) != 0) std::abort();
  const Store::Ptr store = Store::CreatePropertyStore(item, true, true);
  store->GetProperties();
  return store;
}

// A flush that left changes behind would look fast, so the run ends unless the store is clean and
// has its file.
void Flush(Store& store) {
  store.FlushChanges();
  if (store.IsDirty() || !store.HasPersistentStore()) std::abort();
}

// The store used for filling is flushed and let go before this returns; the benchmarks then load
// one of their own.
void FillStore(const Folder& folder, int64_t items) {
  const Store::Ptr store = LoadStore(folder);
  for (const TPropertyInfoRef& record : SampleRecords(static_cast<size_t>(items))) {
    store->SetProperty(TPropertyInfo(*record), false);
  }
  Flush(*store);
}

void SetPosition(Store& store, const TString& name, uint32_t x) {
  store.SetProperty({name, "Iloc"_4cc, Position(x)}, false);
}

// -- SQLite

class Database {
 public:
  // Makes and fills the file, then closes it: Load and SetPositions need a call of Open first, and
  // Close after them.
  Database(const Folder& folder, size_t items) : fPath(folder.Path() + "/records.db") {
    Open();
    // Without a rowid the table is kept in the order of its primary key, which puts the records of
    // one name next to each other; Load gains from that when it shares names. The value column has
    // no type, so each value keeps the kind it was bound with, and Value can tell them apart.
    Run("CREATE TABLE records (name TEXT, code INTEGER, value, PRIMARY KEY (name, code)) "
        "WITHOUT ROWID");
    // One transaction for all rows; otherwise each insert would be a commit that waits for the
    // disk.
    Run("BEGIN");
    sqlite3_stmt* const insert = Prepare("INSERT INTO records VALUES (?, ?, ?)");
    for (const TPropertyInfoRef& record : SampleRecords(items)) {
      const std::string_view name = record->Name().Utf8();
      sqlite3_bind_text(insert, 1, name.data(), static_cast<int>(name.size()), SQLITE_TRANSIENT);
      sqlite3_bind_int64(insert, 2, static_cast<uint32_t>(record->Code()));
      const TPropertyValue& value = record->Value();
      uint8_t bytes[64];
      // Room for 64 bytes and a length of 0; what is bound below is the length after AsBlob.
      Blob blob{sizeof bytes, 0, bytes};
      if (value.DataType() == "blob"_4cc) {
        value.AsBlob(blob, nullptr);
        sqlite3_bind_blob(insert, 3, bytes, static_cast<int>(blob.length), SQLITE_TRANSIENT);
      } else if (value.DataType() == "ustr"_4cc) {
        const std::string text = value.As<TString>().value.Str();
        // SQLITE_TRANSIENT makes SQLite copy the bytes at once. That is needed here: the text is
        // gone at the end of this branch, before the statement runs.
        sqlite3_bind_text(insert, 3, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
      } else {
        sqlite3_bind_double(insert, 3, value.As<QkAbsoluteTime>(0).value);
      }
      Step(insert);
    }
    sqlite3_finalize(insert);
    Run("COMMIT");
    Close();
  }

  void Open() { Check(sqlite3_open(fPath.c_str(), &fDatabase)); }
  // SQLite refuses to close while a statement is left, so each method finalizes its own before the
  // caller gets here.
  void Close() { Check(sqlite3_close(fDatabase)); }

  std::vector<TPropertyInfoRef> Load() {
    std::vector<TPropertyInfoRef> records;
    sqlite3_stmt* const select = Prepare("SELECT name, code, value FROM records");
    TString name;
    while (sqlite3_step(select) == SQLITE_ROW) {
      const auto* const text = reinterpret_cast<const char*>(sqlite3_column_text(select, 0));
      const size_t length = static_cast<size_t>(sqlite3_column_bytes(select, 0));
      // As the store does: the records of an item share one name.
      if (name.Utf8() != std::string_view(text, length)) name = TString(text, length);
      const Property code{static_cast<uint32_t>(sqlite3_column_int64(select, 1))};
      records.push_back(std::make_shared<const TPropertyInfo>(name, code, Value(select)));
    }
    sqlite3_finalize(select);
    return records;
  }

  // Changes the records of the names 0, 7, 14 and so on, up to 63 for a count of 10, as
  // StoreLoadChangeTenFlush does. An UPDATE that matches no row also ends with SQLITE_DONE, so the
  // work is only equal if these names have such a record.
  void SetPositions(uint32_t x, size_t count) {
    Run("BEGIN");
    sqlite3_stmt* const update =
        Prepare("UPDATE records SET value = ? WHERE name = ? AND code = ?");
    for (size_t i = 0; i < count; ++i) {
      const std::string name = SampleName(i * 7).Str();
      uint8_t place[16] = {};
      std::memcpy(place, &x, sizeof x);
      sqlite3_bind_blob(update, 1, place, sizeof place, SQLITE_TRANSIENT);
      sqlite3_bind_text(update, 2, name.data(), static_cast<int>(name.size()), SQLITE_TRANSIENT);
      sqlite3_bind_int64(update, 3, "Iloc"_4cc);
      Step(update);
    }
    sqlite3_finalize(update);
    Run("COMMIT");
  }

 private:
  static TPropertyValue Value(sqlite3_stmt* row) {
    const uint32_t size = static_cast<uint32_t>(sqlite3_column_bytes(row, 2));
    switch (sqlite3_column_type(row, 2)) {
      case SQLITE_BLOB: {
        // Blob wants a pointer to writable bytes, hence the cast. The bytes are SQLite's and last
        // until the statement's next step.
        auto* const bytes = static_cast<uint8_t*>(const_cast<void*>(sqlite3_column_blob(row, 2)));
        return TPropertyValue(Blob{size, size, bytes});
      }
      case SQLITE_TEXT:
        return TPropertyValue(
            TString(reinterpret_cast<const char*>(sqlite3_column_text(row, 2)), size));
      default:
        return TPropertyValue(sqlite3_column_double(row, 2));
    }
  }

  static void Check(int result) {
    if (result != SQLITE_OK) std::abort();
  }
  void Run(const char* sql) { Check(sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr)); }
  sqlite3_stmt* Prepare(const char* sql) {
    sqlite3_stmt* statement = nullptr;
    Check(sqlite3_prepare_v2(fDatabase, sql, -1, &statement, nullptr));
    return statement;
  }
  // For statements that give no rows: a row would abort too. The reset lets the statement be bound
  // and run again in the next pass.
  static void Step(sqlite3_stmt* statement) {
    if (sqlite3_step(statement) != SQLITE_DONE) std::abort();
    sqlite3_reset(statement);
  }

  std::string fPath;
  sqlite3* fDatabase = nullptr;
};

// -- 3,000 items have 7,000 records, 50,000 items 116,667.

void StoreLoad(benchmark::State& state) {
  const Folder folder;
  FillStore(folder, state.range(0));
  // The store is let go within the pass, so its destruction is timed as well.
  for (auto _ : state) benchmark::DoNotOptimize(LoadStore(folder));
}
BENCHMARK(StoreLoad)->Arg(3000)->Arg(50000)->Unit(benchmark::kMillisecond);

void StoreLoadAndReadAll(benchmark::State& state) {
  const Folder folder;
  FillStore(folder, state.range(0));
  for (auto _ : state) {
    const Store::Ptr store = LoadStore(folder);
    // Going through the records makes the ones that loading left unmade; the difference from
    // StoreLoad is what that costs.
    for (const auto& record : store->GetProperties().Records()) benchmark::DoNotOptimize(record);
  }
}
BENCHMARK(StoreLoadAndReadAll)->Arg(3000)->Arg(50000)->Unit(benchmark::kMillisecond);

void SQLiteLoad(benchmark::State& state) {
  const Folder folder;
  Database database(folder, static_cast<size_t>(state.range(0)));
  for (auto _ : state) {
    // A new connection in each pass starts with an empty page cache, so Load has to read the file
    // again.
    database.Open();
    benchmark::DoNotOptimize(database.Load());
    database.Close();
  }
}
BENCHMARK(SQLiteLoad)->Arg(3000)->Arg(50000)->Unit(benchmark::kMillisecond);

void StoreLoadChangeTenFlush(benchmark::State& state) {
  const Folder folder;
  FillStore(folder, state.range(0));
  uint32_t x = 0;
  for (auto _ : state) {
    const Store::Ptr store = LoadStore(folder);
    // A new number in each pass, so that the values differ from those that the last pass left on
    // the disk and there is something to flush.
    ++x;
    for (size_t i = 0; i < 10; ++i) SetPosition(*store, SampleName(i * 7), x);
    Flush(*store);
  }
}
// A flush waits for the disk, which CPU time doesn't show, so the wall clock counts.
BENCHMARK(StoreLoadChangeTenFlush)
    ->Arg(3000)
    ->Arg(50000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void SQLiteLoadChangeTenFlush(benchmark::State& state) {
  const Folder folder;
  Database database(folder, static_cast<size_t>(state.range(0)));
  uint32_t x = 0;
  for (auto _ : state) {
    database.Open();
    benchmark::DoNotOptimize(database.Load());
    database.SetPositions(++x, 10);
    database.Close();
  }
}
BENCHMARK(SQLiteLoadChangeTenFlush)
    ->Arg(3000)
    ->Arg(50000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// The longest time that setting a property took, while another thread flushes all the time or does
// not: a thread is also held up by the machine.
void LongestSetProperty(benchmark::State& state, bool flushes, std::chrono::microseconds pace) {
  const Folder folder;
  FillStore(folder, 3000);
  const Store::Ptr store = LoadStore(folder);
  // Declared after the store, so it is stopped and joined before the store goes. Without flushes
  // the thread ends at once.
  const std::jthread flushing([&](std::stop_token stop) {
    while (flushes && !stop.stop_requested()) store->FlushChanges();
  });
  std::chrono::nanoseconds longest{};
  uint32_t x = 0;
  for (auto _ : state) {
    const TString name = SampleName(++x % 3000);
    const auto start = std::chrono::steady_clock::now();
    SetPosition(*store, name, x);
    longest = std::max<std::chrono::nanoseconds>(longest, std::chrono::steady_clock::now() - start);
    // Spins rather than sleeps, so that this thread isn't put aside between two calls. The pace
    // counts from the start of the call; with a pace of 0 the loop ends at its first test.
    while (std::chrono::steady_clock::now() < start + pace) {
    }
  }
  state.counters["longest_us"] = static_cast<double>(longest.count()) / 1e3;
}
// The longest of many calls grows with their number, so the count is fixed and the same for the
// two cases that are compared.
BENCHMARK_CAPTURE(LongestSetProperty, Alone, false, 0us)->Iterations(200'000);
BENCHMARK_CAPTURE(LongestSetProperty, DuringFlushes, true, 0us)->Iterations(200'000);
// One call every 100 microseconds is 10,000 a second, so 5,000 of them take about half a second.
BENCHMARK_CAPTURE(LongestSetProperty, TenThousandASecondDuringFlushes, true, 100us)
    ->Iterations(5000);

}  // namespace
