/*
 * Checks the property list through its C functions, looking at the C++ map behind the handle only
 * to see when it dies. The fixture makes a new list for each test and drops its one reference at
 * the end, so a test that retains the list has to release it as often. Set and ValueIn write and
 * read int32 values, by default under prLabel, and check the statuses as they go.
 */
#include "tamsket/PropertyList.h"

#include <gtest/gtest.h>

#include "foundation/PropertyList.h"

namespace {

constexpr VKProperty kOther = VK_CODE('o', 't', 'h', 'r');

class PropertyListTest : public testing::Test {
 protected:
  ~PropertyListTest() override { NodePropertyListRelease(fList); }

  void Set(int32_t value, VKProperty code = prLabel) const {
    EXPECT_EQ(NodePropertyListSetAsInt32(fList, code, value), kStatusOK);
  }
  // -1 when the list has no such value.
  static int32_t ValueIn(PropertyListRef list, VKProperty code = prLabel) {
    // The -1 doubles as the mark of a missing value: the getter must leave it alone and answer
    // kStatusNoProperty. A test can therefore not store -1 itself.
    int32_t value = -1;
    const VKStatus status = NodePropertyListGetAsInt32(list, code, &value);
    EXPECT_EQ(status, value == -1 ? kStatusNoProperty : kStatusOK);
    return value;
  }

