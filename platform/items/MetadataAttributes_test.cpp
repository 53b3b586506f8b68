/*
 * Writes, reads and removes attributes of a real file in a temporary folder, through the calls
 * that take a URL. Covered are values that come back unchanged, bytes that are no property list,
 * and URLs without a file behind them.
 */
#include "platform/items/MetadataAttributes.h"

#include <gtest/gtest.h>

#include "platform/files/FileAttributes.h"
#include "platform/objects/Values.h"
#include "tests/TemporaryFolder.h"

namespace {

class MetadataAttributesTest : public testing::Test {
 protected:
  void SetUp() override {
    // A trial write: on a volume without extended attributes the tests are skipped, while other
    // errors let them run and fail.
    if (Files::WriteAttribute(fPath, "any", {}) == kENOTSUP) GTEST_SKIP();
  }

  TemporaryFolder fFolder;
  // Members are made in the order of their declaration: the path needs the folder, and the URL
  // needs the path.
  const std::string fPath = fFolder.Write("file");
  const TRef<ZvURL*> fURL = ZvURL::fileURL(ZvString::withFileName(fPath).get(), false);
};

TEST_F(MetadataAttributesTest, KeepTheirKind) {
  // The last byte is not valid UTF-8 and must survive the way through the attribute.
  const TRef<ZvString*> text = ZvString::withFileName("/no UTF-8 \xFF");
  const TRef<ZvNumber*> number = ZvNumber::with(int64_t{7});
  ASSERT_EQ(_PwItemSetAttributesWithURL(
                fURL.get(), ZvDictionary::with({{"text"_qk, text}, {"number"_qk, number}}).get()),
            kNoError);
  EXPECT_TRUE(QkEqual(_PwItemCopyExAttrWithURL(fURL.get(), "text"_qk).get(), text.get()));
  EXPECT_TRUE(QkEqual(_PwItemCopyExAttrWithURL(fURL.get(), "number"_qk).get(), number.get()));

  // The missing name stands first, so the test also shows that it does not keep "text" from being
  // removed.
  const TRef<ZvArray*> names = ZvArray::with({"missing"_qk, "text"_qk});
  EXPECT_EQ(_PwItemRemoveAttributesWithURL(fURL.get(), names.get()), kNoError);
  EXPECT_FALSE(_PwItemCopyExAttrWithURL(fURL.get(), "text"_qk));
  EXPECT_TRUE(_PwItemCopyExAttrWithURL(fURL.get(), "number"_qk));
}

TEST_F(MetadataAttributesTest, ADamagedOneReadsAsNone) {
  // Begins as a binary property list does and ends right there.
  const uint8_t noList[] = {'b', 'p'};
  ASSERT_EQ(Files::WriteAttribute(fPath, "com.corvell.metadata:text", noList), kNoError);
  EXPECT_FALSE(_PwItemCopyExAttrWithURL(fURL.get(), "text"_qk));
}

TEST_F(MetadataAttributesTest, FailuresAreReported) {
  const TRef<ZvURL*> missing =
      ZvURL::fileURL(ZvString::withFileName(fFolder.Path("missing")).get(), false);
  const TRef<ZvURL*> page = ZvURL::withString("https://example.com/"_qk);
  const TRef<ZvDictionary*> values = ZvDictionary::with({{"text"_qk, "text"_qk}});
  EXPECT_EQ(_PwItemSetAttributesWithURL(missing.get(), values.get()), kENOENT);
  // A web address fails as a missing file does.
  EXPECT_EQ(_PwItemSetAttributesWithURL(page.get(), values.get()), kENOENT);
}

}  // namespace
