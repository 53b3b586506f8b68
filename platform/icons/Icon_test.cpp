/*
 * Checks that equal icons are one object, that icon family data can be written and read back and
 * are refused when damaged, and how VyIcon gets its symbol and badges from an icon. Comparing two
 * icons directly asks whether they are the same object, while QkEqual asks whether two objects
 * have equal values.
 */
#include "platform/icons/Icon.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/icons/VyIcon.h"
#include "platform/objects/ObjectSide.h"
#include "tests/SamplePictures.h"

namespace {

TRef<JzImageRef> Image(uint32_t pixels) {
  const std::string png = SamplePNG(pixels);
  return JzImage::withPNG(ZvData::with(std::vector<uint8_t>(png.begin(), png.end())).get());
}

TRef<ZvData*> FamilyData(ZvString* name) {
  // The pictures are out of order on purpose. They are written as they stand, so it is the parser
  // that has to sort them.
  return IconFamily{ZvArray::with({name}), {Image(48), Image(16), Image(32)}}.data();
}

TEST(Icon, IsOneObjectForOneListOfNames) {
  EXPECT_EQ(QkIcon::withNames({"a", "b"}), QkIcon::withNames({"a", "b"}));
  EXPECT_NE(QkIcon::withNames({"a", "b"}), QkIcon::withNames({"b", "a"}));
  // Names that merely run together must not pass for the same list.
  EXPECT_NE(QkIcon::withNames({"a", "b"}), QkIcon::withNames({"ab"}));
}

TEST(Icon, IsOneObjectForOnePictureWhileSomebodyHoldsIt) {
  TRef<IconRef> icon = SampleIcon("cat");
  // Each of these icons is dropped at once, and their coming and going must not disturb the entry
  // of the one that is held.
  for (int i = 0; i < 100; ++i) EXPECT_NE(SampleIcon(std::to_string(i)), icon);
  EXPECT_EQ(SampleIcon("cat"), icon);
  // Reading the icon's own data back must find the living object instead of making a second one.
  EXPECT_EQ(QkIcon::withFamilyData(icon->familyData()->bytes()), icon);

  const TWeakRef<IconRef> weak(icon.get());
  // This was the last reference. The shared table must not keep the icon alive.
  icon = nullptr;
  EXPECT_EQ(weak.get(), nullptr);
}

TEST(Icon, IsSharedByThreadsThatMakeAndDropIt) {
  // The threads are joined when the vector goes out of scope, so the test does not end before
  // them.
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < 4; ++thread) {
    threads.emplace_back([] {
      for (int i = 0; i < 500; ++i) {
        // All threads make and drop the same icon, so one may let go of it while another asks for
        // it. As long as it is held here, the next request must give the same object.
        const TRef<IconRef> held = SampleIcon("shared");
        ASSERT_EQ(SampleIcon("shared"), held);
      }
    });
  }
}

TEST(Icon, GivesClientsItsPicturesWithTheSmallestFirst) {
  const TRef<IconRef> icon = QkIcon::withFamilyData(FamilyData("folder"_qk)->bytes());
  const TRef<ZvArray*> files =
      ZvArray::with({Image(16)->png()->copy(), Image(32)->png()->copy(), Image(48)->png()->copy()});
  EXPECT_TRUE(QkEqual(icon->valueForKey("pictures").get(), files.get()));
}

TEST(IconFamily, RefusesDataThatIsCutShortAndSurvivesAnyWrongByte) {
  const TRef<ZvData*> data = FamilyData("folder"_qk);
  const std::span<const uint8_t> bytes = data->bytes();
  for (size_t i = 0; i < bytes.size(); ++i) {
    // The header promises four entries, one name and three pictures, so a cut at any place leaves
    // one of them incomplete or absent.
    EXPECT_EQ(QkIcon::withFamilyData(std::vector(bytes.begin(), bytes.begin() + i)), nullptr) << i;
    std::vector damaged(bytes.begin(), bytes.end());
    // Flipping all eight bits makes sure that the byte really changes.
    damaged[i] ^= 0xFF;
    // Some damage still leaves readable data: with a changed tag, for example, the entry is passed
    // over. Such an icon must then come through writing and reading as the same object.
    if (const TRef<IconRef> icon = QkIcon::withFamilyData(damaged)) {
      EXPECT_EQ(QkIcon::withFamilyData(icon->familyData()->bytes()), icon) << i;
    }
  }
}

TEST(IconFamily, RefusesANameThatIsAPathAndAPictureThatIsNone) {
  // Writing does not check the names, so the path gets into the data and it is up to the parser to
  // refuse it.
  EXPECT_EQ(QkIcon::withFamilyData(FamilyData("../../secret"_qk)->bytes()), nullptr);
  EXPECT_EQ(JzImage::withPNG(ZvData::with(std::vector<uint8_t>(100, 'x')).get()), nullptr);
}

TEST(VyIcon, HasTheSymbolicFormOfItsBestName) {
  const TRef<VyIcon*> icon = VyIcon::withBinding(QkIcon::withNames({"user-home", "folder"}));
  EXPECT_EQ(icon->symbol()->name()->utf8(), "user-home-symbolic");
  // A name that is symbolic already must not get the ending a second time.
  const TRef<VyIcon*> symbolic = VyIcon::withBinding(QkIcon::withNames({"user-home-symbolic"}));
  EXPECT_TRUE(QkEqual(icon->symbol(), symbolic->symbol()));
  // An icon made from a picture has no names from which a symbol could be formed.
  EXPECT_EQ(VyIcon::withBinding(SampleIcon("cat").get())->symbol(), nullptr);
}

TEST(VyIcon, IsEqualByIconAndBadgesAndWearsABadgeOnce) {
  const auto badged = [](const TRef<VyIcon*>& icon) {
    return icon->addingDecoration(
        VyIconDecoration::withIdentifier(kVyIconDecorationPrivateFolderBadgeType).get());
  };
  const TRef<VyIcon*> cat = VyIcon::withBinding(SampleIcon("cat").get());
  EXPECT_TRUE(QkEqual(cat.get(), VyIcon::withBinding(SampleIcon("cat").get()).get()));
  EXPECT_FALSE(QkEqual(cat.get(), VyIcon::withBinding(SampleIcon("dog").get()).get()));
  EXPECT_FALSE(QkEqual(cat.get(), badged(cat).get()));
  // Adding the badge again must change nothing, neither in the comparison nor in the count.
  EXPECT_TRUE(QkEqual(badged(cat).get(), badged(badged(cat)).get()));
  EXPECT_EQ(badged(cat)->decorations()->count(), 1u);
}

}  // namespace
