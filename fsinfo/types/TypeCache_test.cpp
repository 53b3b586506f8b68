#include "fsinfo/types/TypeCache.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/LogRecorder.h"

namespace {

class TypeCacheTest : public testing::Test {
 protected:
  // Whether the cache had to ask the platform.
  bool Asks(const TString& identifier) {
    const int before = fQuestions;
    fCache.Find(identifier);
    return fQuestions != before;
  }
  static TString Dynamic(size_t number) {
    const TString extension = "nobodys" + std::to_string(number);
    return ZbType::typeWithFilenameExtension(extension.Held(), ZbTypeData())->identifier();
  }

  int fQuestions = 0;
  TTypeCache fCache{[this](QkStringRef identifier) {
    ++fQuestions;
    return ZbType::typeWithIdentifier(identifier);
  }};
};

TEST_F(TypeCacheTest, AsksOnceForATypeAndAlwaysForWhatIsNone) {
  EXPECT_EQ(fCache.Find("inode/directory").get(), ZbTypeDirectory());
  EXPECT_FALSE(Asks("inode/directory"));
  EXPECT_TRUE(Asks("no/such"));
  EXPECT_TRUE(Asks("no/such"));
  EXPECT_FALSE(Asks(""));
}

TEST_F(TypeCacheTest, KeepsDynamicTypesForTwoGenerations) {
  constexpr size_t kGeneration = TTypeCache::kGenerationSize;
  const LogRecorder log;
  fCache.Find("text/plain");
  for (size_t i = 0; i < 2 * kGeneration; ++i) ASSERT_TRUE(Asks(Dynamic(i)));
  EXPECT_FALSE(Asks(Dynamic(0)));

  EXPECT_TRUE(Asks(Dynamic(2 * kGeneration)));
  EXPECT_TRUE(Asks(Dynamic(0)));
  EXPECT_FALSE(Asks(Dynamic(kGeneration)));
  EXPECT_FALSE(Asks("text/plain"));
  using testing::HasSubstr;
  EXPECT_THAT(log.lines(), testing::ElementsAre(HasSubstr("larger then expected"),
                                                HasSubstr("Swapping"), HasSubstr("Swapping")));
}

}  // namespace
