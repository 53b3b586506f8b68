/*
 * Checks, with temporary folders and a copy of the running program, how bundles find their
 * information, package codes and texts. The program carries a property list in a section of its
 * own, so its copy serves as a single-file program that has information. Helpers turn paths into
 * URLs, write property lists of one entry and reduce a dictionary to its identifier, so that the
 * tests can compare plain words.
 */
#include "platform/system/Bundle.h"

#include <elf.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/TemporaryFolder.h"

// This program's own information.
asm(".pushsection .info_plist,\"a\",@progbits\n"
    ".ascii \"<plist><dict><key>QkBundleIdentifier</key><string>tests</string></dict></plist>\"\n"
    ".popsection");

namespace {

TRef<ZvURL*> URLOf(const std::string& path) {
  return ZvURL::fileURL(ZvString::withFileName(path).get(), false);
}

std::string IdentifierIn(const std::string& path) {
  const TRef<QkDictionaryRef> information = QkBundleCopyInfoDictionaryForURL(URLOf(path).get());
  const ZvObject* const value =
      information ? information->objectForKey("QkBundleIdentifier"_qk) : nullptr;
  return value ? value->description() : "<none>";
}

std::string Entry(const std::string& key, const std::string& text) {
  return "<plist><dict><key>" + key + "</key><string>" + text + "</string></dict></plist>";
}

// The main identifier belongs to the whole process, so the test ends by setting null again; a
// later test would otherwise meet this name.
TEST(Bundle, TheHostNamesTheMainBundle) {
  EXPECT_EQ(QkBundle::main()->identifier(), nullptr);
  QkBundle::setMainIdentifier("com.example.host");
  EXPECT_TRUE(QkEqual(QkBundle::main()->identifier(), "com.example.host"_qk));
  QkBundle::setMainIdentifier(nullptr);
  EXPECT_EQ(QkBundle::main()->identifier(), nullptr);
}

TEST(Bundle, FoldersTellWhatTheyAre) {
  const TemporaryFolder folder;
  for (const std::string place : {"Contents", "Resources", "."}) {
    // For ".", the inner path "bundle./." is the bundle itself, so the same lines also cover files
    // that stand directly in it.
    const std::string bundle = folder.MakeFolder("bundle" + place);
    folder.MakeFolder("bundle" + place + "/" + place);
    folder.Write("bundle" + place + "/" + place + "/Info.plist",
                 Entry("QkBundleIdentifier", place));
    // Nine bytes: the eight characters and a newline, which must not count. The literal is split
    // because a hex escape takes all hex digits after it, and "bcd" would become part of the
    // number.
    folder.Write("bundle" + place + "/" + place + "/PkgInfo",
                 "APPL\xFF"
                 "bcd\n");
    EXPECT_EQ(IdentifierIn(bundle), place);
    EXPECT_EQ(QkBundle::withURL(URLOf(bundle).get())->identifier()->description(), place);
    uint32_t type = 0, creator = 0;
    EXPECT_TRUE(QkBundleGetPackageInfoInDirectory(URLOf(bundle).get(), type, creator));
    // The first character is the highest byte: "APPL" is 41 50 50 4C.
    EXPECT_EQ(type, 0x4150504Cu);
    EXPECT_EQ(creator, 0xFF626364u);
  }

  const std::string plain = folder.MakeFolder("plain");
  // Five characters are too few for two codes, so both variables must keep their 1; the sum checks
  // them together.
  folder.Write("plain/PkgInfo", "short");
  uint32_t type = 1, creator = 1;
  EXPECT_FALSE(QkBundleGetPackageInfoInDirectory(URLOf(plain).get(), type, creator));
  EXPECT_EQ(type + creator, 2u);
  EXPECT_EQ(IdentifierIn(plain), "<none>");
  EXPECT_EQ(QkBundle::withURL(URLOf(plain).get())->identifier(), nullptr);
  EXPECT_EQ(QkBundle::withURL(URLOf(folder.Path("plain/PkgInfo")).get()), nullptr);
}

TEST(Bundle, ProgramsHoldTheirInformation) {
  const TemporaryFolder folder;
  const std::string program = folder.Path("program");
  std::filesystem::copy_file("/proc/self/exe", program);
  EXPECT_EQ(IdentifierIn(program), "tests");
  EXPECT_EQ(IdentifierIn("/bin/true"), "<none>");

  // Headers that lead past the end, or to nowhere.
  Elf64_Ehdr header = {};
  std::ifstream(program).read(reinterpret_cast<char*>(&header), sizeof header);
  const auto with = [&](auto change) {
    Elf64_Ehdr changed = header;
    change(changed);
    return folder.Write("damaged", {reinterpret_cast<const char*>(&changed), sizeof changed});
  };
  // Even the unchanged header is damaged here: the file ends after it, so its table of sections
  // lies past the end.
  EXPECT_EQ(IdentifierIn(with([](Elf64_Ehdr&) {})), "<none>");
  EXPECT_EQ(IdentifierIn(with([](Elf64_Ehdr& h) { h.e_shoff = UINT64_MAX; })), "<none>");
  EXPECT_EQ(IdentifierIn(with([](Elf64_Ehdr& h) { h.e_shnum = 0; })), "<none>");
  // The table begins at offset 0, so the header itself is read as the one section, which is also
  // said to hold the names.
  EXPECT_EQ(IdentifierIn(with([](Elf64_Ehdr& h) {
              h.e_shoff = 0;
              h.e_shnum = 1;
              h.e_shstrndx = 0;
            })),
            "<none>");
  EXPECT_EQ(IdentifierIn(folder.Write("empty")), "<none>");
}

TEST(Bundle, TextsAreInTheUsersLanguage) {
  const TemporaryFolder folder;
  folder.Write("en.plist", Entry("Greeting", "Hello"));
  folder.Write("de.plist", Entry("Greeting", "Hallo"));
  // One bundle serves all calls, so a changed LC_ALL shows only if the language is looked up at
  // each of them.
  const TRef<QkBundle*> bundle = QkBundle::withURL(URLOf(folder.Path()).get());
  const auto greeting = [&](const char* locale) {
    setenv("LC_ALL", locale, 1);
    return bundle->localizedString("Greeting"_qk)->description();
  };
  EXPECT_EQ(greeting("de_AT.UTF-8"), "Hallo");
  EXPECT_EQ(greeting("fr_FR.UTF-8"), "Hello");
  EXPECT_EQ(greeting("C"), "Hello");
  EXPECT_EQ(greeting("../de"), "Hello");
  EXPECT_EQ(bundle->localizedString("Unknown"_qk)->description(), "Unknown");
  EXPECT_EQ(QkBundle::own()->localizedString("Unknown"_qk)->description(), "Unknown");
  unsetenv("LC_ALL");
}

}  // namespace
