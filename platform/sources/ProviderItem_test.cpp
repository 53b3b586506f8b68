/*
 * Checks how items, and the devices, domains and errors beside them, behave as objects: identity,
 * equality, descriptions and conversion to the system's types. Most tests need no source, since an
 * item carries its state with it; only the one on labels sets up a fake. Two tests reach further,
 * one to the disk and one to several threads at once.
 */
#include "platform/sources/ProviderItem.h"

#include <gmock/gmock.h>

#include <cmath>
#include <thread>

#include "platform/items/ResourceValues.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "tests/FakeSources.h"
#include "tests/TemporaryFolder.h"

namespace {

using tamsket::Failure;

TEST(ProviderItemTest, EqualStateIsOneObjectAndEqualityGoesByIdentifiers) {
  tamsket::Item state{.domain = "d", .identifier = "i"};
  const TRef<YBItem*> item = YBItem::with(state);
  EXPECT_EQ(YBItem::with(state), item);
  // NaN is unequal to itself, so without the change to 0 in YBItem::with the next two calls would
  // give two objects. The local state keeps its NaN for both calls.
  state.state.upload.percentage = std::nan("");
  const TRef<YBItem*> changed = YBItem::with(state);
  EXPECT_EQ(YBItem::with(state), changed);
  EXPECT_NE(changed, item);
  EXPECT_TRUE(changed->isEqual(item.get()) && changed->hash() == item->hash());
  EXPECT_FALSE(YBItem::with({.domain = "other", .identifier = "i"})->isEqual(item.get()));

  const TRef<DruvDevice*> device = DruvDevice::with({"i", "Phone"});
  EXPECT_EQ(DruvDevice::with({"i", "Phone"}), device);
  EXPECT_NE(DruvDevice::with({"i", "Renamed"}), device);
  // A new name makes a new object, yet the identifier "i" still makes the two equal. The item
  // below has that identifier too, but is of another kind.
  EXPECT_TRUE(DruvDevice::with({"i", "Renamed"})->isEqual(device.get()));
  EXPECT_FALSE(device->isEqual(item.get()));
}

TEST(ProviderItemTest, AClientReadsTheStructOfAnObjectOfTheRightKind) {
  const TRef<YBItem*> item = YBItem::with({.identifier = "i"});
  // The pointer leads into the item itself and is not a copy, so it is good only while the item is
  // held.
  EXPECT_EQ(VKGetItem(item.get()), &item->value());
  EXPECT_EQ(VKGetDomain(item.get()), nullptr);
  EXPECT_EQ(VKGetItem(nullptr), nullptr);
}

TEST(ProviderItemTest, ThreadsMayMakeAndDropTheSameItem) {
  // Each round drops its object at the end, so one thread may be destroying the item while another
  // asks for an equal one. While held lives, the second request must find the same object.
  const auto churn = [] {
    for (int round = 0; round < 5000; ++round) {
      const TRef<YBItem*> held = YBItem::with({.identifier = "shared"});
      ASSERT_EQ(YBItem::with({.identifier = "shared"}), held);
    }
  };
  // The destructors join the threads, so the test does not end before all three have done their
  // 5000 rounds.
  const std::jthread one(churn), two(churn), three(churn);
}

TEST(ProviderItemTest, DescriptionsHoldNoNamesOrPaths) {
  const std::string secret = "/home/secret";
  // The fields are filled by position, so that names and paths as well as identifiers carry the
  // word.
  const TRef<ZvObject*> objects[] = {
      YBItem::with({secret, secret, secret, secret, secret}),
      YBProviderDomain::with({secret, secret, secret, {secret}}),
      DruvDevice::with({secret, secret}),
      ErrorFrom(Failure{.code = EIO, .text = secret}),
  };
  for (const TRef<ZvObject*>& object : objects)
    EXPECT_THAT(object->description(), testing::Not(testing::HasSubstr("secret")));
}

TEST(ProviderItemTest, ValuesArriveInTheSystemsOwnTerms) {
  const TRef<YBItem*> item = YBItem::with({
      .path = "/caf\xE9",
      .modified = tamsket::Time(std::chrono::seconds(978307260)),
      .state = {.download = {.failure = Failure{.code = EDQUOT}},
                .upload = {.failure = Failure{Failure::Kind::General, Failure::kOutOfCloudSpace}},
                .owner = tamsket::Person{.givenName = "Ann"}},
  });
  // The byte E9 alone is not valid UTF-8, and must still come through the URL unchanged.
  EXPECT_EQ(PathForSource(item->fileURL().get()), "/caf\xE9");
  // Absolute time counts from the start of 2001, which is 978307200 seconds after 1970, so 60 are
  // left.
  EXPECT_EQ(item->contentModificationDate()->absoluteTime(), 60);
  EXPECT_EQ(item->creationDate(), nullptr);
  // The host's EDQUOT has to arrive as the number that the system's own POSIX domain uses.
  EXPECT_TRUE(item->downloadingError()->isEqual(ZvError::with(ZvPOSIXErrorDomain, kEDQUOT).get()));
  EXPECT_TRUE(QkEqual(item->uploadingError()->domain(), ZvTindralErrorDomain));
  EXPECT_TRUE(QkEqual(item->ownerNameComponents()->parts().givenName.get(), "Ann"_qk));
  EXPECT_EQ(item->ownerNameComponents()->parts().familyName, nullptr);
  EXPECT_EQ(YBItem::with({.path = "relative"})->fileURL(), nullptr);
}

TEST(ProviderItemTest, TheFileIdentifierIsReadFromTheDisk) {
  const TemporaryFolder folder;
  const TRef<YBItem*> item = YBItem::with({.path = folder.Path("a")});
  // The item has a URL already, but no file stands there yet.
  EXPECT_EQ(item->fileID(), std::nullopt);
  folder.Write("a");
  TRef<ZvObject*> number;
  ASSERT_EQ(QkURLCopyResourcePropertyForKey(item->fileURL().get(), _kQkURLFileIDKey, number),
            nullptr);
  EXPECT_EQ(item->fileID(), static_cast<ZvNumber*>(number.get())->int64Value());
}

TEST(ProviderItemTest, DecorationsAskTheSourceForTheirLabels) {
  WithSources(SourceMode::Providers, [](FakeSources&) {
    const TRef<YBItem*> item = YBItem::with({.identifier = "i", .decorations = {{"badge"}}});
    const TRef<ZvArray*> decorations = item->decorations();
    // Each call makes new decoration objects, so the arrays are equal by their fields and not by
    // identity.
    EXPECT_TRUE(decorations->isEqual(item->decorations().get()));
    const auto& badge = *static_cast<YBItemDecoration*>(decorations->objectAtIndex(0));
    EXPECT_TRUE(badge.labelsWithItem(*item)->isEqual(StringsFrom({"badge of i"}).get()));
  });
}

}  // namespace
