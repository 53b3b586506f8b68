/*
 * Points a TPropertyReference at local variables of many types, writes and reads through it, and
 * looks at the variable itself. The tests set apart two ways of writing: a plain C++ value that
 * does not fit leaves the storage alone, while a TPropertyValue that does not fit puts the type's
 * default there. Whole values, blobs and empty references have rules of their own.
 */
#include "foundation/PropertyReference.h"

#include <gtest/gtest.h>

namespace {

// A storage that starts with one value, has another written into it, and is looked at again.
template <class S, class T>
S Written(S storage, const T& value, int32_t status = 0) {
  TPropertyReference reference(&storage);
  EXPECT_EQ(reference.SetAs(value), status);
  return storage;
}

TEST(PropertyReference, StoresInTheTypeOfTheStorage) {
  EXPECT_EQ(Written(0, short{-2}), -2);
  EXPECT_EQ(Written(int64_t{0}, short{-2}), -2);
  // Flags widen with zeros, so the top bit does not turn into a sign.
  EXPECT_EQ(Written(int64_t{0}, VKSablewickFlags{0x80000000}), 0x80000000);
  EXPECT_EQ(Written(NodeRequestOptions{}, 0x1'0000'0005LL), NodeRequestOptions{5});
  // An int takes no 64-bit integer, while the option set above takes one and keeps its low 32
  // bits.
  EXPECT_EQ(Written(7, 0x1'0000'0005LL, kStatusWrongType), 7);
  EXPECT_EQ(Written(UTCDateTime(), 0.0), (UTCDateTime{0, 3061152000u, 0}));
  EXPECT_EQ(Written(TString("old"), QkStringRef("new"_qk)), "new");
  EXPECT_EQ(Written(TRef<QkStringRef>("old"_qk), TString("new"))->utf8(), "new");

  const auto dictionary = ZvDictionary::with({});
  EXPECT_EQ(Written(TRef<ZvObject*>("old"_qk), dictionary), dictionary.get());
}

TEST(PropertyReference, ReadsTheStorage) {
  int integer = 65537;
  // 65537 is 0x10001, and the low 16 bits are 1.
  EXPECT_EQ(TPropertyReference(&integer).As<short>(0).value, 1);
  UTCDateTime date;
  EXPECT_EQ(TPropertyReference(&date).As<double>(0).value, kUTCDateTimeEpoch);
  TRef<QkStringRef> string = "text"_qk;
  EXPECT_EQ(TPropertyReference(&string).As<TString>().value, "text");

  const auto [nothing, status] = TPropertyReference().As<int>(5);
  EXPECT_EQ(nothing, 5);
  EXPECT_EQ(status, kStatusNoValue);
}

TEST(PropertyReference, WholeValueTakesAndGivesEveryKind) {
  TPropertyValue value;
  TPropertyReference reference(&value);
  EXPECT_EQ(reference.DataType(), "null"_4cc);
  EXPECT_EQ(reference.SetAs(5LL), 0);
  EXPECT_EQ(reference.DataType(), "comp"_4cc);
  EXPECT_EQ(reference.As<long long>(0).value, 5);
  // The value now holds an Int64 and refuses a bool, but assigning a whole value replaces the
  // kind.
  EXPECT_EQ(reference.SetAs(true), kStatusWrongType);
  EXPECT_EQ(reference.SetAs(TPropertyValue(true)), 0);
  EXPECT_TRUE(value == TPropertyValue(true));
  EXPECT_TRUE(TPropertyValue(reference) == value);
}

TEST(PropertyReference, TakesAValueOrTheDefaultOfItsType) {
  EXPECT_EQ(Written(NodeVKStoreStatus{1}, TPropertyValue(5)), NodeVKStoreStatus{5});
  EXPECT_EQ(Written(TString("old"), TPropertyValue("new"_qk)), "new");

  EXPECT_EQ(Written(1, TPropertyValue(5LL), kStatusWrongType), 0);
  // The default time is that of a zero UTCDateTime, not 0.0.
  EXPECT_EQ(Written(1.0, TPropertyValue(), kStatusNoValue), kUTCDateTimeEpoch);
  EXPECT_EQ(Written(TString("old"), TPropertyValue(5), kStatusWrongType), "");
  EXPECT_FALSE(Written(TRef<QkStringRef>("old"_qk), TPropertyValue(5), kStatusWrongType));
  EXPECT_EQ(TPropertyReference().SetAs(TPropertyValue(5)), kStatusWrongType);
}

TEST(PropertyReference, BlobsNeedABuffer) {
  EXPECT_EQ(Written(Blob(), TPropertyValue(TString("ab")), kStatusBufferTooSmall).length, 4u);

  uint8_t bytes[4];
  EXPECT_EQ(Written(Blob{4, 0, bytes}, TPropertyValue(TString("ab"))).length, 4u);
  EXPECT_EQ(bytes[2], 'b');

  Blob target{4, 3, bytes};
  TString empty;
  TPropertyValue value(empty);
  // Room for four bytes does not help: an empty string in a whole value answers as having none,
  // and the length stays 3. The same string referred to directly succeeds with length 0.
  EXPECT_EQ(TPropertyReference(&value).AsBlob(target, nullptr), kStatusBufferTooSmall);
  EXPECT_EQ(target.length, 3u);
  EXPECT_EQ(TPropertyReference(&empty).AsBlob(target, nullptr), 0);
  EXPECT_EQ(target.length, 0u);
}

TEST(PropertyReference, ClearsOnlyHolders) {
  TString text("text");
  TPropertyReference(&text).Clear();
  EXPECT_EQ(text, "text");

  TRef<QkStringRef> holder = ZvString::withUTF8("text");
  TPropertyReference(&holder).Clear();
  EXPECT_FALSE(holder);
}

}  // namespace
