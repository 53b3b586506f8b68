#include "foundation/CopyDeep.h"

#include <gtest/gtest.h>

#include "foundation/Cast.h"

namespace {

class Plain : public ZvObject {};

// { "list": (a mutable string, an object that cannot be copied) }, all mutable.
struct CopyDeepTest : testing::Test {
  CopyDeepTest() {
    list->addObject(text.get());
    list->addObject(plain.get());
    source->setObject(list.get(), "list"_qk);
  }
  static QkArrayRef ListOf(QkDictionaryRef dictionary) {
    return qk_cast<QkArrayRef>(dictionary->objectForKey("list"_qk));
  }

  const TRef<ZvMutableString*> text = ZvMutableString::with("text"_qk);
  const TRef<Plain*> plain{TAutoRef(new Plain)};
  const TRef<ZvMutableArray*> list = ZvMutableArray::withCapacity(0);
  const TRef<ZvMutableDictionary*> source = ZvMutableDictionary::withCapacity(0);
};

TEST_F(CopyDeepTest, FixedCopyShowsNoLaterChange) {
  const TRef<ZvDictionary*> copy = CopyDeep(source.get());
  text->append(u'!');
  list->removeAllObjects();

  const auto copied = ListOf(copy.get());
  EXPECT_EQ(obix_cast<ZvMutableArray>(copied), nullptr);
  ASSERT_EQ(copied->count(), 2u);
  EXPECT_TRUE(QkEqual(copied->objectAtIndex(0), "text"_qk));
  EXPECT_EQ(copied->objectAtIndex(1), plain.get());
}

TEST_F(CopyDeepTest, MutableCopyMayBeChangedAtEveryLevel) {
  const TRef<ZvMutableDictionary*> copy = MutableCopyDeep(CopyDeep(source.get()).get());
  const auto copied = obix_cast<ZvMutableArray>(ListOf(copy.get()));
  ASSERT_NE(copied, nullptr);
  EXPECT_NE(obix_cast<ZvMutableString>(copied->objectAtIndex(0)), nullptr);
  copied->removeAllObjects();
  EXPECT_EQ(list->count(), 2u);
}

TEST_F(CopyDeepTest, NothingStaysNothing) {
  EXPECT_EQ(CopyDeep(QkSetRef()), nullptr);
  EXPECT_EQ(MutableCopyDeep(QkSetRef()), nullptr);
}

}  // namespace
