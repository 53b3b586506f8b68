/*
 * Checks the extent arithmetic on small lists written out by hand, without any file. Each triple
 * reads as file offset, device offset and length, and the cases include ranges that touch, cover
 * each other or meet a hole.
 */
#include "copyengine/clones/Extents.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using List = std::vector<TExtent>;

constexpr uint64_t kHole = TExtent::kHole;
constexpr TExtent kNone = {kHole, kHole, 0};

TEST(ExtentsTest, DataIsSubtractedOnTheDeviceAndHolesInTheFile) {
  // In the first case device bytes 6144 to 7168 go out of 4096 to 12288, which leaves two parts.
  // In the next one `b` starts at 500 in the file, which changes nothing, as data goes by the
  // device.
  const struct {
    TExtent a, b;
    std::pair<TExtent, TExtent> left;
  } kCases[] = {
      {{0, 4096, 8192}, {0, 6144, 1024}, {{0, 4096, 2048}, {3072, 7168, 5120}}},
      {{0, 4096, 8192}, {500, 4096, 1024}, {{1024, 5120, 7168}, kNone}},
      {{0, 4096, 8192}, {500, 8192, 8192}, {{0, 4096, 4096}, kNone}},
      {{0, 4096, 8192}, {0, 4096, 8192}, {kNone, kNone}},
      {{0, 4096, 8192}, {0, 12288, 8192}, {{0, 4096, 8192}, kNone}},  // they only touch
      {{100, kHole, 50}, {120, kHole, 10}, {{100, kHole, 20}, {130, kHole, 20}}},
      {{100, kHole, 50}, {90, 4096, 20}, {{110, kHole, 40}, kNone}},
      {{kHole, 4096, 50}, {0, 0, 10}, {kNone, kNone}},
  };
  for (const auto& [a, b, left] : kCases)
    EXPECT_EQ(Subtract(a, b), left) << a.fileOffset << " " << b.fileOffset;
  // The second pair touches at 310 in the file without overlapping, so that extent stays whole.
  EXPECT_THAT(Subtract(List{{0, 1000, 300}, {300, 5000, 10}}, List{{100, 1100, 50}, {310, 0, 9}}),
              ElementsAre(TExtent{0, 1000, 100}, TExtent{150, 1150, 150}, TExtent{300, 5000, 10}));
}

TEST(ExtentsTest, NewExtentsReplaceWhatTheyCover) {
  EXPECT_THAT(OverwriteExtents({{0, 1000, 300}, {300, kHole, 10}}, {{100, 5000, 50}, {305, 0, 5}}),
              ElementsAre(TExtent{0, 1000, 100}, TExtent{100, 5000, 50}, TExtent{150, 1150, 150},
                          TExtent{300, kHole, 5}, TExtent{305, 0, 5}));
}

TEST(ExtentsTest, ExtentsIntersectInTheFileAndOnTheDevice) {
  const TExtent data = {0, 1000, 300};
  EXPECT_EQ(SizeOfOverlappingExtents({data}, {data}), 300u);
  EXPECT_EQ(SizeOfOverlappingExtents({data}, {{0, 5000, 300}}), 0u);
  // Touches both in the file and on the device, and has no byte in common.
  EXPECT_EQ(SizeOfOverlappingExtents({data}, {{300, 1300, 300}}), 0u);
  EXPECT_THAT(Intersect({data}, {{100, 1200, 300}}), ElementsAre(TExtent{100, 1200, 100}));
  EXPECT_THAT(Intersect({{0, kHole, 300}}, {{100, 1200, 100}}),
              ElementsAre(TExtent{100, kHole, 100}));
}

TEST(ExtentsTest, FilesHaveInCommonWhatIsAtTheSamePlaceInBoth) {
  const List file = {{0, 1000, 300}, {300, kHole, 100}, {400, 5000, 100}};
  EXPECT_EQ(ExtentsInBoth(file, file), file);
  EXPECT_EQ(SharedData(file, file), (List{file[0], file[2]}));
  // From 300 on the file has a hole where the other list has data up to 350, so the first match is
  // 200 long and not 250.
  EXPECT_THAT(ExtentsInBoth(file, {{100, 1100, 250}, {350, kHole, 150}}),
              ElementsAre(TExtent{100, 1100, 200}, TExtent{350, kHole, 50}));
  // The same data elsewhere in the file, and data in place of a hole.
  EXPECT_THAT(ExtentsInBoth(file, {{0, 1100, 200}, {200, kHole, 100}, {300, 7000, 100}}),
              IsEmpty());
  // The device offsets of the ranges play no part.
  EXPECT_THAT(
      ExtentsWithin(file, {{200, 0, 150}, {450, 0, 500}}),
      ElementsAre(TExtent{200, 1200, 100}, TExtent{300, kHole, 50}, TExtent{450, 5050, 50}));
}

}  // namespace
