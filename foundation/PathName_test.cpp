#include "foundation/PathName.h"

#include <gtest/gtest.h>

namespace {

std::string Joined(const TString& path) {
  TString joined;
  TPathName(path).FullPath("ignored", joined);
  return joined.Str();
}

TString OldStyle(const TString& path) {
  TString joined;
  EXPECT_EQ(TPathName(path).AsOldStyleFullPath("Disk", joined), 0);
  return joined;
}

TEST(PathName, TakesPathsApart) {
  EXPECT_EQ(Joined("/Users//joe/"), "Users/joe");
  EXPECT_EQ(Joined(""), "");
  EXPECT_EQ(TPathName("Disk:Users", u':').size(), 2u);
}

// Who asks for the item at a path must never get the folder above it.
TEST(PathName, NamesTheSameItemAsThePath) {
  EXPECT_EQ(Joined("/a/./b"), "a/b");
  EXPECT_EQ(Joined("/a/../b"), "b");
  EXPECT_EQ(Joined("../x"), "x");
  const TString longName(std::string(300, 'x'));
  EXPECT_EQ(Joined("/a/" + longName.Str() + "/b"), "a/" + longName.Str() + "/b");
  const TString bytes = ZvString::withFileName("a/\xff\xfe/b");
  EXPECT_EQ(Joined(bytes), "a/\xff\xfe/b");
}

TEST(PathName, WritesTheOldFormWithTheVolumeFirst) {
  EXPECT_EQ(OldStyle("/Users/x:y"), "Disk:Users:x/y");
  EXPECT_EQ(OldStyle("/Volumes/Backup/a"), "Backup:a");
  EXPECT_EQ(OldStyle("/Volumes"), "");
  EXPECT_EQ(OldStyle("/"), "Disk");
}

TEST(PathName, AppendsWithOneSlash) {
  EXPECT_EQ(AppendPath("", "x"), "x");
  EXPECT_EQ(AppendPath("a", "b"), "a/b");
  EXPECT_EQ(AppendPath("a/", "b"), "a/b");
  EXPECT_EQ(AppendPath("a", ""), "a");
}

TEST(PathName, AdjustsSlashesAtTheEnds) {
  EXPECT_EQ(ApplySeparatorOptions(kStripLeadingSeparators | kStripTrailingSeparators, "///"), "");
  EXPECT_EQ(ApplySeparatorOptions(kStripLeadingSeparators | kStripTrailingSeparators, "//a/b/"),
            "a/b");
  EXPECT_EQ(ApplySeparatorOptions(kEnsureLeadingSeparator | kStripLeadingSeparators, "a"), "/a");
  EXPECT_EQ(ApplySeparatorOptions(kEnsureTrailingSeparator, "a"), "a/");
}

TEST(PathName, RemovesThePrefixOfAFolderOnly) {
  EXPECT_EQ(RemovePrefixPath("/Volumes/X", "/Volumes/X/a/b", kKeepSeparators), "a/b");
  EXPECT_EQ(RemovePrefixPath("/Volumes/X", "/Volumes/X/a/b", kEnsureLeadingSeparator), "/a/b");
  EXPECT_EQ(RemovePrefixPath("", "a/b", kKeepSeparators), "a/b");
  EXPECT_FALSE(RemovePrefixPathOpt("/Volumes/X", "/Volumes/XY/a", kKeepSeparators));
  EXPECT_FALSE(RemovePrefixPathOpt("/Volumes/X", "/Volumes/X", kKeepSeparators));
  EXPECT_EQ(RemovePrefixPathOpt("/Volumes/X", "/Volumes/X/", kKeepSeparators), TString());
}

TEST(PathName, DropsTheLastComponent) {
  EXPECT_EQ(DropLastPathComponent("/a/b", kEnsureTrailingSeparator), "/a/");
  EXPECT_EQ(DropLastPathComponent("", kEnsureTrailingSeparator), "");
}

TEST(PathName, SwapsSlashesAndColonsInNames) {
  EXPECT_EQ(SlashesToColons("a/b"), "a:b");
  EXPECT_EQ(ColonsToSlashes(ZvString::withFileName("\xff:")), ZvString::withFileName("\xff/"));
  const std::string tooLong(1022, '/');
  EXPECT_EQ(SlashesToColons(tooLong + "é"), tooLong + "é");
}

TEST(PathName, KnowsTheSuffix) {
  EXPECT_EQ(FileSuffix("x.tar.gz"), ".gz");
  EXPECT_EQ(FileSuffix("x"), "");
}

}  // namespace
