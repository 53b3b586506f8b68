/*
 * Tries extended attributes on real files in a temporary folder: values, listing, refused names,
 * links, access through descriptors, the resource fork and quarantine. The fixture gives its file
 * an attribute "first" before each test and skips the test where the volume takes none. The last
 * test needs no file, since it looks at names alone.
 */
#include "platform/files/FileAttributes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/files/Quarantine.h"
#include "platform/files/RawAttributes.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;
using testing::UnorderedElementsAre;

std::vector<uint8_t> Bytes(const std::string& text) {
  return {text.begin(), text.end()};
}

class FileAttributesTest : public testing::Test {
 protected:
  void SetUp() override {
    // Also leaves "first" on the file, which the tests below expect in their lists.
    if (Put("first", "1") == kENOTSUP) GTEST_SKIP() << "no attributes in " << fFolder.Path();
  }

  ErrorNumber Put(const std::string& name, const std::string& value) {
    return WriteAttribute(fPath, name, Bytes(value));
  }
  std::vector<std::string> Names(const AttributeItem& item) {
    std::vector<std::string> names;
    EXPECT_EQ(ListAttributes(item, names), kNoError);
    return names;
  }

  // Must stand before fPath, which is made from it.
  TemporaryFolder fFolder;
  const std::string fPath = fFolder.Write("file");
};

TEST_F(FileAttributesTest, ValuesComeBackWhole) {
  std::vector<uint8_t> value;
  // An empty value is still a value, not a missing attribute. The same vector is read into each
  // time, so a read has to replace what was there.
  for (const size_t size : {size_t{0}, size_t{1}, size_t{3000}}) {
    ASSERT_EQ(Put("value", std::string(size, 'v')), kNoError);
    ASSERT_EQ(ReadAttribute(fPath, "value", value), kNoError);
    EXPECT_EQ(value, Bytes(std::string(size, 'v')));
  }
  size_t size = 0;
  EXPECT_EQ(AttributeSize(fPath, "value", size), kNoError);
  EXPECT_EQ(size, 3000u);
  EXPECT_EQ(RemoveAttribute(fPath, "value"), kNoError);
  EXPECT_EQ(ReadAttribute(fPath, "value", value), kENOATTR);
}

TEST_F(FileAttributesTest, ListsAllNamesButThoseOfTheLibrary) {
  // Written with its full name on the disk, since WriteAttribute would refuse it.
  ASSERT_EQ(WriteRawAttribute(fPath, "user.tamsket.item", Bytes("x")), kNoError);
  // Stored as "user.user.odd"; just the first prefix may go when it is listed.
  ASSERT_EQ(Put("user.odd", "x"), kNoError);
  EXPECT_THAT(Names(fPath), UnorderedElementsAre("first", "user.odd"));
  EXPECT_EQ(RemoveAttribute(fPath, "tamsket.item"), kEINVAL);
}

TEST_F(FileAttributesTest, ManyNamesAreListedWhole) {
  // A file of its own, without "first", so that the number of names equals `count`.
  const std::string many = fFolder.Write("many");
  size_t count = 0;
  // Stops at 100 or when the volume has no more room. With over ten names of more than 100 bytes
  // each, the list is longer than a thousand bytes.
  while (count < 100 &&
         WriteAttribute(many, std::to_string(count) + std::string(100, 'n'), {}) == kNoError)
    ++count;
  EXPECT_GT(count, 10u);
  EXPECT_EQ(Names(many).size(), count);
}

TEST_F(FileAttributesTest, ImpossibleNamesAreRefused) {
  EXPECT_EQ(Put("", "x"), kEINVAL);
  // The length is given, or the string would end at the NUL and be a valid "a".
  EXPECT_EQ(Put(std::string("a\0b", 3), "x"), kEINVAL);
  // 251 and the five of "user." make 256, one more than allowed.
  EXPECT_EQ(Put(std::string(251, 'n'), "x"), kENAMETOOLONG);
  std::vector<uint8_t> value;
  EXPECT_EQ(ReadAttribute(fPath, std::string(251, 'n'), value), kENAMETOOLONG);
}

