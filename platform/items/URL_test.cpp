#include "platform/items/URL.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/TemporaryFolder.h"

namespace {

TRef<ZvURL*> Parse(std::string_view text) {
  return ZvURL::withString(ZvString::withUTF8(text).get());
}

std::string PathOf(std::string_view text) {
  const TRef<ZvURL*> url = Parse(text);
  return url ? url->path()->description() : "<none>";
}

TEST(URL, FilePathsAreKeptInOneForm) {
  EXPECT_EQ(ZvURL::fileURL("//a///b/"_qk, true)->path()->description(), "/a/b");
  EXPECT_EQ(ZvURL::fileURL("///"_qk, true)->path()->description(), "/");
  EXPECT_EQ(ZvURL::fileURL("a/b"_qk, false), nullptr);
  EXPECT_EQ(ZvURL::fileURL(ZvString::withUTF8({"/a\0b", 4}).get(), false), nullptr);
}

TEST(URL, TextOfAFileURLLeadsBackToTheSameBytes) {
  for (const char* path : {"/", "/a b/100%", "/\xC3\xA9?#", "/not \xFF utf-8"}) {
    const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path).get(), false);
    EXPECT_EQ(url->path()->description(), path);
    EXPECT_TRUE(QkEqual(ZvURL::withString(url->absoluteString().get()).get(), url.get())) << path;
  }
  EXPECT_EQ(ZvURL::fileURL("/a b"_qk, true)->description(), "file:///a%20b/");
  EXPECT_EQ(ZvURL::fileURL("/"_qk, true)->description(), "file:///");
}

TEST(URL, ParsesText) {
  EXPECT_EQ(PathOf("FILE://localhost/a/b/?query#part"), "/a/b");
  EXPECT_EQ(PathOf("smb://joe:secret@server:445/My%20Files/a?b/c"), "/My Files/a");
  EXPECT_EQ(PathOf("mailto:joe@example.com"), "joe@example.com");
  EXPECT_TRUE(QkEqual(Parse("SMB://s/a")->scheme(), "smb"_qk));
  EXPECT_TRUE(Parse("file:///a/")->hasDirectoryPath());
}

TEST(URL, RefusesWhatNamesNothing) {
  for (const char* text :
       {"", "a", "/a/b", ":a", "1a:b", "http://a b", "http://a/%4", "http://a/%x1",
        "file://server/a", "file:a", "file:///a%2Fb", "file:///a%00b"}) {
    EXPECT_EQ(Parse(text), nullptr) << text;
  }
}

TEST(URL, IdentityFollowsTheItemNotTheName) {
  const TemporaryFolder folder;
  const auto identity = [&](const char* name) {
    return QkURLGetFileIdentity(
        ZvURL::fileURL(ZvString::withFileName(folder.Path(name)).get(), false).get());
  };
  folder.Write("a");
  folder.Write("other");
  const auto before = identity("a");
  ASSERT_TRUE(before);
  EXPECT_NE(identity("other"), before);
  std::filesystem::rename(folder.Path("a"), folder.Path("b"));
  EXPECT_EQ(identity("b"), before);
  EXPECT_EQ(identity("a"), std::nullopt);
}

}  // namespace
