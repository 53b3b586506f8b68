/*
 * Checks that property lists survive writing and reading, and that damaged or unfit ones are
 * refused. Lists go in as raw bytes through ReadText, or as one element that ReadElement wraps in
 * a plist. The round trip compares twice: QkEqual for the content, then KindsOf for the kinds of
 * number, which equality does not tell apart. Refusals show as null, or as the word "refused"
 * where Kind turns the result into text.
 */
#include "platform/PropertyList.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/Collections.h"

namespace {

// The length goes along, so zero bytes inside the text, as in UTF-16, do not end it.
TRef<ZvObject*> ReadText(std::string_view text) {
  return QkPropertyListRead({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

TRef<ZvObject*> ReadElement(const std::string& element) {
  return ReadText("<plist version=\"1.0\">" + element + "</plist>");
}

// Gives text instead of a pointer, so that a failed check prints what was read in place of
// "refused". An "r" behind the type's number marks a real.
std::string Kind(const std::string& element) {
  const TRef<ZvObject*> value = ReadElement(element);
  if (!value) return "refused";
  const bool real =
      value->typeID() == QkTypeID::Number && static_cast<QkNumberRef>(value.get())->isDouble();
  return std::to_string(static_cast<int>(value->typeID())) + (real ? "r " : " ") +
         value->description();
}

TRef<ZvObject*> Text(std::u16string_view text) {
  return ZvString::withCharacters(text);
}

// One value of each kind, and those that could be taken for another.
TRef<ZvObject*> EveryKind() {
  // The integer 1 stands beside the real 1.0 and the Boolean true, the closest to be confused. The
  // dates are whole seconds, as XML keeps no fractions. Four bytes of data are no multiple of
  // three, so their Base64 needs padding. The string has outer spaces, markup, a carriage return,
  // which XML readers turn into a line feed unless it is escaped, and a character outside the
  // 16-bit range.
  return ZvDictionary::with({
      {"booleans"_qk, ZvArray::with({kQkBooleanTrue, kQkBooleanFalse})},
      {"integers"_qk, ZvArray::with({ZvNumber::with(int32_t{1}), ZvNumber::with(int64_t{-1}),
                                     ZvNumber::with(INT64_MAX), ZvNumber::with(INT64_MIN)})},
      {"reals"_qk,
       ZvArray::with({ZvNumber::with(1.0), ZvNumber::with(0.1), ZvNumber::with(-1e300)})},
      {"dates"_qk, ZvArray::with({ZvDate::with(0), ZvDate::with(-3061152000.0)})},
      {"data"_qk, ZvArray::with({ZvData::with(std::vector<uint8_t>{}),
                                 ZvData::with(std::vector<uint8_t>{0, 0xFF, 1, 2})})},
      {"strings"_qk, ZvArray::with({ZvString::empty(), Text(u" a<b>&\r\n\"é\U0001F600 ")})},
      {"empty"_qk, ZvArray::with({ZvArray::with({}), ZvDictionary::with({})})},
  });
}

// Equal content, and the same kinds of number inside, which equality alone does not tell.
std::string KindsOf(QkTypeRef object) {
  // One letter for the type, then "i" or "r" for a number, then the same for the values of an
  // array, in order. Dictionaries inside are not entered; the one in EveryKind is empty.
  std::string kinds(1, static_cast<char>('A' + static_cast<int>(object->typeID())));
  if (object->typeID() == QkTypeID::Number)
    kinds += static_cast<QkNumberRef>(object)->isDouble() ? 'r' : 'i';
  if (object->typeID() == QkTypeID::Array) {
    for (const auto& value : *static_cast<QkArrayRef>(object)) kinds += KindsOf(value.get());
  }
  return kinds;
}

TEST(PropertyList, KeepsEveryKindOfValue) {
  const TRef<ZvObject*> list = EveryKind();
  const TRef<ZvData*> data = QkPropertyListWrite(list.get(), QkPropertyListFormat::XML);
  ASSERT_TRUE(data);
  const TRef<ZvObject*> read = QkPropertyListRead(data->bytes());
  // Must stop the test on failure: the loop below casts the result to a dictionary and uses the
  // value of each key without a check for null.
  ASSERT_TRUE(QkEqual(read.get(), list.get())) << (read ? read->description() : "refused");
  for (const auto& [key, value] : *static_cast<QkDictionaryRef>(list.get())) {
    const QkTypeRef other = static_cast<QkDictionaryRef>(read.get())->objectForKey(key.get());
    EXPECT_EQ(KindsOf(other), KindsOf(value.get())) << key->description();
  }
}

TEST(PropertyList, ReadsXMLOfOthers) {
  // Holds what a simple reader trips over: a byte order mark, ">" inside a comment and a quoted
  // attribute, a space in a tag, and a string made of plain text, CDATA, a comment and a
  // reference. "a&#x41;&lt;" has to become the key "aA<", and the CR LF in the string a single
  // line feed.
  const TRef<ZvObject*> list = ReadText(
      "\xEF\xBB\xBF<?xml version=\"1.0\"?>\r\n<!DOCTYPE plist SYSTEM \"list.dtd\">\n"
      "<!-- a > b --><plist version='1>0'><dict ><key>a&#x41;&lt;</key>\r\n"
      "<string>1\r\n2<![CDATA[<&]]><!-- - "
      "-->&#128512;</string><key>b</key><array/></dict></plist>\n");
  ASSERT_TRUE(list);
  const auto* dictionary = static_cast<QkDictionaryRef>(list.get());
  EXPECT_EQ(dictionary->objectForKey("aA<"_qk)->description(), "1\n2<&\xF0\x9F\x98\x80");
  EXPECT_EQ(dictionary->count(), 2u);

  // The same kind of list in little-endian UTF-16: its byte order mark, then each ASCII character
  // followed by a zero byte.
  std::string wide = "\xFF\xFE";
  for (const char c : std::string("<plist><string>x</string></plist>")) wide += {c, '\0'};
  EXPECT_TRUE(QkEqual(ReadText(wide).get(), "x"_qk));
}

TEST(PropertyList, RefusesDamagedXML) {
  // Whole documents: empty or cut off, without a value, with something behind the end or a second
  // value, without the plist around it, with an entity declared, and with a comment that never
  // ends.
  for (const char* text : {"", "<", "text", "<plist>", "<plist/>", "<plist></plist>",
                           "<plist><true/></plist>x", "<plist><true/><true/></plist>", "<dict/>",
                           "<!DOCTYPE plist [<!ENTITY a \"b\">]>", "<plist><!-- <true/></plist>"}) {
    EXPECT_EQ(ReadText(text), nullptr) << text;
  }
  // Elements inside a sound plist. 9223372036854775808 is one more than INT64_MAX, February has no
  // 30th day, and U+D800 is half of a surrogate pair. "AAA" is not a multiple of four characters,
  // "A===" has six bits and so no full byte, and "A=AA" has its padding in the middle.
  for (const char* element : {"<dict><key>a</key></dict>",
                              "<dict><string>a</string><true/></dict>",
                              "<dict><true/></dict>",
                              "<array><true/></dict>",
                              "<key>a</key>",
                              "<string>a</data>",
                              "<string>&a;</string>",
                              "<string>&#0;</string>",
                              "<string>&#xD800;</string>",
                              "<string>\xFF</string>",
                              "<integer></integer>",
                              "<integer>1x</integer>",
                              "<integer>9223372036854775808</integer>",
                              "<integer>1.0</integer>",
                              "<real>one</real>",
                              "<date>2001-02-30T00:00:00Z</date>",
                              "<date>2001-01-01</date>",
                              "<data>AAA</data>",
                              "<data>A===</data>",
                              "<data>A=AA</data>",
                              "<data>?AAA</data>",
                              "<true>a</true>"}) {
    EXPECT_EQ(Kind(element), "refused") << element;
  }
}

TEST(PropertyList, RefusesToNestTooDeep) {
  const auto nested = [](size_t depth) {
    std::string text;
    for (size_t i = 0; i < depth; ++i) text += "<array>";
    for (size_t i = 0; i < depth; ++i) text += "</array>";
    return text;
  };
  // The limit has to lie between 200 and 300 levels. A million shows that the depth is checked on
  // the way down, before the stack could run out.
  EXPECT_TRUE(ReadElement(nested(200)));
  EXPECT_FALSE(ReadElement(nested(300)));
  EXPECT_FALSE(ReadElement(nested(1000000)));

  // An array that holds itself has no end, so the writer has to give up at its depth limit.
  const TRef<ZvMutableArray*> loop = ZvMutableArray::withCapacity(1);
  loop->addObject(loop.get());
  EXPECT_FALSE(QkPropertyListWrite(loop.get(), QkPropertyListFormat::XML));
  // Breaks the loop, so that the array no longer holds itself when the test lets go of it.
  loop->removeAllObjects();
}

TEST(PropertyList, WritesOnlyWhatTheFormatCanHold) {
  // In order: a name that is no UTF-8, a control character that XML 1.0 cannot hold even as a
  // reference, an object of no list kind, a date far beyond four-digit years, a foreign object
  // inside an array, and a key that is no string.
  const TRef<ZvObject*> refused[] = {
      ZvString::withFileName("\xFF"),
      ZvString::withUTF8("\x01"),
      kQkNull,
      ZvDate::with(1e300),
      ZvArray::with({QkUUID::random()}),
      ZvDictionary::with(QkDictionary::Map{{kQkBooleanTrue, kQkBooleanTrue}})};
  for (const TRef<ZvObject*>& object : refused) {
    EXPECT_FALSE(QkPropertyListWrite(object.get(), QkPropertyListFormat::XML))
        << object->description();
  }
}

}  // namespace
