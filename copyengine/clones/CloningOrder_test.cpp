#include "copyengine/clones/CloningOrder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint64_t kBlock = 4096;

// Each file as a text: a letter for the data of a block, equal where it is shared, "-" for a hole.
CloningOrder OrderOf(
    const std::vector<std::string>& files,
    const std::function<bool()>& mustStop = [] { return false; }) {
  std::vector<uint64_t> members;
  std::unordered_map<uint64_t, std::vector<TExtent>> maps;
  for (const std::string& file : files) {
    const uint64_t member = members.size() + 1;
    members.push_back(member);
    for (uint64_t i = 0; i < file.size(); ++i) {
      // Where the same letter stands at another place, the device's place is another one too.
      const uint64_t device = (static_cast<uint64_t>(file[i]) * 1000 + i) * kBlock;
      maps[member].push_back({i * kBlock, file[i] == '-' ? TExtent::kHole : device, kBlock});
    }
  }
  return ComputeCloningOrder(members, maps, mustStop);
}

TEST(CloningOrderTest, EachFileFindsWhatItSharesInItsBase) {
  const CloningOrder same = OrderOf({"ab", "ab"});
  EXPECT_THAT(same.members, ElementsAre(1, 2));
  EXPECT_THAT(same.bases, ElementsAre(0, 0));
  // The third shares "a" with the first and "y" with the second, which can have both for a while.
  const CloningOrder chain = OrderOf({"abc", "1yc", "ay2"});
  EXPECT_THAT(chain.members, ElementsAre(1, 2, 3));
  EXPECT_THAT(chain.bases, ElementsAre(0, 0, 1));
  EXPECT_THAT(OrderOf({"ab", "cd", "ad", "cd"}).bases, testing::SizeIs(4));
}

TEST(CloningOrderTest, SomeFamiliesHaveNoOrder) {
  EXPECT_THAT(OrderOf({}).bases, IsEmpty());
  // Each two share a block that the others have of their own.
  EXPECT_THAT(OrderOf({"aab", "abc", "bbc", "bac"}).bases, IsEmpty());
}

TEST(CloningOrderTest, TheSearchStopsWhenItMust) {
  // The last file shares a block with the third and one with the fourth, which no chain of clones
  // can pass both. That shows only once all files between have been tried in every way.
  std::vector<std::string> files = {"Ppab", "Qqcd", "Apxe", "Bqfy"};
  for (char name = '0'; name <= '9'; ++name) files.emplace_back(4, name);
  files.push_back("zgxy");
  int asked = 0;
  EXPECT_THAT(OrderOf(files, [&] { return ++asked > 1000; }).bases, IsEmpty());
  EXPECT_LT(asked, 1050);
}

}  // namespace
