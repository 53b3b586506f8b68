/*
 * Builds themes in a home folder and checks which pictures IconTheme chooses. Theme writes an
 * index, Picture adds a marked PNG file, and Found turns the result of a search into a text such
 * as "mine/exact:16 ", so that one comparison covers origin, size and order.
 */
#include "platform/icons/IconTheme.h"

#include <gmock/gmock.h>

#include "platform/icons/Icon.h"
#include "tests/HomeFolder.h"
#include "tests/SamplePictures.h"

namespace {

class IconThemeTest : public testing::Test {
 protected:
  void Theme(const std::string& name, const std::string& parents = "") {
    fHome.MakeFolder(".icons/" + name);
    // The index is awkward on purpose: a wrong group comes first, and there are blanks around "=",
    // a Windows line end and a comma after the last folder.
    fHome.Write(".icons/" + name + "/index.theme",
                "[Other]\nInherits=wrong\n[Icon Theme]\nInherits = " + parents +
                    "\r\nDirectories=32/places,16/places,\n");
  }
  // The picture holds the text "theme/icon", by which a test knows it.
  void Picture(const std::string& theme, const std::string& icon, uint32_t pixels = 16,
               const std::string& base = ".icons") {
    // The index lists only 32/places and 16/places, so a picture of another size would not be
    // found.
    const std::string folder = base + "/" + theme + "/" + std::to_string(pixels) + "/places";
    fHome.MakeFolder(folder);
    fHome.Write(folder + "/" + icon + ".png", SamplePNG(pixels, theme + "/" + icon));
  }
  // The pictures of the names "exact" and "vague" in the theme "mine".
  std::string Found() const {
    const IconTheme theme("mine", {fHome.Path(".icons"), fHome.Path("system")});
    std::string found;
    for (const auto& image : theme.images(*QkIcon::withNames({"exact", "vague"})->names())) {
      // The mark stands behind the picture, and the length of an unmarked sample tells where it
      // begins. This needs samples of every size to be equally long.
      const auto text = image->png()->bytes().subspan(SamplePNG(0).size());
      found += std::string(text.begin(), text.end()) + ":" + std::to_string(image->pixels()) + " ";
    }
    return found;
  }

  HomeFolder fHome;
};

TEST_F(IconThemeTest, PrefersTheNearestThemeAndThenTheBestName) {
  // The two themes inherit from each other, which must not loop, and hicolor is named before the
  // parent that should beat it.
  Theme("mine", "hicolor,parent");
  Theme("parent", "mine");
  Theme("hicolor");
  EXPECT_EQ(Found(), "");
  // The pictures are added from the weakest to the strongest, so each new one must win over all
  // before it. The vague name in "mine" beats the exact one in "parent".
  for (const auto& [theme, icon] :
       {std::pair{"hicolor", "exact"}, {"parent", "exact"}, {"mine", "vague"}, {"mine", "exact"}}) {
    Picture(theme, icon);
    EXPECT_EQ(Found(), std::string(theme) + "/" + icon + ":16 ");
  }
}

TEST_F(IconThemeTest, GathersEverySizeFromAllFoldersOfATheme) {
  Theme("mine");
  Picture("mine", "exact", 32);
  // A size that is there already must not appear twice, while the 16 from this folder is joined to
  // the 32 from the other.
  Picture("mine", "exact", 32, "system");
  Picture("mine", "exact", 16, "system");
  EXPECT_EQ(Found(), "mine/exact:16 mine/exact:32 ");
}

TEST_F(IconThemeTest, FallsBackWhenTheThemeIsMissing) {
  // There is no index for "mine", so hicolor is the only theme left to search.
  Theme("hicolor");
  Picture("hicolor", "vague");
  EXPECT_EQ(Found(), "hicolor/vague:16 ");
}

TEST_F(IconThemeTest, AnIconOfTheUsersThemeBecomesACustomOneWithItsPictures) {
  fHome.MakeFolder(".config/gtk-3.0");
  fHome.Write(".config/gtk-3.0/settings.ini", "[Settings]\ngtk-icon-theme-name=mine\n");
  Theme("mine");
  Picture("mine", "exact", 32);
  const IconRef named = QkIcon::withNames({"exact"});
  const TRef<IconRef> custom = QkIcon::withFamilyData(named->familyData()->bytes());
  // From here on the named icon finds no pictures, while the custom one has kept its own.
  std::filesystem::remove_all(fHome.Path(".icons"));

  EXPECT_THAT(IconFamily::parse(named->familyData()->bytes())->images, testing::IsEmpty());
  EXPECT_THAT(IconFamily::parse(custom->familyData()->bytes())->images, testing::SizeIs(1));
  EXPECT_TRUE(QkEqual(custom->names(), named->names()));
}

}  // namespace
