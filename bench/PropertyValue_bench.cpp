// Copying and comparing property values, beside std::variant and std::any with the same payload.
// The variant has the alternatives of a property value.

#include <benchmark/benchmark.h>

#include <any>
#include <string>
#include <variant>

#include "foundation/PropertyValue.h"

namespace {

using Variant =
    std::variant<std::monostate, bool, uint8_t, int16_t, int32_t, int64_t, uint32_t, double, Point,
                 UTCDateTime, std::string, TRef<ZvObject*>, TString, TRef<QkStringRef>,
                 TRef<QkNumberRef>, TRef<QkDataRef>, TRef<QkDictionaryRef>, TRef<QkURLRef>,
                 TRef<QkArrayRef>, TRef<QkFileSecurityRef>, NodeNotificationOptions, Property,
                 NodeRequestOptions, NodeVKStoreStatus, VKSablewickFlags>;

template <class T>
void Copy(benchmark::State& state, const T& value) {
  for (auto _ : state) {
    T copy(value);
    benchmark::DoNotOptimize(copy);
  }
}

template <class T>
void Compare(benchmark::State& state, const T& value) {
  T a(value);
  T b(value);
  for (auto _ : state) {
    benchmark::DoNotOptimize(a);
    benchmark::DoNotOptimize(b);
    benchmark::DoNotOptimize(a == b);
  }
}

template <class T>
void Payload(const std::string& name, const T& payload) {
  const auto run = [&](const char* what, auto function, auto value) {
    benchmark::RegisterBenchmark((name + "/" + what).c_str(),
                                 [=](benchmark::State& state) { function(state, value); });
  };
  run("copy", Copy<TPropertyValue>, TPropertyValue(payload));
  run("copy variant", Copy<Variant>, Variant(payload));
  run("copy any", Copy<std::any>, std::any(payload));
  run("compare", Compare<TPropertyValue>, TPropertyValue(payload));
  run("compare variant", Compare<Variant>, Variant(payload));
}

const int registered = [] {
  Payload("Bool", true);
  Payload("Int64", int64_t{5});
  Payload("Time", 5.0);
  Payload("Point", Point{1, 2});
  Payload("Date", UTCDateTime{1, 2, 3});
  Payload("RequestOptions", NodeRequestOptions{5});
  Payload("TString", TString("a name of a file.txt"));
  Payload("TString constant", TString("a name of a file.txt"_qk));
  Payload("QkURL", TRef<QkURLRef>(ZvURL::fileURL("/tmp"_qk, true)));
  Payload("QkNumber", TRef<QkNumberRef>(ZvNumber::with(int64_t{5})));

  static uint8_t bytes[64];
  const TPropertyValue blob(Blob{sizeof bytes, sizeof bytes, bytes});
  benchmark::RegisterBenchmark("Blob of 64 bytes/copy", [=](auto& state) { Copy(state, blob); });
  benchmark::RegisterBenchmark("Blob of 64 bytes/compare",
                               [=](auto& state) { Compare(state, blob); });
  return 0;
}();

}  // namespace
