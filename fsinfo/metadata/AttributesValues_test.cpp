#include "fsinfo/metadata/AttributesValues.h"

#include <gmock/gmock.h>

#include "platform/objects/Values.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

std::vector<TString> Names(const TAttributesValues& cache) {
  std::vector<TString> names;
  for (const auto& entry : cache) names.push_back(entry.name);
  return names;
}

TEST(AttributesValuesTest, KeepsEachNameOnceInLiteralOrder) {
  TAttributesValues cache;
  for (const char* name : {"b", "ab", "Z", "b"}) cache.AddValue(name, nullptr);
  cache.AddValue("ab", kQkBooleanTrue);
  EXPECT_THAT(Names(cache), ElementsAre("Z", "ab", "b"));
  EXPECT_EQ(cache.Find("ab")->value.get(), kQkBooleanTrue);
  EXPECT_FALSE(cache.Find("a"));

  EXPECT_FALSE(cache.RemoveValueForKey("z"));
  EXPECT_TRUE(cache.RemoveValueForKey("ab"));
  EXPECT_THAT(Names(cache), ElementsAre("Z", "b"));
}

TEST(AttributesValuesTest, TellsWhichNamesDiffer) {
  TAttributesValues a, b;
  a.AddValue("equal", ZvDate::with(1));
  b.AddValue("equal", ZvDate::with(1));
  a.AddValue("absent", nullptr);
  b.AddValue("absent", nullptr);
  EXPECT_THAT(a.NamesThatDifferFrom(b), IsEmpty());

  a.AddValue("only a", nullptr);
  b.AddValue("only b", nullptr);
  a.AddValue("case", "x"_qk);
  b.AddValue("case", "X"_qk);
  a.AddValue("type", ZvNumber::with(1));
  b.AddValue("type", kQkBooleanTrue);
  a.AddValue("gone", "x"_qk);
  b.AddValue("gone", nullptr);
  EXPECT_THAT(a.NamesThatDifferFrom(b),
              UnorderedElementsAre("only a", "only b", "case", "type", "gone"));
}

}  // namespace
