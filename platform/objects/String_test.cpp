#include "platform/objects/String.h"

#include <gtest/gtest.h>

namespace {

TRef<ZvString*> Text(std::string_view text) {
  return ZvString::withUTF8(text);
}

TEST(PlatformString, KeepsEveryByteOfAFileName) {
  for (const std::string name : {"plain", "caf\xc3\xa9", "caf\xe9", "\xff\xc3", "a\xed\xa0\x80z",
                                 "\xf0\x9f\x98\x80\xf0\x9f"}) {
    const TRef<ZvString*> string = ZvString::withFileName(name);
    EXPECT_EQ(string->utf8(), name);
    EXPECT_EQ(ZvString::withFileName(string->utf8())->characters(string->fullRange()),
              string->characters(string->fullRange()));
  }
  EXPECT_FALSE(Text("caf\xe9"));
}

TEST(PlatformString, MutableTextChangesItsForm) {
  const TRef<ZvMutableString*> string = ZvMutableString::with("ab"_qk);
  string->append(*Text("é"));
  EXPECT_EQ(string->utf8(), "abé");
  string->replace({1, 2}, *string);
  EXPECT_EQ(string->utf8(), "aabé");
  string->append(*string);
  EXPECT_EQ(string->utf8(), "aabéaabé");
  string->replace({3, 5}, *""_qk);
  EXPECT_EQ(string->utf8(), "aab");
  EXPECT_TRUE(QkEqual(string.get(), "aab"_qk));
}

TEST(PlatformString, TakesPathsApart) {
  const struct {
    const char *path, *last, *rest, *extension;
  } cases[] = {
      {"/a/b.tar.gz", "b.tar.gz", "/a", "gz"},
      {"/a.d//b/", "b", "/a.d", ""},
      {"b.é", "b.é", "", "é"},
      {"/b", "b", "/", ""},
      {"/", "/", "/", ""},
      {"", "", "", ""},
      {"/a/.hidden", ".hidden", "/a", ""},
      {"a/x.", "x.", "a", ""},
  };
  for (const auto& c : cases) {
    const TRef<ZvString*> path = Text(c.path);
    EXPECT_EQ(path->lastPathComponent()->utf8(), c.last) << c.path;
    EXPECT_EQ(path->deletingLastPathComponent()->utf8(), c.rest) << c.path;
    EXPECT_EQ(path->pathExtension()->utf8(), c.extension) << c.path;
  }
}

TEST(PlatformString, SplitsAndJoinsPaths) {
  const auto again = [](const char* path) {
    return ZvString::withPathComponents(Text(path)->pathComponents())->description();
  };
  EXPECT_EQ(Text("/a/b")->pathComponents().size(), 3u);
  EXPECT_EQ(again("/a//b/"), "/a/b");
  EXPECT_EQ(again("a/é"), "a/é");
  EXPECT_EQ(again("/"), "/");
  EXPECT_EQ(again(""), "");
}

TEST(PlatformString, CountsWhatPeopleSeeAsCharacters) {
  const TRef<ZvString*> text = Text("xe\u0301👩‍👧y");
  EXPECT_EQ(text->composedCharacterCount(text->fullRange()), 4u);
  EXPECT_EQ(text->rangeOfComposedCharacterAt(2), (QkRange{1, 2}));
  EXPECT_EQ(text->rangeOfComposedCharacterAt(5), (QkRange{3, 5}));
  EXPECT_EQ("ab"_qk->rangeOfComposedCharacterAt(1), (QkRange{1, 1}));
}

TEST(PlatformString, ReadsAndWritesRomanText) {
  const TRef<ZvString*> text = ZvString::withRomanText("caf\x8e \xdb");
  EXPECT_EQ(text->utf8(), "café €");
  EXPECT_EQ(text->romanText(), "caf\x8e \xdb");
  EXPECT_FALSE(Text("путь")->romanText());
}

}  // namespace