  const PropertyListRef fList = NodeNewPropertyList();
};

TEST_F(PropertyListTest, HasOneValueForEachCode) {
  Set(1);
  // The second set replaces the first value instead of adding to it, so one removal is enough to
  // empty the code and the next one fails.
  Set(2);
  EXPECT_EQ(ValueIn(fList), 2);
  EXPECT_EQ(NodePropertyListRemoveValue(fList, prLabel), kStatusOK);
  EXPECT_EQ(ValueIn(fList), -1);
  EXPECT_EQ(NodePropertyListRemoveValue(fList, prLabel), kStatusWrongType);
}

TEST_F(PropertyListTest, ACopyHasValuesOfItsOwn) {
  Set(1);
  const PropertyListRef copy = NodePropertyListCreateCopy(fList);
  // Both changes come after the copy was made: one replaces a value the copy has, the other adds a
  // code it lacks. Neither may reach it.
  Set(2);
  Set(3, kOther);
  EXPECT_EQ(ValueIn(copy), 1);
  EXPECT_EQ(ValueIn(copy, kOther), -1);
  NodeDisposePropertyList(copy);
}

TEST_F(PropertyListTest, LivesUntilItsLastReferenceIsGone) {
  EXPECT_EQ(NodePropertyListRetain(fList), fList);
  // A weak pointer watches the map without keeping it alive. The count goes from 2 to 1 here, so
  // the map must still be there; the fixture drops the last reference.
  const std::weak_ptr<PropertyMap> map = ToPropertyList(fList)->fMap;
  NodePropertyListRelease(fList);
  EXPECT_FALSE(map.expired());

  const PropertyListRef other = NodeNewPropertyList();
  const std::weak_ptr<PropertyMap> mapOfOther = ToPropertyList(other)->fMap;
  NodePropertyListRelease(other);
  EXPECT_TRUE(mapOfOther.expired());
}

TEST_F(PropertyListTest, AValueOfAnotherTypeLeavesTheOutputAlone) {
  Set(7);
  // Neither 0 nor 1, so the two getters can be told apart: the byte getter leaves the 5, the
  // Boolean getter makes it 1 before it fails.
  uint8_t boolean = 5;
  EXPECT_EQ(NodePropertyListGetAsByte(fList, prLabel, &boolean), kStatusWrongType);
  EXPECT_EQ(boolean, 5);
  EXPECT_EQ(NodePropertyListGetAsBoolean(fList, prLabel, &boolean), kStatusWrongType);
  EXPECT_EQ(boolean, 1);

  QkStringRef string = "old"_qk;
  EXPECT_EQ(NodePropertyListCopyAsQkString(fList, prLabel, &string), kStatusWrongType);
  EXPECT_EQ(string, "old"_qk);
  // Any pointer that is not null will do, as it is only compared; the getter has to replace it by
  // null.
  IconRef icon = reinterpret_cast<IconRef>(fList);
  EXPECT_EQ(NodePropertyListGetAsIconRef(fList, prLabel, &icon), kStatusWrongType);
  EXPECT_FALSE(icon);
}

TEST_F(PropertyListTest, ObjectsMayBeNullButOfNoOtherType) {
  EXPECT_EQ(NodePropertyListSetAsQkString(fList, prWayfenComment, nullptr), kStatusOK);
  QkStringRef string = "old"_qk;
  EXPECT_EQ(NodePropertyListCopyAsQkString(fList, prWayfenComment, &string), kStatusOK);
  EXPECT_FALSE(string);
  // A real object of the wrong type behind a string pointer, which the setter has to notice at run
  // time.
  const auto wrong = reinterpret_cast<QkStringRef>(kQkBooleanTrue);
  EXPECT_EQ(NodePropertyListSetAsQkString(fList, prWayfenComment, wrong), kStatusNoValue);

  const double half = 0.5;
  const TAutoRef fraction(QkNumberCreate(kQkNumberDouble, &half));
  // The first number is null, the second is 0.5, which is refused although it is a proper number
  // object.
  for (const QkNumberRef number : {QkNumberRef(), QkNumberRef(fraction.get())})
    EXPECT_EQ(NodePropertyListSetAsQkNumber(fList, prLabel, number), kStatusNoValue);
}

TEST_F(PropertyListTest, ABufferThatIsTooSmallTellsTheSizeNeeded) {
  const uint16_t text[] = {'a', 'b', 'c'};
  NodePropertyListSetAsString(fList, prWayfenComment, 3, text);
  uint16_t units[3] = {};
  size_t length = 0;
  EXPECT_EQ(NodePropertyListGetAsString(fList, prWayfenComment, 2, &length, units),
            kStatusBufferTooSmall);
  EXPECT_EQ(length, 3u);
  // Nothing is copied when the buffer is too small, not even the part that would fit.
  EXPECT_EQ(units[0], 0);
  EXPECT_EQ(NodePropertyListGetAsData(fList, prWayfenComment, 2, &length, units),
            kStatusBufferTooSmall);
  // The same three units read as data are 3 * 2 = 6 bytes.
  EXPECT_EQ(length, 6u);
  EXPECT_EQ(NodePropertyListGetAsData(fList, prWayfenComment, 0, &length, units), kStatusNoValue);

  EXPECT_EQ(NodePropertyListSetAsData(fList, kOther, 0, nullptr), kStatusOK);
  // An empty value still needs a capacity of at least 1 to be read, since 0 is refused before the
  // lookup.
  EXPECT_EQ(NodePropertyListGetAsData(fList, kOther, 1, &length, units), kStatusOK);
  EXPECT_EQ(length, 0u);
  EXPECT_EQ(NodePropertyListSetAsData(fList, kOther, 1, nullptr), kStatusNoValue);
  EXPECT_EQ(NodePropertyListSetAsString(fList, kOther, 1, nullptr), kStatusNoValue);
}

TEST(PropertyList, NoListHasNoValues) {
  EXPECT_FALSE(NodePropertyListRetain(nullptr));
  EXPECT_FALSE(NodePropertyListCreateCopy(nullptr));
  // Has no result to check; the test passes if the call returns.
  NodePropertyListRelease(nullptr);
  int32_t value = 0;
  EXPECT_EQ(NodePropertyListGetAsInt32(nullptr, prLabel, &value), kStatusNoValue);
  EXPECT_EQ(NodePropertyListSetAsInt32(nullptr, prLabel, value), kStatusNoValue);
  EXPECT_EQ(NodePropertyListRemoveValue(nullptr, prLabel), kStatusNoValue);
}

}  // namespace
