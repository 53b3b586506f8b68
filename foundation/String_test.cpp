#include "foundation/String.h"

#include <gtest/gtest.h>

#include "foundation/UniChars.h"

namespace {

TEST(String, IsNeverNull) {
  EXPECT_EQ(TString(static_cast<const char*>(nullptr)), "");
  EXPECT_EQ(TString(static_cast<QkStringRef>(nullptr)), "");
  EXPECT_EQ(TString("\xff\xfe"), "");
  EXPECT_EQ(TString("x", 0), ""_qk);
}

TEST(String, IsMadeFromEveryKindOfText) {
  const TRef<ZvString*> object = ZvString::withUTF8("name");
  const TRef<QkStringRef> core = object;
  for (const TString& made :
       {TString("name"), TString(std::string("name")), TString(object), TString(core),
        TString(object.get()), TString(core.get()), TString("name"_qk), TString("names", 4)}) {
    EXPECT_EQ(made, "name");
    EXPECT_EQ(made, object);
    EXPECT_EQ(made, core.get());
  }
}

TEST(String, OrdersShorterTextFirst) {
  EXPECT_LT(TString("b"), TString("aa"));
  EXPECT_LT(TString("A"), TString("a"));
  EXPECT_FALSE(TString("ab") < TString("b"));
}

TEST(String, ChangesShowInNoOtherValue) {
  const TRef<ZvMutableString*> outside = ZvMutableString::with("ab"_qk);
  TString a(outside);
  const TString before = a;
  a.Append("c").Append(u'd');
  const TString after = a;
  a.Append(a);
  EXPECT_EQ(outside->utf8(), "ab");
  EXPECT_EQ(before, "ab");
  EXPECT_EQ(after, "abcd");
  EXPECT_EQ(a, "abcdabcd");
}

}  // namespace