TEST_F(FileAttributesTest, ALinkHasNoneButLeadsToThoseOfItsTarget) {
  const std::string link = fFolder.MakeLink("link", "file");
  std::vector<uint8_t> value;
  EXPECT_EQ(ReadAttribute(link, "first", value), kENOATTR);
  EXPECT_EQ(WriteAttribute(link, "first", Bytes("2")), kEPERM);
  // Listing a link is no error; the list is just empty.
  EXPECT_THAT(Names(link), UnorderedElementsAre());
  EXPECT_EQ(ReadAttribute(AttributeItem::AtEndOfLink(link), "first", value), kNoError);
}

TEST_F(FileAttributesTest, ItemsAreReachedThroughTheirFolderToo) {
  OpenFile folder;
  ASSERT_EQ(OpenFolder(fFolder.Path(), Links::RefuseLast, folder), kNoError);
  // The name is looked up relative to the open folder; further down, the open file itself stands
  // for the item.
  EXPECT_THAT(Names(Place(folder.descriptor(), "file")), UnorderedElementsAre("first"));
  OpenFile file;
  ASSERT_EQ(Open(fPath, {}, file), kNoError);
  EXPECT_THAT(Names(file.descriptor()), UnorderedElementsAre("first"));
}

TEST_F(FileAttributesTest, AForkThatDoesNotFitLeavesTheOldOne) {
  ASSERT_EQ(Put(kResourceForkName, "small"), kNoError);
  std::vector<uint8_t> fork;
  // Only a write that fails can show that the old fork survives, so a volume that takes 60,000
  // bytes has nothing to test.
  if (Put(kResourceForkName, std::string(60'000, 'x')) == kNoError)
    GTEST_SKIP() << "this volume has room for large attributes";
  ASSERT_EQ(ReadAttribute(fPath, kResourceForkName, fork), kNoError);
  EXPECT_EQ(fork, Bytes("small"));
}

TEST_F(FileAttributesTest, QuarantineTravelsWithItsFlags) {
  const TRef<QkQuarantine*> quarantine = QkQuarantine::make();
  EXPECT_EQ(ReadQuarantine(fPath, *quarantine), kENOATTR);
  // The first value sets the highest bit, which must survive being stored; the second shows that 0
  // replaces earlier flags.
  for (const uint32_t flags : {0x80000100u, 0u}) {
    quarantine->bytes = Bytes("from afar");
    quarantine->flags = flags;
    ASSERT_EQ(WriteQuarantine(fPath, *quarantine), kNoError);
    // A fresh object, so that the values can only come from the file.
    const TRef<QkQuarantine*> read = QkQuarantine::make();
    ASSERT_EQ(ReadQuarantine(fPath, *read), kNoError);
    EXPECT_EQ(read->bytes, quarantine->bytes);
    EXPECT_EQ(read->flags, flags);
  }
}

TEST(AttributeNames, CarryFlags) {
  EXPECT_EQ(AttributeNameNeverCopied("a.b"), "a.b#N");
  EXPECT_EQ(AttributeNameNeverCopied("a.b#PS"), "a.b#PSN");
  EXPECT_EQ(AttributeNameNeverCopied("a.b#N"), "a.b#N");
  EXPECT_EQ(AttributeNameWithoutFlags("a.b#PSN"), "a.b");
  EXPECT_FALSE(IsAttributeCopied("a.b#N"));
  // None of these has an "N" flag: "#PS" are other flags, "Note" has small letters, "a#" has
  // nothing behind the mark and "N" has no mark.
  for (const char* name : {"a.b", "a.b#PS", "a#Note", "a#", "N"}) {
    EXPECT_TRUE(IsAttributeCopied(name)) << name;
  }
  EXPECT_EQ(AttributeNameWithoutFlags("a#Note"), "a#Note");
}

}  // namespace
