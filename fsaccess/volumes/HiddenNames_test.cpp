/*
 * Runs HiddenNames on a temporary folder: each test puts something at .hidden first, then lets
 * Read() pass the folder's URL on.
 */
#include "fsaccess/volumes/HiddenNames.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "tests/TemporaryFolder.h"

namespace {

class HiddenNamesTest : public testing::Test {
 protected:
  void Read() { fNames.ReadFileIn(ZvURL::fileURL(TString(fRoot.Path()).Held(), true).get()); }

  TemporaryFolder fRoot;
  HiddenNames fNames;
};

TEST_F(HiddenNamesTest, TheFileAddsItsLinesOnce) {
  // Leading blanks and the \r go, trailing blanks stay. The third line is cut after 764
  // characters, and "rest" becomes a name of its own.
  fRoot.Write(".hidden",
              "  Notes\r\n\tspace behind \n" + std::string(764, 'a') + "rest\nwithout end");
  Read();
  for (const char* name : {"Notes", "space behind ", "rest", "without end", "Temporary Items"})
    EXPECT_TRUE(fNames.Contains(name)) << name;
  EXPECT_TRUE(fNames.Contains(std::string(764, 'a')));
  EXPECT_FALSE(fNames.Contains("notes"));

  fRoot.Write(".hidden", "Later");
  Read();
  EXPECT_FALSE(fNames.Contains("Later"));
}

TEST_F(HiddenNamesTest, APipeInPlaceOfTheFileHoldsNobodyUp) {
  // Nobody opens the other end, so a read that waited for a writer would never return.
  ASSERT_EQ(mkfifo(fRoot.Path(".hidden").c_str(), 0600), 0);
  Read();
  EXPECT_TRUE(fNames.Contains("automount"));
}

}  // namespace
