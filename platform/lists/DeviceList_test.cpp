/*
 * Runs a DeviceList on a made-up set of devices, which the tests change to mount and unmount them,
 * and the real one on the machine's own volumes. The tests use the public list functions to check
 * that places and choices survive a device's absence and that other changes are refused.
 */
#include "platform/lists/DeviceList.h"

#include "platform/lists/ListTest.h"
#include "tests/MountedVolume.h"

namespace {

class DeviceListTest : public ListTest {
 protected:
  DeviceListTest() {
    // The devices are made anew from fMounted at each call, so assigning to it is enough to mount
    // or unmount.
    fList = ListOn(std::make_unique<DeviceList>(fHome.Path("devices"), [this] {
      std::vector<ListEntry> devices;
      for (const std::string& name : fMounted)
        devices.push_back(ListEntry::derived(name, URL("/media/" + name).get()));
      return devices;
    }));
  }

  std::vector<std::string> fMounted = {"a", "b", "c"};
};

TEST_F(DeviceListTest, BeginsWithTheComputerAndTheRootVolume) {
  fList = XjSharedFileListCreate(kXjSharedFileListFavoriteVolumes).get();
  const auto items = Snapshot().items;
  ASSERT_GE(items.size(), 2u);
  EXPECT_TRUE(QkEqual(
      XjSharedFileListItemCopyProperty(items[0].get(), kXjSharedFileListSpecialItemIdentifier)
          .get(),
      kXjSharedFileListItemIsComputer));
  EXPECT_EQ(TargetOf(items[1]), "/");
  EXPECT_TRUE(Has(items[1], kXjSharedFileListItemTargetIsVolume));
  EXPECT_FALSE(Has(items[1], kXjSharedFileListItemIsEjectableVolume));
}

TEST_F(DeviceListTest, AVolumeComesBackToItsPlaceAsTheUserLeftIt) {
  XjSharedFileListItemMove(fList, Item("c").get(), Item("a").get());
  XjSharedFileListItemSetProperty(Item("c").get(), kXjSharedFileListItemHidden, kQkBooleanTrue);
  const uint32_t seed = Snapshot().seed;

  fMounted = {"a", "b", "d"};
  EXPECT_EQ(Names(), "a b d");
  EXPECT_NE(Snapshot().seed, seed);
  // This writes the file while c is away; its note must stay between a and b.
  Insert("phone", kXjSharedFileListItemBeforeFirst);

  fMounted = {"a", "b", "c", "d"};
  // The file held a c b, then phone a c b d, with the note of d added by the insertion.
  EXPECT_EQ(Names(), "phone a c b d");
  EXPECT_TRUE(Has(Item("c"), kXjSharedFileListItemHidden));
  EXPECT_THAT(fHome.Read("devices"), testing::Not(testing::HasSubstr("media")));
}

TEST_F(DeviceListTest, RefusesWhatItCannotKeep) {
  EXPECT_EQ(XjSharedFileListItemRemove(fList, Item("a").get()), kENOTSUP);
  // A note has no room for a property that is not among kChoiceKeys.
  EXPECT_EQ(XjSharedFileListItemSetProperty(Item("a").get(), "key"_qk, kQkBooleanTrue), kENOTSUP);
  EXPECT_EQ(XjSharedFileListItemRemove(fList, Insert("phone").get()), kNoError);
  EXPECT_EQ(Names(), "a b c");
}

using DeviceListAsRoot = ListTest;

TEST_F(DeviceListAsRoot, TellsOfAVolumeThatComesAndGoes) {
  fList = XjSharedFileListCreate(kXjSharedFileListFavoriteVolumes).get();
  // Observing starts before the mount, or its notice could be missed.
  Observe();
  MountedVolume volume("mkfs.ext4 -q -L Photos", "rw", 16 << 20);
  if (!volume.IsMounted()) GTEST_SKIP();
  AwaitNotice();
  const auto item = Item("Photos");
  ASSERT_TRUE(item);
  EXPECT_EQ(TargetOf(item), volume.Path());
  EXPECT_TRUE(Has(item, kXjSharedFileListItemIsEjectableVolume));

  volume.Unmount();
  AwaitNotice();
  EXPECT_FALSE(Item("Photos"));
}

}  // namespace
