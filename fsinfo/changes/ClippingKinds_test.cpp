/*
 * Checks that clipping and location files are recognised by extension or by type, and that each
 * type chosen for a URL scheme is recognised again. Both tests run through tables of cases and
 * make a real file for each row, because the answers come from its record.
 */
#include "fsinfo/changes/ClippingKinds.h"

#include "fsinfo/changes/ChangeTest.h"

namespace {

using ClippingKindsTest = ChangeTest;

TEST_F(ClippingKindsTest, AreKnownByNameOrByType) {
  // A type of 0 leaves only the name to go by. ".webloc" fails for having nothing before its dot,
  // and "d.nntploc" because that extension counts only together with its type. "c.newsloc" is
  // recognised although no type is written with it.
  const struct {
    const char* name;
    uint32_t type;
    bool isClipping, isLocation;
  } cases[] = {
      {"A.TEXTCLIPPING", 0, true, false}, {"b.clipping", 0, true, false},
      {"Notes.webloc", 0, false, true},   {"c.newsloc", 0, false, true},
      {".webloc", 0, false, false},       {"d.nntploc", 0, false, false},
      {"e", "clpt"_4cc, true, false},     {"f", "ilaf"_4cc, false, true},
      {"g", "ilvn"_4cc, false, true},     {"h", "TEXT"_4cc, false, false},
  };
  for (const auto& [name, type, isClipping, isLocation] : cases) {
    const TFSInfo::Ptr file = FileWithFork(name, type);
    EXPECT_EQ(file->IsClipping(), isClipping) << name;
    EXPECT_EQ(file->IsLocation(), isLocation) << name;
  }
}

TEST_F(ClippingKindsTest, EveryLocationThatIsWrittenIsKnownAgain) {
  // "HTTPS" shows that case does not matter, and "gopher" stands for the schemes that have no row.
  const std::pair<const char*, const char*> cases[] = {
      {"HTTPS", ".webloc"},   {"ftp", ".ftploc"},   {"file", ".fileloc"},
      {"mailto", ".mailloc"}, {"news", ".nntploc"}, {"kelmo", ".kelmoloc"},
      {"bellk", ".bellkloc"}, {"vnc", ".vncloc"},   {"gopher", ".inetloc"},
  };
  for (const auto& [scheme, extension] : cases) {
    const uint32_t type = FileTypeForURLScheme(scheme);
    EXPECT_EQ(ClippingExtensionForFileType(type), extension);
    // The file is named after the scheme, without an extension, so only its type can give it away.
    EXPECT_TRUE(FileWithFork(scheme, type)->IsLocation()) << scheme;
  }
  EXPECT_EQ(ClippingExtensionForFileType("clpp"_4cc), ".pictClipping");
  EXPECT_EQ(ClippingExtensionForFileType("none"_4cc), ".Clipping");
}

}  // namespace
