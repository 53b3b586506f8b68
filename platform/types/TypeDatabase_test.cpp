/*
 * Checks the database against small "mime" folders written by hand, one for the user and one for
 * the system, so that the declared types do not depend on the machine. A test of the fixture
 * writes its files first, and its first lookup then builds the database through Types(); type
 * lists, icons, parents and globs written later would go unseen. The choice of a comment's
 * language is checked by itself, without folders.
 */
#include "platform/types/TypeDatabase.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/types/MimeComment.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

// Turns null into text, so lookups that find nothing compare like the others.
std::string Name(const ZbType* type) {
  return type ? type->description() : "(none)";
}

// A user's database in front of the system's.
class TypeDatabaseTest : public testing::Test {
 protected:
  TypeDatabaseTest() {
    fUser.MakeFolder("mime");
    fSystem.MakeFolder("mime");
    fSystem.Write("mime/types", "a/one\na/two\ntext/three\n../outside\n");
  }
  const TypeDatabase& Types() {
    // Built on first use, because the tests add files after the fixture's constructor has run. The
    // user's folder comes first and so overrides the other.
    if (!fTypes) fTypes.emplace(std::vector{fUser.Path(), fSystem.Path()});
    return *fTypes;
  }
  // Good for declared types only: a dynamic one could be gone once the temporary TRef is.
  ZbType* Type(std::string_view identifier) { return Types().typeWithIdentifier(identifier).get(); }
  std::string OfName(std::string_view name) { return Name(Types().globs().typeOfName(name)); }
  std::string OfContents(std::string_view start) { return Name(Types().typeOfContents(start)); }

  TemporaryFolder fUser, fSystem;
  std::optional<TypeDatabase> fTypes;
};

TEST_F(TypeDatabaseTest, TheMostExactGlobDecides) {
  // Puts a/one below a/two, so the tie at "*.tie" goes to the more general a/two.
  fSystem.Write("mime/subclasses", "a/one a/two\n");
  // "x.7" goes to the plain "*.7" although the pattern with a range weighs 90. "x.heavy" is
  // settled by weight, 60 against 50, and "x.y.tar.gz" by the longer suffix. The "cs" flag asks
  // for exact case, so "x.c" finds nothing even though "*.C" stands there again without the flag.
  // The line without a pattern and the one with an undeclared type are passed over.
  fSystem.Write("mime/globs2",
                "# comment\n90:a/one:*.[0-9]\n60:a/one:*.heavy\n50:a/two:*.heavy\n50:a/one:*.gz\n"
                "50:a/two:*.tar.gz\n50:text/three:whole.gz\n50:a/two:*.7\n50:a/one:*.C:cs\n"
                "50:a/one:*.C\n50:a/one:*.tie\n50:a/two:*.tie\n50:a/two\n50:no/such:*.no\n");
  const std::pair<const char*, const char*> cases[] = {
      {"x.GZ", "a/one"},  {"x.y.tar.gz", "a/two"}, {"Whole.gz", "text/three"}, {"x.heavy", "a/one"},
      {"x.7", "a/two"},   {"x.8", "a/one"},        {"x.C", "a/one"},           {"x.c", "(none)"},
      {"x.tie", "a/two"}, {"x.no", "(none)"},      {"gz", "(none)"},           {"", "(none)"}};
  for (const auto& [name, type] : cases) EXPECT_EQ(OfName(name), type) << name;
}

TEST_F(TypeDatabaseTest, TheUsersDatabaseOverridesTheSystems) {
  fSystem.Write("mime/globs2", "50:a/one:*.old\n50:text/three:*.both\n");
  // "__NOGLOBS__" discards what later folders say of a/one, so "*.old" is gone. For "*.both" the
  // weights are equal, and the user's line wins.
  fUser.Write("mime/globs2", "0:a/one:__NOGLOBS__\n50:a/one:*.new\n50:a/two:*.both\n");
  EXPECT_EQ(OfName("x.old"), "(none)");
  EXPECT_EQ(OfName("x.new"), "a/one");
  EXPECT_EQ(OfName("x.both"), "a/two");
}

TEST_F(TypeDatabaseTest, TheUserMayAddToATypeUnderItsAlias) {
  fSystem.Write("mime/aliases", "a/first a/one\n");
  // The system's folder has made this name an alias by the time the user's is read, so no second
  // type arises and the glob lands on a/one.
  fUser.Write("mime/types", "a/first\n");
  fUser.Write("mime/globs2", "50:a/first:*.new\n");
  EXPECT_EQ(OfName("x.new"), "a/one");
}

TEST_F(TypeDatabaseTest, EveryTypeLiesBelowTheFixedOnesEvenInACircle) {
  // The second line would close a circle and is dropped, which leaves a/one below a/two.
  fSystem.Write("mime/subclasses", "a/one a/two\na/two a/one\n");
  fSystem.Write("mime/aliases", "a/first a/one\n");
  EXPECT_EQ(Type("a/first"), Type("a/one"));
  EXPECT_TRUE(Type("a/one")->conformsToType(Type("a/two")));
  EXPECT_TRUE(Type("a/two")->conformsToType(Types().fixed(FixedType::Data)));
  EXPECT_FALSE(Type("a/two")->conformsToType(Type("text/plain")));
  EXPECT_TRUE(Type("text/three")->conformsToType(Type("text/plain")));
  EXPECT_FALSE(Type("inode/directory")->conformsToType(Types().fixed(FixedType::Data)));
  EXPECT_FALSE(Type("../outside"));
}

