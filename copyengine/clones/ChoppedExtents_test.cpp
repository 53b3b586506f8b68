/*
 * Checks the cutting on small lists with offsets chosen by hand, and then what is left to copy
 * between two versions of a file. Extents are written as file offset, device offset and length.
 */
#include "copyengine/clones/ChoppedExtents.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::Optional;

using List = std::vector<TExtent>;

constexpr uint64_t kHole = TExtent::kHole;

TEST(ChoppedExtentsTest, ExtentsAreCutWhereAnEdgeLiesInside) {
  const List data = {{0, 100, 50}};
  // The edges at 100 and 150 are the ends of the extent and cut nothing; only 120 and 140 lie
  // inside.
  EXPECT_THAT(ChopUpExtentsAlongEdges(ExtentDeviceOffset, data, {100, 120, 140, 150}),
              ElementsAre(TExtent{0, 100, 20}, TExtent{20, 120, 20}, TExtent{40, 140, 10}));
  const List hole = {{0, kHole, 50}};
  // Along the device a hole has no offset and stays whole, though along the file it is cut like
  // data.
  EXPECT_EQ(ChopUpExtentsAlongEdges(ExtentDeviceOffset, hole, {0, 10}), hole);
  EXPECT_THAT(ChopUpExtentsAlongEdges(ExtentFileOffset, hole, {10}),
              ElementsAre(TExtent{0, kHole, 10}, TExtent{10, kHole, 40}));
}

TEST(ChoppedExtentsTest, SharedDataBecomesAnExtentOfItsOwn) {
  std::unordered_map<uint64_t, List> maps = {{1, {{0, 100, 50}}},
                                             {2, {{10, 110, 20}, {0, kHole, 10}}}};
  // The edges are 100, 110, 130 and 150. The second file's data is already one piece between 110
  // and 130, and the first file gets the same piece; the second list is also put in order, hole
  // first.
  ChopUpBlockMaps(ExtentDeviceOffset, maps);
  EXPECT_THAT(maps[1],
              ElementsAre(TExtent{0, 100, 10}, TExtent{10, 110, 20}, TExtent{30, 130, 20}));
  EXPECT_THAT(maps[2], ElementsAre(TExtent{0, kHole, 10}, TExtent{10, 110, 20}));
}

TEST(ChoppedExtentsTest, OnlyWhatChangedSinceTheEarlierVersionIsCopied) {
  const List earlier = {{0, 1000, 400}, {400, kHole, 100}};
  // The data is the same and drops out, but the hole is copied although the earlier version has it
  // too.
  EXPECT_THAT(ExtentsToCopy(earlier, earlier, 500), Optional(ElementsAre(earlier[1])));
  // The earlier 400 bytes are cut at device offsets 1100 and 1150, so the parts before and after
  // the change match and only the middle is left.
  EXPECT_THAT(ExtentsToCopy({{0, 1000, 100}, {100, 7000, 50}, {150, 1150, 250}}, earlier, 400),
              Optional(ElementsAre(TExtent{100, 7000, 50})));
  // The earlier data, but further to the front.
  EXPECT_THAT(ExtentsToCopy({{0, 1100, 100}}, earlier, 100),
              Optional(ElementsAre(TExtent{0, 1100, 100})));
}

TEST(ChoppedExtentsTest, ListsThatSayNothingOrTooMuchMeanAWholeCopy) {
  const List one = {{0, 1000, 400}};
  const auto many = [](size_t count) {
    List extents;
    for (uint64_t i = 0; i < count; ++i) extents.push_back({i, 2 * i, 1});
    return extents;
  };
  EXPECT_FALSE(ExtentsToCopy(one, one, 0));
  EXPECT_FALSE(ExtentsToCopy({}, one, 400));
  EXPECT_FALSE(ExtentsToCopy(one, {}, 400));
  // The limit is 18,024 extents, not included, for files of up to 7,000,000,000 bytes. One byte
  // more raises it, and the same list is accepted.
  EXPECT_TRUE(ExtentsToCopy(many(18'023), one, 400));
  EXPECT_FALSE(ExtentsToCopy(many(18'024), one, 400));
  EXPECT_TRUE(ExtentsToCopy(many(18'024), one, 7'000'000'001));
}

}  // namespace
