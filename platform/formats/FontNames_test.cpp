/*
 * Writes small fonts, put together in memory, to a temporary folder and checks which names
 * ReadFontNames finds in them. Besides sound files it tries each shorter cut of one collection,
 * and another collection with one byte at a time set to 0xFF.
 */
#include "platform/formats/FontNames.h"

#include <gtest/gtest.h>

#include "tests/SampleFont.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace SampleFont;

class FontNamesTest : public testing::Test {
 protected:
  std::vector<FontNames> Read(const std::string& bytes, std::vector<std::string> languages = {}) {
    return ReadFontNames(fFolder.Write("font", bytes), languages);
  }
  static std::string Text(const TRef<ZvString*>& text) {
    return text ? std::string(text->utf8()) : "(none)";
  }

  TemporaryFolder fFolder;
};

TEST_F(FontNamesTest, ReadsEachFontOfACollection) {
  const auto fonts = Read(Collection({{{kFullName, u"Plain Bold"}, {kCopyright, u"© We"}},
                                      {{kFamilyName, u"Plain"}, {kVersion, u"2.0"}}}));
  ASSERT_EQ(fonts.size(), 2u);
  EXPECT_EQ(Text(fonts[0].fullName), "Plain Bold");
  EXPECT_EQ(Text(fonts[0].copyright), "© We");
  EXPECT_EQ(Text(fonts[0].version), "(none)");
  EXPECT_EQ(Text(fonts[1].familyName), "Plain");
  EXPECT_EQ(Text(fonts[1].version), "2.0");
}

TEST_F(FontNamesTest, PrefersTheUsersLanguageThenEnglish) {
  const std::string font =
      Bytes({{kFullName, u"Gras", kFrench}, {kFullName, u"Bold"}, {kFullName, u"Fett", kGerman}});
  // Both wanted texts stand behind the French one in the file, so a reader that took the first
  // record would fail here.
  EXPECT_EQ(Text(Read(font, {"de_AT", "de"}).at(0).fullName), "Fett");
  EXPECT_EQ(Text(Read(font, {"it"}).at(0).fullName), "Bold");
  EXPECT_EQ(Text(Read(Bytes({{kFullName, u"Gras", kFrench}})).at(0).fullName), "Gras");
}

TEST_F(FontNamesTest, ACutFileGivesNoPartOfAText) {
  const std::string whole = Collection({{{kVersion, u"1.25"}}});
  // The sizes end one byte short of the whole. A font may still get an entry; only its version
  // must be null.
  for (size_t size = 0; size < whole.size(); ++size) {
    for (const FontNames& font : Read(whole.substr(0, size))) EXPECT_FALSE(font.version) << size;
  }
}

TEST_F(FontNamesTest, NoDamagedNumberLeadsOutOfTheFile) {
  const std::string whole = Collection({{{kVersion, u"1.25"}}, {{kVersion, u"1.5"}}});
  for (size_t i = 0; i < whole.size(); ++i) {
    std::string damaged = whole;
    damaged[i] = '\xFF';
    // The longer of the two texts, 1.25, has four characters, so a longer result must hold bytes
    // from outside the stored text.
    for (const FontNames& font : Read(damaged))
      EXPECT_LE(font.version ? font.version->length() : 0, 4u) << i;
  }
}

}  // namespace