TEST_F(TypeDatabaseTest, IconsGoFromTheExactToTheGeneric) {
  fSystem.Write("mime/icons", "a/one:own\n");
  fSystem.Write("mime/generic-icons", "a/one:family\n");
  EXPECT_THAT(Type("a/one")->iconNames(), ElementsAre("own", "a-one", "family"));
  // Neither file mentions this type, so both names are derived from its identifier.
  EXPECT_THAT(Type("text/three")->iconNames(), ElementsAre("text-three", "text-x-generic"));
  EXPECT_THAT(Type("inode/directory")->iconNames(), ElementsAre("inode-directory", "folder"));
}

TEST_F(TypeDatabaseTest, ContentsAreToldByMagicThenByTheTextTest) {
  // The rule for a/one needs "AB" at 0 and one of two nested tests: an "X" at offsets 4 to 6, or a
  // byte at 2 whose upper half is 4. The last rule claims a length of 0x0707, or 1799 bytes, but
  // has only three, and is passed over. The `s` suffix keeps the NULs in the text.
  fSystem.Write(
      "mime/magic",
      "MIME-Magic\0\n[60:a/one]\n>0=\0\2AB\n1>4=\0\1X+3\n1>2=\0\1\x40&\xF0\n"
      "[50:a/two]\n>0=\0\1A\n[40:text/three]\n>0=\0\2\x12\x34~2\n[30:a/two]\n>0=\7\7cut"s);
  EXPECT_EQ(OfContents("AB....X"), "a/one");
  // The "X" is at 7, one too far, and '.' is 0x2E, whose upper half is 2. So a/one fails and the
  // lower rule for "A" decides.
  EXPECT_EQ(OfContents("AB.....X"), "a/two");
  // 'O' is 0x4F, and masked with 0xF0 it gives the wanted 0x40.
  EXPECT_EQ(OfContents("ABO"), "a/one");
  // "~2" marks the value as made of two-byte words in the machine's own order, so a native word
  // matches whichever order that is.
  const uint16_t word = 0x1234;
  EXPECT_EQ(OfContents({reinterpret_cast<const char*>(&word), 2}), "text/three");
  EXPECT_EQ(OfContents("cut\tgrüß\n"), "text/plain");
  EXPECT_EQ(OfContents("cut\0"s), "application/octet-stream");
}

TEST_F(TypeDatabaseTest, ContentsDecideAmongUnrelatedTypesThatClaimAName) {
  fSystem.Write("mime/subclasses", "a/one a/two\n");
  fSystem.Write("mime/globs2",
                "50:a/one:*.kin\n50:a/two:*.kin\n50:a/two:*.open\n50:text/three:*.open\n"
                "60:a/two:*.heavy\n50:text/three:*.heavy\n");
  // a/one lies below a/two, so they do not compete and only the general one is left.
  EXPECT_THAT(Types().globs().typesOfName("x.kin"), ElementsAre(Type("a/two")));
  EXPECT_THAT(Types().globs().typesOfName("x.heavy"), ElementsAre(Type("a/two")));
  const auto contenders = Types().globs().typesOfName("x.open");
  // The text test tells "text/plain", and of the two contenders only text/three lies below that.
  EXPECT_EQ(Name(Types().typeOfContents("words", contenders)), "text/three");
  // These bytes are told as "application/octet-stream", which both contenders lie below, so the
  // first is taken.
  EXPECT_EQ(Name(Types().typeOfContents("\1\2", contenders)), "a/two");
}

TEST_F(TypeDatabaseTest, AFifoInPlaceOfAFileIsPassedOver) {
  // Opening a FIFO to read can wait for a writer without end, so a plain open could hang here.
  ASSERT_EQ(mkfifo(fUser.Path("mime/types").c_str(), 0600), 0);
  EXPECT_TRUE(Type("a/one"));
}

TEST_F(TypeDatabaseTest, ADescriptionComesFromTheTypesFileOrIsMadeUp) {
  fSystem.MakeFolder("mime/a");
  fSystem.Write("mime/a/one.xml", "<mime-type><comment>first &amp; best</comment></mime-type>");
  // The comment is never closed, so it does not count and the identifier is shown.
  fSystem.Write("mime/a/two.xml", "<mime-type><comment>cut");
  EXPECT_EQ(Type("a/one")->localizedDescription()->utf8(), "first & best");
  EXPECT_EQ(Type("a/two")->localizedDescription()->utf8(), "a/two");
  EXPECT_EQ(Type("inode/directory")->localizedDescription()->utf8(), "folder");
}

TEST(MimeComment, IsInTheFirstLanguageThatHasOne) {
  const auto in = [](std::vector<std::string> languages) {
    return MimeComment(
        "<t><comment>plain</comment><comment xml:lang='pt-BR'>simples</comment>"
        "<comment xml:lang='de'>einfach</comment></t>",
        languages);
  };
  // Nothing is in "de_AT", and the comment without a language does not end the search, so "de"
  // gets its turn.
  EXPECT_EQ(in({"de_AT", "de"}), "einfach");
  // The underscore in the wanted language matches the hyphen in the file.
  EXPECT_EQ(in({"pt_BR", "pt", "de"}), "simples");
  // A comment without a language counts as English, and so comes before the German one.
  EXPECT_EQ(in({"en", "de"}), "plain");
  EXPECT_EQ(in({"fi"}), "plain");
}

}  // namespace
