/*
 * Exercises the string value from construction to hashing, with weight on the edges: null and
 * invalid input, surrogate pairs, bytes of file names that are not UTF-8, and buffers that are too
 * small. Several tests change one value and then look at others made from it, since sharing must
 * never let a change show elsewhere.
 */
#include "foundation/String.h"

#include <gtest/gtest.h>

#include "foundation/Collator.h"
#include "foundation/UniChars.h"
#include "tamsket/UniqueNames.h"

namespace {

TEST(String, IsNeverNull) {
  EXPECT_EQ(TString(static_cast<const char*>(nullptr)), "");
  EXPECT_EQ(TString(static_cast<QkStringRef>(nullptr)), "");
  EXPECT_EQ(TString("\xff\xfe"), "");
  EXPECT_EQ(TString("x", 0), ""_qk);
}

TEST(String, IsMadeFromEveryKindOfText) {
  const TRef<ZvString*> object = ZvString::withUTF8("name");
  const TRef<QkStringRef> core = object;
  for (const TString& made :
       {TString("name"), TString(std::string("name")), TString(object), TString(core),
        TString(object.get()), TString(core.get()), TString("name"_qk), TString("names", 4)}) {
    // These three comparisons take different overloads of ==, for a C string, a counted reference
    // and a bare pointer, and all must agree.
    EXPECT_EQ(made, "name");
    EXPECT_EQ(made, object);
    EXPECT_EQ(made, core.get());
  }
}

TEST(String, OrdersShorterTextFirst) {
  EXPECT_LT(TString("b"), TString("aa"));
  EXPECT_LT(TString("A"), TString("a"));
  // Length decides before text does, so "ab" comes after "b" although a dictionary would put it
  // first.
  EXPECT_FALSE(TString("ab") < TString("b"));
}

TEST(String, ChangesShowInNoOtherValue) {
  const TRef<ZvMutableString*> outside = ZvMutableString::with("ab"_qk);
  // The source may change, so the constructor must copy it. The copy named before shares a's text
  // until the first append gives a its own; the copy named after is taken from a mutable string
  // and needs fresh text.
  TString a(outside);
  const TString before = a;
  a.Append("c").Append(u'd');
  const TString after = a;
  a.Append(a);
  EXPECT_EQ(outside->utf8(), "ab");
  EXPECT_EQ(before, "ab");
  EXPECT_EQ(after, "abcd");
  EXPECT_EQ(a, "abcdabcd");
}

TEST(String, HandsOutTextThatOutlivesIt) {
  // Must outlive the inner block: both results belong to this scope, not to the value that dies
  // there.
  StAutoreleaseScope scope;
  const char* text = nullptr;
  ZvString* object = nullptr;
  {
    TString value("ab");
    value.Append("é");
    text = value.c_str();
    value.Append("more, so that the buffer moves to another place in memory");
    object = value;
  }
  EXPECT_STREQ(text, "abé");
  // Three units of "abé" and 57 of the appended text. The earlier C string still shows only the
  // first three characters.
  EXPECT_EQ(object->length(), 60u);
}

TEST(String, SlicesSplitNoPair) {
  // Four units: x at 0, the pair at 1 and 2, y at 3.
  const TString text("x\U0001F600y");
  EXPECT_EQ(text.SubString(0, 2), "x");
  EXPECT_EQ(text.SubString(2, 2), "y");
  EXPECT_EQ(text.SubString(1, 2), "\U0001F600");
  EXPECT_EQ(text.SubString(2, 1), "");
  EXPECT_EQ(text.SubString(1, INT64_MAX), "\U0001F600y");
  EXPECT_EQ(text.SubString(QkRange{3, SIZE_MAX}), "y");
  EXPECT_EQ(text.SubString(-3, 1), "x");
  EXPECT_EQ(text.SubStringFrom(9), "");
}

// Without such a byte, the name would be that of another file.
TEST(String, SlicesKeepTheBytesOfFileNames) {
  const TString name = ZvString::withFileName("a\xff\xfe.txt");
  // The slice begins with a low surrogate that stands for a raw byte. It must survive, unlike the
  // second half of a pair.
  EXPECT_EQ(name.SubStringFrom(1).Str(), "\xff\xfe.txt");
  EXPECT_EQ(name.SubString(0, 2).Str(), "a\xff");
  EXPECT_EQ(name.StripExtension(".TXT").Str(), "a\xff\xfe");
  TString cut = name;
  cut.SetLength(3);
  EXPECT_EQ(cut.Str(), "a\xff\xfe");
}

TEST(String, SetLengthCutsOrFillsUp) {
  TString text("ab");
  text.SetLength(3);
  // The length is given because a plain C string would end before the NUL that filled the text up.
  EXPECT_EQ(text, TString("ab\0", 3));
  text = "a\U0001F600";
  text.SetLength(2);
  EXPECT_EQ(text, "a");
  text.SetLength(0);
  EXPECT_EQ(text, "");
}

TEST(String, FindsText) {
  const TString text("abcabc");
  EXPECT_EQ(text.IndexOf(u'c'), 2);
  EXPECT_EQ(text.IndexOf(u'\u0163'), -1);  // its low byte is a 'c'
  // The match at 1 lies before the start and is passed over.
  EXPECT_EQ(text.IndexOf("bc", 2), 4);
  EXPECT_EQ(text.IndexOf("", 0), -1);
  EXPECT_EQ(text.IndexOf("a", 6), -1);
  EXPECT_TRUE(text.BeginsWith("abc"));
  EXPECT_TRUE(text.EndsWith(""));
  EXPECT_FALSE(text.EndsWith("ABC"));
  EXPECT_TRUE(text.EndsWith("ABC", GCaseInsensitiveRawCompare()));
}

TEST(String, AnExtensionIsNeverTheWholeName) {
  EXPECT_EQ(TString("a.txt").StripExtension(".TXT"), "a");
  EXPECT_EQ(TString(".txt").StripExtension(".TXT"), ".txt");
  EXPECT_EQ(TString("a.txt").StripExtension(""), "a.txt");
}

TEST(String, FillsTheBuffersOfCallers) {
  char bytes[4];
  EXPECT_TRUE(TString("abc").GetCString(bytes, sizeof bytes));
  EXPECT_STREQ(bytes, "abc");
  EXPECT_FALSE(TString("abcd").GetCString(bytes, sizeof bytes));
  EXPECT_STREQ(bytes, "");
  // With no room even for the closing NUL, the empty string fails as well.
  EXPECT_FALSE(TString("").GetCString(bytes, 0));

  char16_t units[2];
  UniString record{2, 0, units};
  EXPECT_EQ(TString("abc").CopyToUniString(record), -8063);
  // The failed call reports the three units it would have needed, though the capacity is 2.
  EXPECT_EQ(record.length, 3);
  EXPECT_EQ(TString("é").CopyToUniString(record), 0);
  EXPECT_EQ(units[0], u'é');

  BrindaUniStr255 name;
  TString(std::string(300, 'x')).CopyToBrindaUniStr255(&name);
  EXPECT_EQ(name.length, 255);
  // A length beyond the record's array must not make the constructor read past its end.
  name.length = 999;
  EXPECT_EQ(TString(name).Length(), 255);
}

TEST(String, JoinsWithSeparators) {
  EXPECT_EQ(TString::ConcatWithSeparator({}, ", "), "");
  EXPECT_EQ(TString::ConcatWithSeparator({"a"}, ", "), "a");
  EXPECT_EQ(TString::ConcatWithSeparator({"", "é", "b"}, ", "), ", é, b");
  EXPECT_EQ(TString("é") + "b", "éb");
}

TEST(String, HashesTheUtf8FormUpToTheFirstNul) {
  // With no bytes to mix in, the hash is the starting value of FNV-1a.
  EXPECT_EQ(FowlerNollVoHash::hash(""), 0xcbf29ce484222325u);
  EXPECT_EQ(FowlerNollVoHash::hash("a"), 0xaf63dc4c8601ec8cu);
  // Equal to the hash of "a", though the strings differ: hashing stops at the NUL, so containers
  // still need == to tell them apart.
  EXPECT_EQ(FowlerNollVoHash::hash(TString("a\0b", 3)), 0xaf63dc4c8601ec8cu);
  // The two ways to store text give the same hash.
  TString wide("aé");
  // Removing the é leaves plain "a" in a string that was made with wider text. Equal values must
  // hash alike, or a hashed container would miss one of them.
  wide.MutableRef()->replace({1, 1}, *""_qk);
  EXPECT_EQ(FowlerNollVoHash::hash(wide), 0xaf63dc4c8601ec8cu);
  EXPECT_EQ(wide, "a");
  uint64_t expected = 0xcbf29ce484222325;
  // Two bytes for é and four for the emoji: the surrogate pair must be hashed as one UTF-8
  // sequence, not as two halves.
  for (const unsigned char byte : std::string("é\U0001F600")) {
    expected = (expected ^ byte) * 0x100000001b3;
  }
  EXPECT_EQ(FowlerNollVoHash::hash("é\U0001F600"), expected);
}

TEST(String, ShowsItsUnits) {
  for (const char* text : {"", "ab", "é"}) {
    const TString string(text);
    const UniCharSpan span(string.Held());
    // Holds for the empty string too, which must give a valid pointer with no units behind it.
    ASSERT_TRUE(span.data());
    EXPECT_EQ(std::u16string(span.begin(), span.end()),
              string.Held()->characters(string.Held()->fullRange()));
  }
}

}  // namespace
