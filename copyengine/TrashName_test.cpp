/*
 * Checks the names at one fixed moment, then once through the namer with the real time. The length
 * cases count UTF-8 bytes, with characters of one, two and four bytes.
 */
#include "copyengine/TrashName.h"

#include <gtest/gtest.h>

#include <ctime>

#include "fsaccess/items/UniqueNamer.h"

namespace {

using namespace std::chrono_literals;

std::string Repeat(size_t times, const std::string& text) {
  std::string repeated;
  while (times-- > 0) repeated += text;
  return repeated;
}

// 9 January 2020, 14:05:09.023 in local time. NameWithTime also uses local time, so the result is
// the same in every time zone.
TString At140509(const std::string& name, const std::string& suffix) {
  std::tm parts = {};
  parts.tm_year = 120;
  parts.tm_mday = 9;
  parts.tm_hour = 14;
  parts.tm_min = 5;
  parts.tm_sec = 9;
  parts.tm_isdst = -1;
  const auto time = std::chrono::system_clock::from_time_t(std::mktime(&parts));
  return NameWithTime(name, suffix, time + 23ms);
}

TEST(TrashName, HasTheTimeOfDayBeforeTheExtension) {
  EXPECT_EQ(At140509("Report.pdf", ".pdf"), "Report 14-05-09-023.pdf");
  EXPECT_EQ(At140509("Report", ".pdf"), "Report 14-05-09-023.pdf");
  EXPECT_EQ(At140509("Notes", ""), "Notes 14-05-09-023");
}

TEST(TrashName, IsCutBetweenCharactersToWhatADiskTakes) {
  const std::string tail = " 14-05-09-023.pdf";  // 17 bytes, which leave 238
  EXPECT_EQ(At140509(Repeat(251, "x") + ".pdf", ".pdf"), Repeat(238, "x") + tail);
  EXPECT_EQ(At140509(Repeat(125, "é") + ".pdf", ".pdf"), Repeat(119, "é") + tail);
  // 59 characters of four bytes make 236; a sixtieth would make 240, over the 238 that are left.
  EXPECT_EQ(At140509(Repeat(62, "😀") + ".pdf", ".pdf"), Repeat(59, "😀") + tail);
}

TEST(TrashName, NeedsRoomForTheName) {
  // Time and spaces take 13 bytes and the suffix 240, so "x" makes 254. With a suffix of 242 the
  // tail alone is 255 and "x" no longer fits.
  EXPECT_EQ(At140509("x", "." + Repeat(239, "y")).Length(), 254);
  EXPECT_EQ(At140509("x", "." + Repeat(241, "y")), "");
  EXPECT_EQ(At140509("", ".pdf"), "");
}

TEST(TrashName, ComesFromTheNamerAsItIsToStandOnTheDisk) {
  TUniqueNamer namer(MoveToTrashName, nullptr);
  namer.SetSeed("a/b", "a/b.txt");
  TString name;
  ASSERT_EQ(namer.NextUniqueName(name), kStatusOK);
  // A slash cannot stand in a name on the disk, so it comes out as a colon.
  EXPECT_TRUE(name.BeginsWith("a:b ") && name.EndsWith(".txt")) << name.Str();
  namer.SetSeed("", "");
  EXPECT_EQ(namer.NextUniqueName(name), kStatusBadName);
}

}  // namespace
