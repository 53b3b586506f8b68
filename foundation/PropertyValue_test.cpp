/*
 * Checks what a TPropertyValue does for each kind: which types it can be read as and written with,
 * how integers and dates convert, what compares equal, which bytes it gives and who owns the
 * content. EveryKind builds its values in the order of PropertyKind, starting with the empty one,
 * so an index is the number of a kind, and the table of the first test depends on that order.
 * Readable, Writable and FormOf turn a value's answers into strings or a small record.
 */
#include "foundation/PropertyValue.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "foundation/RefCount.h"
#include "platform/objects/Error.h"

// What the events folder defines, in its smallest form.
class TVKNotifier {
 public:
  void AddPtrReference() { TRefCount::Retain(fCount); }
  void RemovePtrReference() {
    if (TRefCount::Release(fCount)) delete this;
  }

 private:
  std::atomic<int32_t> fCount = 1;
};

namespace {

const auto kText = ZvString::withUTF8("text");
const auto kNumber = ZvNumber::with(int32_t{7});
const auto kData = ZvData::with(std::vector<uint8_t>{1, 2, 3});
const auto kDictionary = ZvDictionary::with({});
const auto kURL = ZvURL::fileURL("/tmp"_qk, true);
const auto kArray = ZvArray::with({});
const auto kSecurity = QkFileSecurity::make();
const auto kObject = ZvError::withPOSIX(2, "/tmp"_qk);
uint8_t gBytes[] = {1, 2, 3};
const Blob kBlob{3, 3, gBytes};

TRef<TReferenceCounted*> NotifierBox() {
  // The count of a new notifier starts at 1, for its creator. The TAutoRef gives that one up at
  // the end of the statement, so the box has to keep a reference of its own.
  return TReferenceCounted::Make(RefCountedType::Notifier, TAutoRef(new TVKNotifier).get());
}

// One value of each kind, in their order.
std::vector<TPropertyValue> EveryKind() {
  std::vector<TPropertyValue> values(1);
  const auto add = [&](const auto&... value) { (values.emplace_back(value), ...); };
  // The C++ type alone picks the kind, so the sevens differ only in their types: uint32_t gives a
  // Code, double a Time, and Property a PropertyCode.
  add(true, uint8_t{7}, int16_t{7}, int32_t{7}, int64_t{7}, uint32_t{7}, 7.0, Point{7, 7},
      UTCDateTime{0, 7, 7}, IconRef(), kBlob, static_cast<ZvObject*>(kObject.get()),
      TString("text"), kText, kNumber, kData, kDictionary, kURL, kArray, kSecurity, NotifierBox(),
      NodeNotificationOptions{7}, Property{7}, NodeRequestOptions{7}, NodeVKStoreStatus{7},
      VKSablewickFlags{7});
  return values;
}

// 'x' for each type that the value can be read as.
template <class... T>
std::string Readable(const TPropertyValue& value) {
  // The null pointer serves only to name U. A '-' stands for a failure other than a kind that does
  // not fit, such as a missing value.
  const auto test = [&]<class U>(U*) {
    const auto [read, status] = value.As<U>(PropertyResult<U>());
    return status == 0 ? 'x' : status == kStatusWrongType ? '.' : '-';
  };
  return {test(static_cast<T*>(nullptr))...};
}

// 'x' for each value that can be written into a copy of the first one without changing its kind.
template <class... T>
std::string Writable(const TPropertyValue& value, const T&... written) {
  const auto test = [&](const auto& other) {
    // Each write gets a fresh copy, so one that succeeds cannot change what the next one meets.
    TPropertyValue copy = value;
    const int32_t status = copy.SetAs(other);
    EXPECT_EQ(copy.DataType(), value.DataType());
    EXPECT_TRUE(status == 0 || copy == value);
    return status == 0 ? 'x' : '.';
  };
  return {test(written)...};
}

TEST(PropertyValue, ReadsAndWritesWhatFitsItsKind) {
  // Reading follows readFrom and writing writtenTo, and the two differ. A long can be read as an
  // int64, since Int64 lists the longs in readFrom, but a comp refuses an int, since the writtenTo
  // of Int32 has no comps. Likewise an object value takes a dictionary, while a dictionary value
  // cannot be read as a ZvObject*.
  const struct {
    FourCharCode type;
    const char* readable;
    const char* writable;
  } rows[] = {
      // read as:  bool, byte, short, int, notification options, int64, request options, sablewick
      //           flags, code, time, point, date, icon, object, TString, and the core objects:
      //           string, number, data, dictionary, URL, array, security
      // written:  bool, byte, short, int, notification options, store status, int64, request
      //           options, sablewick flags, code, property, time, point, date, icon, blob, object,
      //           TString, and the same core objects
      {"bool"_4cc, "x.....................", "x........................"},
      {"tiny"_4cc, ".x....................", ".x......................."},
      {"shor"_4cc, "..x...................", "..x......................"},
      {"long"_4cc, "..xxxxxx..............", "..xxxx..................."},
      {"comp"_4cc, ".....xxx..............", "..x...xxx................"},
      {"type"_4cc, "........x.............", ".........xx.............."},
      {"qkat"_4cc, ".........x.x..........", "...........x.x..........."},
      {"tpnt"_4cc, "..........x...........", "............x............"},
      {"dutc"_4cc, ".........x.x..........", "...........x.x..........."},
      {"icnr"_4cc, "............x.........", "..............x.........."},
      {"blob"_4cc, "......................", "...............x........."},
      {"zvob"_4cc, ".............x........", "................x....x..."},
      {"ustr"_4cc, "..............xx......", ".................xx......"},
      {"qkst"_4cc, "..............xx......", ".................xx......"},
      {"qkno"_4cc, "................x.....", "...................x....."},
      {"qkda"_4cc, ".................x....", "....................x...."},
      {"qkdc"_4cc, "..................x...", ".....................x..."},
      {"qkur"_4cc, "...................x..", "......................x.."},
      {"qkay"_4cc, "....................x.", ".......................x."},
      {"qksr"_4cc, ".....................x", "........................x"},
      {"refc"_4cc, "......................", "........................."},
      {"long"_4cc, "..xxxxxx..............", "..xxxx..................."},
      {"type"_4cc, "........x.............", ".........xx.............."},
      {"comp"_4cc, ".....xxx..............", "..x...xxx................"},
      {"long"_4cc, "..xxxxxx..............", "..xxxx..................."},
      {"comp"_4cc, ".....xxx..............", "..x...xxx................"},
  };
  const std::vector<TPropertyValue> values = EveryKind();
  ASSERT_EQ(values.size(), std::size(rows) + 1);
  for (size_t i = 0; i < std::size(rows); ++i) {
    SCOPED_TRACE("kind " + std::to_string(i + 1));
    const TPropertyValue& value = values[i + 1];
    EXPECT_EQ(value.DataType(), rows[i].type);
    EXPECT_EQ((Readable<bool, uint8_t, short, int, NodeNotificationOptions, long long,
                        NodeRequestOptions, VKSablewickFlags, unsigned, double, Point, UTCDateTime,
                        IconRef, ZvObject*, TString, QkStringRef, QkNumberRef, QkDataRef,
                        QkDictionaryRef, QkURLRef, QkArrayRef, QkFileSecurityRef>(value)),
              rows[i].readable);
    EXPECT_EQ(
        Writable(value, true, uint8_t{1}, short{1}, 1, NodeNotificationOptions{1},
                 NodeVKStoreStatus{1}, 1LL, NodeRequestOptions{1}, VKSablewickFlags{1}, 1u,
                 Property{1}, 1.0, Point{1, 1}, UTCDateTime{1, 1, 1}, IconRef(), kBlob,
                 static_cast<ZvObject*>(kNumber.get()), TString("other"), QkStringRef(kText.get()),
                 kNumber, kData, kDictionary, kURL, kArray, kSecurity),
        rows[i].writable);
  }
}

TEST(PropertyValue, EmptyValueTakesTheKindThatIsWritten) {
  TPropertyValue value;
  EXPECT_EQ(value.DataType(), "null"_4cc);
  const auto [read, status] = value.As<int>(5);
  EXPECT_EQ(read, 5);
  EXPECT_EQ(status, kStatusNoValue);

  EXPECT_EQ(value.SetAs(NodeRequestOptions{5}), 0);
  EXPECT_TRUE(value == TPropertyValue(NodeRequestOptions{5}));
  // The fallback 6 comes back: Int32 reads from the longs, and RequestOptions is a comp.
  EXPECT_EQ(value.As<int>(6).value, 6);
}

// -1, or all bits set, shows how an integer is narrowed and widened.
TEST(PropertyValue, IntegersKeepTheirSign) {
  const struct {
    TPropertyValue value;
    int64_t wide;
  } reads[] = {
      {TPropertyValue(int32_t{-1}), -1},
      {TPropertyValue(int64_t{-1}), -1},
      {TPropertyValue(NodeNotificationOptions{~0u}), 0xFFFFFFFF},
      {TPropertyValue(NodeRequestOptions{~0u}), 0xFFFFFFFF},
      {TPropertyValue(NodeVKStoreStatus{~0u}), 0xFFFFFFFF},
      {TPropertyValue(VKSablewickFlags{~0u}), 0xFFFFFFFF},
  };
  // An Int32 is Signed and widens to -1. The option sets are Plain, followed by zeros, so all 32
  // bits set read as 0xFFFFFFFF.
  for (const auto& [value, wide] : reads) EXPECT_EQ(value.As<long long>(0).value, wide);
  EXPECT_EQ(TPropertyValue(65537).As<short>(0).value, 1);

  const auto written = [](TPropertyValue value, auto other) {
    EXPECT_EQ(value.SetAs(other), 0);
    return value.As<long long>(0).value;
  };
  EXPECT_EQ(written(TPropertyValue(0), short{-1}), -1);
  // The same 32 bits are kept but now belong to a signed kind, so 0xFFFFFFFF turns into -1.
  EXPECT_EQ(written(TPropertyValue(0), NodeVKStoreStatus{~0u}), -1);
  EXPECT_EQ(written(TPropertyValue(0LL), short{-1}), -1);
  EXPECT_EQ(written(TPropertyValue(0LL), VKSablewickFlags{0x80000000}), 0x80000000);
  // The short widens to 64 set bits, and the flags keep the low 32 of them.
  EXPECT_EQ(written(TPropertyValue(VKSablewickFlags{}), short{-1}), 0xFFFFFFFF);
  EXPECT_EQ(written(TPropertyValue(NodeRequestOptions{}), 0x1'0000'0005), 5);
  EXPECT_EQ(written(TPropertyValue(NodeNotificationOptions{}), -1), 0xFFFFFFFF);
}

TEST(PropertyValue, DatesConvertBothWays) {
  const UTCDateTime newYear2001{0, 3061152000u, 0};
  EXPECT_EQ(TPropertyValue(newYear2001).As<double>(1).value, 0);
  // The fraction counts in units of 1/65536 of a second, so half a second is 0x8000.
  EXPECT_EQ(TPropertyValue(0.5).As<UTCDateTime>({}).value, (UTCDateTime{0, 3061152000u, 0x8000}));

  // This is 10000000000 seconds before the start of 2001, where the date counts only 3061152000
  // seconds, so the result would lie below zero.
  const auto [date, status] = TPropertyValue(-1e10).As<UTCDateTime>(newYear2001);
  EXPECT_EQ(date, newYear2001);
  EXPECT_EQ(status, kDateOutOfRange);

  TPropertyValue value(newYear2001);
  EXPECT_EQ(value.SetAs(-1e10), kDateOutOfRange);
  EXPECT_TRUE(value == TPropertyValue(newYear2001));
  EXPECT_EQ(value.SetAs(1.0), 0);
  EXPECT_EQ(value.As<double>(0).value, 1);
}

TEST(PropertyValue, EqualityAcrossKinds) {
  // Nulls are not alike: two null strings are unequal, two null URLs equal. Strings, numbers and
  // data compare by content, even 7 and 7.0, while two URLs made from the same path are unequal.
  const TRef<QkStringRef> noString;
  const TRef<QkURLRef> noURL;
  const auto box = NotifierBox();
  // A second box around the same notifier equals the first, so boxes compare by the object inside
  // and not by their own address.
  const auto secondBox =
      TReferenceCounted::Make(RefCountedType::Notifier, static_cast<TVKNotifier*>(box->Object()));
  // Kinds compare equal across one data type, so an int 7 differs from a short 7, and a TString
  // from a core string of the same text. Longs compare by 32 bits, which makes -1 equal to ~0u;
  // comps compare by all 64, and there -1 differs from 0xFFFFFFFF. Times compare as numbers: 0.0
  // equals -0.0, and NaN is unequal to NaN.
  const struct {
    TPropertyValue a, b;
    bool equal;
  } cases[] = {
      {TPropertyValue(), TPropertyValue(), true},
      {TPropertyValue(), TPropertyValue(0), false},
      {TPropertyValue(-1), TPropertyValue(NodeNotificationOptions{~0u}), true},
      {TPropertyValue(7), TPropertyValue(NodeVKStoreStatus{7}), true},
      {TPropertyValue(7), TPropertyValue(short{7}), false},
      {TPropertyValue(0xFFFFFFFFLL), TPropertyValue(NodeRequestOptions{~0u}), true},
      {TPropertyValue(-1LL), TPropertyValue(NodeRequestOptions{~0u}), false},
      {TPropertyValue(NodeRequestOptions{7}), TPropertyValue(VKSablewickFlags{7}), true},
      {TPropertyValue(uint32_t{"pnam"_4cc}), TPropertyValue(Property{"pnam"_4cc}), true},
      {TPropertyValue(0.0), TPropertyValue(-0.0), true},
      {TPropertyValue(std::nan("")), TPropertyValue(std::nan("")), false},
      {TPropertyValue(TString("a")), TPropertyValue(TString("a")), true},
      {TPropertyValue(TString("text")), TPropertyValue(kText), false},
      {TPropertyValue(kText), TPropertyValue("text"_qk), true},
      {TPropertyValue(noString), TPropertyValue(noString), false},
      {TPropertyValue(noURL), TPropertyValue(noURL), true},
      {TPropertyValue(kURL), TPropertyValue(ZvURL::fileURL("/tmp"_qk, true)), false},
      {TPropertyValue(kNumber), TPropertyValue(ZvNumber::with(7.0)), true},
      {TPropertyValue(kData), TPropertyValue(ZvData::with(kData->bytes())), true},
      {TPropertyValue(kBlob), TPropertyValue(kBlob), true},
      {TPropertyValue(box), TPropertyValue(secondBox), true},
      {TPropertyValue(box), TPropertyValue(NotifierBox()), false},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto& [a, b, equal] = cases[i];
    EXPECT_EQ(a == b, equal) << i;
    EXPECT_EQ(b == a, equal) << i;
  }
}

// The address sanitizer says whether each object and buffer is given back exactly once.
TEST(PropertyValue, CopiesAndMovesEveryKind) {
  for (TPropertyValue& value : EveryKind()) {
    TPropertyValue copy = value;
    EXPECT_TRUE(copy == value || value.DataType() == "icnr"_4cc);
    // A second name for the copy makes both assignments below go onto itself. They pass through a
    // temporary: the move empties the value, and the swap puts the content back.
    TPropertyValue& itself = copy;
    copy = itself;
    copy = std::move(itself);
    EXPECT_TRUE(copy == value);

    TPropertyValue target(kURL);
    target = std::move(copy);
    EXPECT_TRUE(target == value);
    // A moved value is empty, not merely unspecified, so destroying it gives nothing back a second
    // time.
    EXPECT_TRUE(copy == TPropertyValue());
  }
}

// The form of the value, its status, and what the blob's length became.
struct BlobForm {
  std::vector<uint8_t> bytes;
  int32_t status;
  uint32_t length;
};

// No BlobGrow is passed, so the capacity is a hard limit. The length starts at 99, which no form
// here has, so a call that leaves it untouched can be told apart.
template <class T>
BlobForm FormOf(const T& value, uint32_t capacity = 32) {
  std::vector<uint8_t> bytes(capacity);
  Blob blob{capacity, 99, capacity ? bytes.data() : nullptr};
  const int32_t status = value.AsBlob(blob, nullptr);
  bytes.resize(status == 0 ? blob.length : 0);
  return {bytes, status, blob.length};
}

TEST(PropertyValue, BlobForms) {
  using Bytes = std::vector<uint8_t>;
  // Numbers come out in little-endian order at the size of their kind, so the code "type" reads
  // backwards, and a RequestOptions gives four bytes although its data type is "comp". The fields
  // of a UTCDateTime take 2, 4 and 2 bytes without padding. Strings give UTF-16 units without a
  // terminator, and an empty one succeeds with no bytes.
  const struct {
    TPropertyValue value;
    Bytes form;
  } cases[] = {
      {TPropertyValue(true), {1}},
      {TPropertyValue(uint8_t{0xFE}), {0xFE}},
      {TPropertyValue(short{-2}), {0xFE, 0xFF}},
      {TPropertyValue(1), {1, 0, 0, 0}},
      {TPropertyValue(-2LL), {0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}},
      {TPropertyValue(Property{"type"_4cc}), {'e', 'p', 'y', 't'}},
      {TPropertyValue(1.0), {0, 0, 0, 0, 0, 0, 0xF0, 0x3F}},
      {TPropertyValue(Point{.v = 1, .h = 2}), {1, 0, 2, 0}},
      {TPropertyValue(UTCDateTime{1, 2, 3}), {1, 0, 2, 0, 0, 0, 3, 0}},
      {TPropertyValue(kBlob), {1, 2, 3}},
      {TPropertyValue(TString("ab")), {'a', 0, 'b', 0}},
      {TPropertyValue(TString("\u20AC")), {0xAC, 0x20}},
      {TPropertyValue(TString()), {}},
      {TPropertyValue(NodeRequestOptions{1}), {1, 0, 0, 0}},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto [bytes, status, length] = FormOf(cases[i].value);
    EXPECT_EQ(status, 0) << i;
    EXPECT_EQ(bytes, cases[i].form) << i;
  }
}

TEST(PropertyValue, BlobFormsThatCannotBe) {
  const BlobForm small = FormOf(TPropertyValue(1), 2);
  EXPECT_EQ(small.status, kStatusBufferTooSmall);
  EXPECT_EQ(small.length, 4u);
  // An empty string needs a buffer even for no bytes. TPropertyReference::AsBlob relies on this
  // answer to notice a whole value that has none.
  EXPECT_EQ(FormOf(TPropertyValue(TString()), 0).status, kStatusBufferTooSmall);

  // A core string has no byte form of its own, although it can be read as a TString, which has
  // one. The length stays at 99.
  const BlobForm none = FormOf(TPropertyValue(kText));
  EXPECT_EQ(none.status, kStatusWrongType);
  EXPECT_EQ(none.length, 99u);
  EXPECT_EQ(FormOf(TPropertyValue()).status, kStatusNoValue);
}

TEST(PropertyValue, BlobsAreCopied) {
  uint8_t bytes[] = {1, 2, 3, 4};
  TPropertyValue value(Blob{4, 4, bytes});
  const TPropertyValue copy = value;
  bytes[0] = 9;
  EXPECT_EQ(FormOf(value).bytes[0], 1);

  EXPECT_EQ(value.SetAs(Blob{1, 1, bytes}), 0);  // shorter: into the same buffer
  EXPECT_EQ(FormOf(value).bytes, std::vector<uint8_t>{9});
  // The copy has its own allocation and keeps four bytes when the original shrinks to one.
  EXPECT_EQ(FormOf(copy).bytes.size(), 4u);

  EXPECT_EQ(value.CopyBlob(Blob()), kStatusNoValue);
  EXPECT_EQ(FormOf(value).bytes, std::vector<uint8_t>{9});
  EXPECT_EQ(TPropertyValue(4).CopyBlob(kBlob), kStatusNoValue);

  // With parentheses this line would declare a function. The value is a blob with nothing in it,
  // equal to one with spare capacity, since capacity does not count in a comparison.
  TPropertyValue empty{Blob()};
  EXPECT_TRUE(empty == TPropertyValue(Blob{4, 0, bytes}));
  EXPECT_EQ(empty.CopyBlob(kBlob), 0);
  EXPECT_TRUE(empty == TPropertyValue(kBlob));
}

TEST(PropertyValue, StringsThatChangeAreCopied) {
  const auto changing = ZvMutableString::with("a"_qk);
  TPropertyValue value(TString("text"));
  // The value must not follow the mutable string, so the x appended later may not show up in it.
  EXPECT_EQ(value.SetAs(QkStringRef(changing.get())), 0);

  TString text("b");
  text.Append("c");
  TPropertyValue core(kText);
  EXPECT_EQ(core.SetAs(text), 0);

  changing->append(u'x');
  text.Append("x");
  EXPECT_EQ(value.As<TString>().value, "a");
  EXPECT_EQ(core.As<TString>().value, "bc");
}

TEST(PropertyValue, LendsTheStringOfATStringForTheScope) {
  // The scope has to be open before the read, as the lent string lives until it ends, even after
  // Release has dropped the value's own reference.
  const StAutoreleaseScope scope;
  TPropertyValue value(TString("a name of its own"));
  const QkStringRef lent = value.As<QkStringRef>().value;
  value.Release();
  EXPECT_EQ(lent->utf8(), "a name of its own");
}

TEST(PropertyValue, NullObjects) {
  // A null string is still a value of its kind, so it reads as the empty string with status 0 and
  // not as kStatusNoValue.
  const TPropertyValue noString{QkStringRef()};
  const auto [text, status] = noString.As<TString>();
  EXPECT_EQ(text, "");
  EXPECT_EQ(status, 0);

  TPropertyValue string(TString("text"));
  EXPECT_EQ(string.SetAs(QkStringRef()), 0);
  EXPECT_EQ(string.As<TString>().value, "");
}

TEST(PropertyValue, ReadsObjectsOfOneClass) {
  const TPropertyValue value(kObject);
  // Reading as one class tests the object itself, not just the kind: an error is no QkUUID.
  EXPECT_EQ(value.As<ZvError*>().value, kObject);
  EXPECT_EQ(value.As<QkUUID*>().error, kStatusWrongType);
}

TEST(PropertyValue, GivesTheObjectOfItsBox) {
  const auto box = NotifierBox();
  const TPropertyValue value(box);
  EXPECT_EQ(value.ReferenceCountedType(), RefCountedType::Notifier);
  EXPECT_EQ(value.As<TVKNotifier*>().value.get(), box->Object());

  EXPECT_EQ(TPropertyValue(4).ReferenceCountedType(), RefCountedType());
  EXPECT_EQ(TPropertyValue(4).As<TVKNotifier*>().error, kStatusWrongType);
  // The box reader tests only the kind, so an empty value also answers kStatusWrongType and not
  // kStatusNoValue.
  EXPECT_EQ(TPropertyValue().As<TVKNotifier*>().error, kStatusWrongType);
}

}  // namespace
