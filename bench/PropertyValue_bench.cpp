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

// Each pass makes a copy and destroys it, so for a counted reference both the retain and the
// release are timed.
template <class T>
void Copy(benchmark::State& state, const T& value) {
  for (auto _ : state) {
    T copy(value);
    benchmark::DoNotOptimize(copy);
  }
}

// The two values are made apart from the same payload, so they are equal and no early difference
// ends the comparison. Passing them to DoNotOptimize in each pass keeps the compiler from
// computing the result once and reusing it.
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

// Registers the same payload under names such as "Bool/copy" and "Bool/compare variant". std::any
// has no operator==, so it is only copied.
template <class T>
void Payload(const std::string& name, const T& payload) {
  // The value is captured by copy, because the benchmark runs long after this function has
  // returned.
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

// The initializer is there for its effect: it registers the benchmarks before main starts. The 0
// only gives the constant a value.
const int registered = [] {
  Payload("Bool", true);
  Payload("Byte", uint8_t{5});
  Payload("Int16", int16_t{5});
  Payload("Int32", int32_t{5});
  Payload("Code", uint32_t{5});
  Payload("Int64", int64_t{5});
  Payload("Time", 5.0);
  Payload("Point", Point{1, 2});
  Payload("Date", UTCDateTime{1, 2, 3});
  Payload("RequestOptions", NodeRequestOptions{5});
  Payload("TString", TString("a name of a file.txt"));
  Payload("TString constant", TString("a name of a file.txt"_qk));
  Payload("QkURL", TRef<QkURLRef>(ZvURL::fileURL("/tmp"_qk, true)));
  Payload("QkNumber", TRef<QkNumberRef>(ZvNumber::with(int64_t{5})));
  Payload("Object", TRef<ZvObject*>(ZvNumber::with(int64_t{5})));
  Payload("QkString", TRef<QkStringRef>(ZvString::withUTF8("a name of a file.txt")));
  Payload("QkArray", TRef<QkArrayRef>(ZvArray::with({})));
  Payload("QkDictionary", TRef<QkDictionaryRef>(ZvDictionary::with({})));
  Payload("QkFileSecurity", TRef<QkFileSecurityRef>(QkFileSecurity::make()));
  static uint8_t bytes[64];
  Payload("QkData", TRef<QkDataRef>(ZvData::with(bytes)));

  // For payloads that go without the comparison with std::variant and std::any; a Blob, for one,
  // is not among the alternatives of Variant.
  const auto alone = [](const std::string& name, const TPropertyValue& value) {
    benchmark::RegisterBenchmark((name + "/copy").c_str(), Copy<TPropertyValue>, value);
    benchmark::RegisterBenchmark((name + "/compare").c_str(), Compare<TPropertyValue>, value);
  };
  alone("Blob of 64 bytes", TPropertyValue(Blob{sizeof bytes, sizeof bytes, bytes}));
  alone("Box",
        TPropertyValue(TReferenceCounted::Make<ZvObject>(RefCountedType::Notifier, nullptr)));
  return 0;
}();

}  // namespace
