/*
 * Checks both property list formats through the public functions. Sound values are written and
 * read back and must keep their content and kind. Foreign XML is given as text, and binary files
 * are put together with Binary(), ArrayOf() and TwoBytes(), so that they can hold loops, false
 * counts and overlapping objects. Several tests pair a size that must be read with a larger one
 * that must be refused, which holds a limit from both sides. The rest use real files, random
 * damage and values that XML has no form for.
 */
#include "platform/formats/PropertyList.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <limits>
#include <numeric>
#include <random>
#include <string>

#include "tests/TemporaryFolder.h"

namespace {

TRef<ZvObject*> ReadText(std::string_view text) {
  return QkPropertyListRead({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

TRef<ZvObject*> ReadElement(const std::string& element) {
  return ReadText("<plist version=\"1.0\">" + element + "</plist>");
}

// The type number comes first, with an r behind it for a real, so that 1 and 1.0 differ even where
// their descriptions read the same.
std::string Kind(const std::string& element) {
  const TRef<ZvObject*> value = ReadElement(element);
  if (!value) return "refused";
  const bool real =
      value->typeID() == kQkTypeNumber && static_cast<QkNumberRef>(value.get())->isDouble();
  return std::to_string(static_cast<int>(value->typeID())) + (real ? "r " : " ") +
         value->description();
}

// Takes UTF-16 units, so that a test can also make a text with half a surrogate pair, which UTF-8
// has no form for.
TRef<ZvObject*> Text(std::u16string_view text) {
  return ZvString::withCharacters(text);
}

// One value of each kind, and those that could be taken for another.
TRef<ZvObject*> EveryKind() {
  // The integers reach both ends of the 64-bit range, and 1 stands beside 1.0 to show a change of
  // kind. The long string has blanks at its ends and a CR LF. XML readers turn a bare CR LF into
  // LF, so the writer must escape the CR for the text to come back equal.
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
  // Each object adds a letter for its type, a number also i or r, and an array the letters of its
  // elements. A dictionary adds only its own letter; its values are not looked into.
  std::string kinds(1, static_cast<char>('A' + static_cast<int>(object->typeID())));
  if (object->typeID() == kQkTypeNumber)
    kinds += static_cast<QkNumberRef>(object)->isDouble() ? 'r' : 'i';
  if (object->typeID() == kQkTypeArray) {
    for (const auto& value : *static_cast<QkArrayRef>(object)) kinds += KindsOf(value.get());
  }
  return kinds;
}

TEST(PropertyList, KeepsEveryKindOfValue) {
  const TRef<ZvObject*> list = EveryKind();
  for (const auto format : {QkPropertyListFormat::XML, QkPropertyListFormat::Binary}) {
    const TRef<ZvData*> data = QkPropertyListWrite(list.get(), format);
    ASSERT_TRUE(data);
    const TRef<ZvObject*> read = QkPropertyListRead(data->bytes());
    ASSERT_TRUE(QkEqual(read.get(), list.get())) << (read ? read->description() : "refused");
    for (const auto& [key, value] : *static_cast<QkDictionaryRef>(list.get())) {
      // The entries of EveryKind() are all arrays, so this compares the kinds of the elements one
      // by one.
      const QkTypeRef other = static_cast<QkDictionaryRef>(read.get())->objectForKey(key.get());
      EXPECT_EQ(KindsOf(other), KindsOf(value.get())) << key->description();
    }
  }
}

TEST(PropertyList, BinaryKeepsWhatXMLCannot) {
  // A file name that is no UTF-8, a lone surrogate with a control character, a quarter of a second
  // and infinity.
  const TRef<ZvObject*> list =
      ZvArray::with({ZvString::withFileName("a\xFF"), Text(u"\xD800\x1"), ZvDate::with(0.25),
                     ZvNumber::with(std::numeric_limits<double>::infinity())});
  const TRef<ZvData*> data = QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
  EXPECT_TRUE(QkEqual(QkPropertyListRead(data->bytes()).get(), list.get()));
}

TEST(PropertyList, ReadsXMLOfOthers) {
  // The > inside the comment and inside the quoted attribute must not end the markup early. The
  // key joins a, &#x41; (A) and &lt; to "aA<". The string joins text, a CDATA section and a
  // character reference around a comment; its CR LF becomes LF, and 128512 is U+1F600, the four
  // bytes F0 9F 98 80.
  const TRef<ZvObject*> list = ReadText(
      "\xEF\xBB\xBF<?xml version=\"1.0\"?>\r\n<!DOCTYPE plist SYSTEM \"list.dtd\">\n"
      "<!-- a > b --><plist version='1>0'><dict ><key>a&#x41;&lt;</key>\r\n"
      "<string>1\r\n2<![CDATA[<&]]><!-- - "
      "-->&#128512;</string><key>b</key><array/></dict></plist>\n");
  ASSERT_TRUE(list);
  const auto* dictionary = static_cast<QkDictionaryRef>(list.get());
  EXPECT_EQ(dictionary->objectForKey("aA<"_qk)->description(), "1\n2<&\xF0\x9F\x98\x80");
  EXPECT_EQ(dictionary->count(), 2u);

  // The same kind of list in UTF-16, low byte first: the mark FF FE, then each ASCII letter with a
  // zero byte behind it.
  std::string wide = "\xFF\xFE";
  for (const char c : std::string("<plist><string>x</string></plist>")) wide += {c, '\0'};
  EXPECT_TRUE(QkEqual(ReadText(wide).get(), "x"_qk));
}

TEST(PropertyList, RefusesDamagedXML) {
  // These are whole documents. A list needs a plist element with exactly one value in it and no
  // text behind it, so a bare dict fails as well.
  for (const char* text : {"", "<", "text", "<plist>", "<plist/>", "<plist></plist>",
                           "<plist><true/></plist>x", "<plist><true/><true/></plist>", "<dict/>",
                           "<!DOCTYPE plist [<!ENTITY a \"b\">]>", "<plist><!-- <true/></plist>"}) {
    EXPECT_EQ(ReadText(text), nullptr) << text;
  }
  // These stand inside a sound plist, so the element itself must be at fault. 9223372036854775808
  // is one more than INT64_MAX, February has no 30th day, U+D800 is half a pair and no character,
  // and base64 comes in groups of four, which AAA does not fill.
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
  // 200 and 300 lie on either side of kMaxPropertyListDepth, 256. With a million levels, a reader
  // that recursed first and counted later would run out of stack.
  EXPECT_TRUE(ReadElement(nested(200)));
  EXPECT_FALSE(ReadElement(nested(300)));
  EXPECT_FALSE(ReadElement(nested(1000000)));

  const TRef<ZvMutableArray*> loop = ZvMutableArray::withCapacity(1);
  // An array that holds itself has no end, so only the writer's depth limit can stop it.
  loop->addObject(loop.get());
  EXPECT_FALSE(QkPropertyListWrite(loop.get(), QkPropertyListFormat::XML));
  // Undoes the loop, so that the array does not hold itself when the test lets go of it.
  loop->removeAllObjects();
}

// High byte first, as binary lists store numbers: 1000 becomes 03 E8. Higher bits are lost, so
// counts and offsets must stay below 65536.
std::string TwoBytes(size_t number) {
  return {static_cast<char>(number >> 8), static_cast<char>(number)};
}

// A binary list of objects that are given by their bytes; the first is the list. Numbers of objects
// and offsets take two bytes each.
std::string Binary(const std::vector<std::string>& objects) {
  std::string file = "bplist00", offsets;
  for (const std::string& object : objects) {
    // The offset is the file's length before the object is added, so the first one is at 8, right
    // behind the mark. An empty object gets the same offset as the one after it.
    offsets += TwoBytes(file.size());
    file += object;
  }
  const std::string zeros(6, '\0');
  // The trailer has 32 bytes: six zeros and the two sizes, both 2, then three numbers of eight
  // bytes for the count of objects, the top object (0) and the start of the offset table. For the
  // single object 09 the table starts at 9 and the file has 8 + 1 + 2 + 32 = 43 bytes.
  return file + offsets + zeros + "\2\2" + zeros + TwoBytes(objects.size()) + zeros + TwoBytes(0) +
         zeros + TwoBytes(file.size());
}

std::string ArrayOf(const std::vector<size_t>& numbers) {
  // AF marks an array whose count follows as an integer object, and 11 an integer of two bytes.
  // ArrayOf({1}) gives AF 11 00 01 00 01: one element, which is object 1.
  std::string object = "\xAF\x11" + TwoBytes(numbers.size());
  for (const size_t number : numbers) object += TwoBytes(number);
  return object;
}

TEST(PropertyList, ReadsBinaryOfOthers) {
  const auto read = [](const std::string& object) {
    const TRef<ZvObject*> value = ReadText(Binary({object}));
    return value ? value->description() : "refused";
  };
  // One byte is read without a sign and eight bytes with one, so FF is 255 but FF...FE is -2.
  // Sixteen bytes pass if the value fits, as 7 does. 3F800000 is the float 1. The last string
  // gives its count in the long form though 2 would fit into the marker. Where bytes may be zero
  // the length is given, since a literal would end at the first zero.
  EXPECT_EQ(read({"\x10\xFF", 2}), "255");
  EXPECT_EQ(read("\x13\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFE"), "-2");
  EXPECT_EQ(read(std::string("\x14") + std::string(15, '\0') + '\7'), "7");
  EXPECT_EQ(read({"\x22\x3F\x80\x00\x00", 5}), "1");
  EXPECT_EQ(read("\x5F\x10\x02"
                 "ab"),
            "ab");

  // What else the format may hold has no place in a list, nor has a number of more than 64 bits.
  for (const std::string& object :
       {std::string(1, '\0'), std::string("\x80\x01"), std::string("\xC0"),
        "\x14" + std::string(7, '\0') + '\1' + std::string(8, '\0')}) {
    // In order: the format's null, a UID, an empty set, and a 16-byte integer whose ninth byte
    // from the end is 1, which makes 2 to the power of 64.
    EXPECT_EQ(read(object), "refused");
  }
}

TEST(PropertyList, RefusesBinariesThatLie) {
  EXPECT_FALSE(ReadText("bplist00"));
  // No objects, yet the trailer names object 0 as the top one.
  EXPECT_FALSE(ReadText(Binary({})));
  EXPECT_FALSE(ReadText(Binary({ArrayOf({1})}))) << "names an object that is not there";
  EXPECT_FALSE(ReadText(Binary({ArrayOf({0})}))) << "holds itself";
  EXPECT_FALSE(ReadText(Binary({ArrayOf({1}), ArrayOf({0, 0})}))) << "a loop of two";
  // D1 is a dictionary with one entry. Key and value are both object 1, which is the Boolean true.
  EXPECT_FALSE(ReadText(Binary({"\xD1" + TwoBytes(1) + TwoBytes(1), "\x09"})))
      << "a key that is no string";
  for (const char* marker : {"\x4F", "\x5F", "\x6F", "\xAF", "\xDF"}) {
    // The count is 2 to the power of 63: negative if taken as signed, and 0 after doubling in 64
    // bits. Characters of 6F and references in AF take two bytes each, so a check that multiplies
    // before it compares would let them pass.
    const std::string count = "\x13\x80" + std::string(7, '\0');
    EXPECT_FALSE(ReadText(Binary({marker + count}))) << "a count that no file can hold";
  }
}

TEST(PropertyList, RefusesBinariesThatUnfoldWithoutEnd) {
  // Each array names the next one twice.
  const auto doubling = [](size_t count) {
    std::vector<std::string> objects;
    // Object i - 1 names object i twice, and the last object is true. Ten arrays unfold to 1024
    // values; forty would give about a million million from a file of 443 bytes, at a depth far
    // below the limit.
    for (size_t i = 1; i <= count; ++i) objects.push_back(ArrayOf({i, i}));
    objects.push_back("\x09");
    return Binary(objects);
  };
  EXPECT_TRUE(ReadText(doubling(10)));
  EXPECT_FALSE(ReadText(doubling(40)));

  // The first array names all others, and each of those the one behind it. The last come first, so
  // that none is deep at the time when it is read.
  const auto growing = [](size_t count) {
    // Object 0 lists the others from the last to the first. A reader that keeps finished objects
    // finds the next one ready each time and recurses only a little, so it must know the depth of
    // what it has kept. With 300, the chain that starts at object 1 makes the list deeper than
    // 256.
    std::vector<size_t> backwards;
    for (size_t i = count; i >= 1; --i) backwards.push_back(i);
    std::vector<std::string> objects = {ArrayOf(backwards)};
    for (size_t i = 2; i <= count; ++i) objects.push_back(ArrayOf({i}));
    objects.push_back("\x09");
    return Binary(objects);
  };
  EXPECT_TRUE(ReadText(growing(200)));
  EXPECT_FALSE(ReadText(growing(300)));
}

TEST(PropertyList, RefusesBinariesThatRepeatMuchTextOrData) {
  for (const char* const marker : {"\x4F\x11", "\x5F\x11", "\x6F\x11"}) {
    const auto squared = [&](size_t count) {
      // The top array names the second one count times, and that names the block count times. The
      // block has 2000 bytes, enough for 1000 characters of two bytes. With 30 it comes 900 times,
      // at most 1.8 million bytes and below the fixed 4 MiB. With 300 it comes 90,000 times, at
      // least 90 million bytes, while the file of 3258 bytes may unfold to about 4.3 million.
      return Binary({ArrayOf(std::vector<size_t>(count, 1)), ArrayOf(std::vector<size_t>(count, 2)),
                     marker + TwoBytes(1000) + std::string(2000, 'a')});
    };
    EXPECT_TRUE(ReadText(squared(30)));
    EXPECT_FALSE(ReadText(squared(300)));
  }
}

TEST(PropertyList, ReadsWhatItWroteHoweverOftenAStringComes) {
  const TRef<ZvObject*> text = ZvString::withUTF8(std::string(1000, 'a'));
  // Stored once and named 10,000 times, the text would unfold to 10 million bytes from a file of
  // some 11,000, for which MaxUnfoldedSize() allows about 4.5 million. The writer must keep its
  // files within what the reader accepts.
  const TRef<ZvObject*> list = ZvArray::with(std::vector(10000, text));
  const TRef<ZvData*> data = QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
  EXPECT_TRUE(QkEqual(QkPropertyListRead(data->bytes()).get(), list.get()));
}

TEST(PropertyList, RefusesBinariesWhoseObjectsOverlap) {
  // A hundred blocks of data that are one: small files could fill the memory.
  const std::string block = "\x4F\x11" + TwoBytes(1000) + std::string(1000, 'a');
  std::vector<size_t> numbers(100);
  std::iota(numbers.begin(), numbers.end(), 1);
  std::vector<std::string> objects(101);
  objects[0] = ArrayOf(numbers);
  // Objects 1 to 99 are empty and so get the offset of this block. The hundred numbers thus name
  // the same bytes, and unfolded they come to only 100,000, far below the size limit, so it is the
  // overlap that must be noticed.
  objects[100] = block;
  EXPECT_FALSE(ReadText(Binary(objects)));
}

TEST(PropertyList, GoesThroughFiles) {
  const TemporaryFolder folder;
  const auto urlOf = [&](const std::string& name) {
    return ZvURL::fileURL(ZvString::withFileName(folder.Path(name)).get(), false);
  };
  const auto write = [&](const std::string& name, QkTypeRef list) {
    const TRef<QkWriteStreamRef> stream = QkWriteStream::withURL(urlOf(name).get());
    if (!stream->open()) return size_t{0};
    const size_t size = QkPropertyListWrite(list, stream.get(), QkPropertyListFormat::Binary);
    // The size counts only if closing succeeds too; a failure at any step gives 0.
    return stream->close() ? size : 0;
  };
  const TRef<ZvObject*> dictionary = EveryKind();
  // The old content is longer than the new list, so a file that was not replaced or cut would show
  // in the size below.
  folder.Write("list", std::string(100000, 'x'));
  const size_t size = write("list", dictionary.get());
  EXPECT_EQ(size, folder.Read("list").size());
  EXPECT_TRUE(QkEqual(QkPropertyListReadDictionary(urlOf("list").get()).get(), dictionary.get()));

  EXPECT_GT(write("new", "text"_qk), 0u);
  EXPECT_EQ(QkPropertyListReadDictionary(urlOf("new").get()), nullptr) << "is no dictionary";
  EXPECT_EQ(QkPropertyListReadDictionary(urlOf("missing").get()), nullptr);

  folder.MakeLink("link", "list");
  EXPECT_TRUE(QkPropertyListReadDictionary(urlOf("link").get()));
  EXPECT_EQ(write("link", "text"_qk), 0u) << "would change another file";
  EXPECT_EQ(write("missing/list", "text"_qk), 0u);
  // Opening a pipe to read normally blocks until someone opens it to write, and nobody does here.
  ASSERT_EQ(mkfifo(folder.Path("pipe").c_str(), 0600), 0);
  EXPECT_EQ(QkPropertyListReadDictionary(urlOf("pipe").get()), nullptr) << "must not wait";
}

// Whatever a damaged file gives must be a sound list, or nothing.
TEST(PropertyList, SurvivesDamage) {
  const TRef<ZvObject*> list = EveryKind();
  // A fixed seed, so that a failure comes again on the next run.
  std::minstd_rand random(1);
  for (const auto format : {QkPropertyListFormat::XML, QkPropertyListFormat::Binary}) {
    const TRef<ZvData*> data = QkPropertyListWrite(list.get(), format);
    size_t readable = 0;
    for (int round = 0; round < 5000; ++round) {
      std::vector<uint8_t> bytes(data->bytes().begin(), data->bytes().end());
      for (size_t changes = random() % 3; changes > 0; --changes) {
        bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
      }
      // One round in eight also loses its end, down to no bytes at all.
      if (random() % 8 == 0) bytes.resize(random() % bytes.size());
      const TRef<ZvObject*> read = QkPropertyListRead(bytes);
      if (!read) continue;
      ++readable;
      // Binary, because a changed byte may give a text that XML has no form for.
      EXPECT_TRUE(QkPropertyListWrite(read.get(), QkPropertyListFormat::Binary));
    }
    // A third of the rounds change no byte and seven in eight of those are not cut, about 1458 of
    // 5000. Fewer than 1000 would mean that sound files are refused.
    EXPECT_GT(readable, 1000u);
  }
}

TEST(PropertyList, WritesOnlyWhatTheFormatCanHold) {
  // A name that is no UTF-8, three characters that XML 1.0 excludes, a null, a date too far off
  // for the format's years, a UUID inside an array, and a key that is no string.
  const TRef<ZvObject*> refused[] = {
      ZvString::withFileName("\xFF"),
      ZvString::withUTF8("\x01"),
      Text(u"a\xFFFE"),
      Text(u"a\xFFFF"),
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
