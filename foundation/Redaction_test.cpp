#include "foundation/Redaction.h"

#include <gtest/gtest.h>

#include "tests/Unredacted.h"

namespace {

TEST(Redaction, NamesKeepTheirShape) {
  const struct {
    const char* name;
    const char* shape;
  } cases[] = {
      {"Document.txt", "D{6}t.txt"},
      {"abc.txt", "a{1}c.txt"},
      {"ab.txt", "a{4}t"},
      {"ab.tar.gz", "a{4}r.gz"},
      {"archive.TAR.gz", "a{5}e.TAR.gz"},
      {"notes.zzz", "n{7}z"},
      {"notes.txt.zzz", "n{11}z"},
      {"joe", "j{1}e"},
      {"ab", "<private>"},
      {"a.c", "a{1}c"},
      {"", "<empty>"},
      // One character each, of several units.
      {"e\u0301👨‍👩‍👧b👍🏽.txt", "e\u0301{2}👍🏽.txt"},
      {"👨‍👩‍👧👍🏽.txt", "<private>"},
  };
  for (const auto& [name, shape] : cases) EXPECT_EQ(RedactedStr(name), shape) << name;
}

TEST(Redaction, WellKnownNamesAreShown) {
  EXPECT_EQ(TString(SanitizedStr("Documents")), "Documents");
  EXPECT_EQ(TString(SanitizedStr("documents")), "d{7}s");
  EXPECT_EQ(TString(SanitizedPath("/Users/joe/Documents/x.txt")), "/Users/j{1}e/Documents/x{3}t");
  EXPECT_EQ(TString(SanitizedPath("")), "<empty>");
}

TEST(Redaction, URLsLoseTheirSecrets) {
  const auto sanitized = [](QkStringRef url) {
    return TString(SanitizedURL(ZvURL::withString(url).get()));
  };
  const auto folder = "file:///Users/joe"_qk;
  EXPECT_EQ(sanitized(folder), "file://<private> (/Users/j{1}e)");
  EXPECT_EQ(sanitized("smb://joe:pass@word@host:445/Public?a@b"_qk),
            "smb://host:445/Public?a@b (/Public)");
  EXPECT_EQ(sanitized("smb://host/Public"_qk), "smb://host/Public (/Public)");

  const Unredacted unredacted;
  EXPECT_EQ(sanitized(folder), "file:///Users/joe (/Users/joe)");
  EXPECT_EQ(sanitized("smb://joe:word@host/x"_qk), "smb://host/x (/x)");
}

}  // namespace
