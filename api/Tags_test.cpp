/*
 * Marks a file and a folder as incomplete and as complete again, compares the errors of reading
 * and writing, and looks up labels. Everything about URLs goes through the two calls by key, so
 * their forwarding is covered as well. Mark and IsComplete ask for no error, which also shows that
 * it is optional.
 */
#include "tamsket/Tags.h"

#include "fsinfo/RecordTest.h"
#include "platform/objects/Error.h"
#include "tamsket/PropertyValues.h"

namespace {

class URLPropertiesTest : public RecordTest {
 protected:
  bool Mark(const std::string& name, const void* value) const {
    return _VK_QkURLSetPropertyForKey(URL(name).get(), kQkUrlIsItemCompleteKey, value, nullptr);
  }
  const void* IsComplete(const std::string& name) const {
    const void* value = nullptr;
    EXPECT_TRUE(
        _VK_QkURLGetPropertyForKey(URL(name).get(), kQkUrlIsItemCompleteKey, &value, nullptr));
    return value;
  }
};

TEST_F(URLPropertiesTest, AnItemIsMarkedAsIncompleteAndAsCompleteAgain) {
  File("file");
  Folder("folder");
  for (const char* name : {"file", "folder"}) {
    EXPECT_EQ(IsComplete(name), kQkBooleanTrue) << name;
    EXPECT_TRUE(Mark(name, kQkBooleanFalse));
    EXPECT_EQ(IsComplete(name), kQkBooleanFalse) << name;
    EXPECT_FALSE(Record(name)->InfoIs(kNodeIsFullyFormed)) << name;
    // Null is accepted but is not a value: the item stays incomplete.
    EXPECT_TRUE(Mark(name, nullptr));
    EXPECT_EQ(IsComplete(name), kQkBooleanFalse) << name;
    EXPECT_TRUE(Mark(name, kQkBooleanTrue));
    EXPECT_EQ(IsComplete(name), kQkBooleanTrue) << name;
  }
}

TEST_F(URLPropertiesTest, AFailureComesWithItsReason) {
  const auto reason = [](const TRef<QkURLRef>& url, QkStringRef key) {
    const void* value = nullptr;
    QkErrorRef error = nullptr;
    EXPECT_FALSE(_VK_QkURLGetPropertyForKey(url.get(), key, &value, &error));
    // Takes over the first error before the next call sets `error` to null, which would lose the
    // reference.
    const TAutoRef reading(error);
    EXPECT_FALSE(_VK_QkURLSetPropertyForKey(url.get(), key, kQkBooleanTrue, &error));
    const TAutoRef writing(error);
    EXPECT_TRUE(QkEqual(reading.get(), writing.get()));
    // Here 0 stands for a failure that came without an error, as for a key that is not handled.
    return reading ? reading->code() : 0;
  };
  EXPECT_EQ(reason(nullptr, kQkUrlIsItemCompleteKey), kStatusBadParameter);
  EXPECT_NE(reason(URL("missing"), kQkUrlIsItemCompleteKey), 0);
  EXPECT_EQ(reason(URL(), kQkURLTagNamesKey), kStatusNotSupported);
  EXPECT_EQ(reason(URL(), "another"_qk), 0);
}

TEST(Labels, HaveANameAndAColour) {
  QkColor color = {};
  QkStringRef name = nullptr;
  ASSERT_TRUE(CopyLabelColorAndName(kLabelRed, &color, &name));
  // The name arrives with a reference, which TAutoRef releases after the comparison.
  EXPECT_TRUE(QkEqual(TAutoRef(name).get(), "Red"_qk));
  EXPECT_GT(color.red, color.green);
  EXPECT_TRUE(CopyLabelColorAndName(kLabelGray, nullptr, nullptr));
  EXPECT_FALSE(CopyLabelColorAndName(kLabelNone, &color, &name));
}

}  // namespace
