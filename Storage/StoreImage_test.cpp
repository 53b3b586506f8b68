/*
 * Checks that records written to a store image come back the same, that the bytes have the agreed
 * form, and that damaged images are met without harm. Most tests build records with Put or
 * SampleRecords, encode them, sometimes change bytes of the image, and compare what Decode finds.
 * Updates are tested through a TPropertySnapshot, whose records are the wanted state and whose
 * edits name what differs from the image. Images here lack the prefix that a flush writes before
 * them, so offsets count from the image and not from the file.
 */
#include "Storage/StoreImage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <random>

#include "Storage/PropertyStream.h"
#include "Storage/SampleRecords.h"
#include "platform/formats/BigEndian.h"
#include "tests/Processes.h"

namespace {

std::string Hex(const std::vector<uint8_t>& bytes, size_t start, size_t count) {
  std::string text;
  for (size_t i = start; i < start + count; ++i) {
    char byte[3];
    std::snprintf(byte, sizeof byte, "%02x", bytes.at(i));
    text += byte;
  }
  return text;
}

StoreImageState Decode(const std::vector<uint8_t>& image, TPropertyRecords& records) {
  return DecodeStoreImage(std::make_unique<TPropertyStream>(image), records);
}

// EXPECT and not ASSERT, because gtest allows ASSERT only in functions that return nothing.
TPropertyRecords Reread(const TPropertyRecords& records) {
  TPropertyRecords read;
  EXPECT_EQ(Decode(EncodeStoreImage(records), read), StoreImageState::Sound);
  return read;
}

// Text stands in an image as big-endian UTF-16, so each unit is searched for as two bytes, high
// one first. The iterator points to the first match and can be written through; it is end() when
// there is none.
std::vector<uint8_t>::iterator FindText(std::vector<uint8_t>& image, std::u16string_view text) {
  std::vector<uint8_t> stored(2 * text.size());
  for (size_t i = 0; i < text.size(); ++i) StoreBigEndian<uint16_t>(&stored[2 * i], text[i]);
  return std::search(image.begin(), image.end(), stored.begin(), stored.end());
}

// Both sets must also end together: one that merely begins like the other is not the same.
bool AreSame(const TPropertyRecords& a, const TPropertyRecords& b) {
  return std::ranges::equal(a, b, [](const TPropertyInfoRef& x, const TPropertyInfoRef& y) {
    return x->Equal(*y) && x->EqualValueOnly(*y);
  });
}

// The edit is only a key. OrderlyImage::Edit looks it up in snapshot.records to learn what to
// write, so Put must come before Find here, and the last change to an item counts.
void SetComment(TPropertySnapshot& snapshot, size_t item, const std::string& comment) {
  Put(snapshot.records, SampleName(item), "cmmt"_4cc, TString(comment));
  snapshot.edits.insert(snapshot.records.Find({SampleName(item), "cmmt"_4cc}));
}

// A key among the edits that snapshot.records no longer has is what tells an update to remove the
// record. The item need not have had a comment.
void RemoveComment(TPropertySnapshot& snapshot, size_t item) {
  const auto key = std::make_shared<const TPropertyInfo>(SampleName(item), "cmmt"_4cc);
  snapshot.records.Remove(*key);
  snapshot.edits.insert(key);
}

TEST(StoreImage, OfNoRecordsIsSixKilobytes) {
  const std::vector<uint8_t> image = EncodeStoreImage({});
  ASSERT_EQ(image.size(), 6144u);
  EXPECT_EQ(Hex(image, 0, 16), "42756431000010000000080000001000");  // the root block at 4096
  EXPECT_EQ(Hex(image, 32, 8), "0000000000000000");                  // the only page
  EXPECT_EQ(Hex(image, 64, 20), "0000000200000000000000000000000100001000");
}

// Byte by byte, because files of this form are exchanged with other systems.
TEST(StoreImage, OfOneRecordIsAsDocumented) {
  TPropertyRecords records;
  Put(records, "abc", "cmmt"_4cc, TString("hi"));
  const std::vector<uint8_t> image = EncodeStoreImage(records);
  // The root block starts at 4096 and takes 2048 bytes, which makes 6144. One small record needs
  // no more room than none.
  ASSERT_EQ(image.size(), 6144u);
  EXPECT_EQ(Hex(image, 0, 16), "42756431000010000000080000001000");
  EXPECT_EQ(Hex(image, 64, 20), "0000000200000000000000010000000100001000");
  EXPECT_EQ(Hex(image, 128, 8), "0000000000000001");
  // The record follows the 8 bytes at the start of the page at 128. Its 26 bytes are 4 for the
  // length of the name, 6 for "abc", 4 for the code, 4 for the type, 4 for the length of the text
  // and 4 for "hi".
  EXPECT_EQ(Hex(image, 136, 26), "00000003006100620063636d6d74757374720000000200680069");
  EXPECT_EQ(Hex(image, 4096, 20), "00000003000000000000100b0000004500000086");
  // These 13 bytes end at 4096 + 1032 + 13 = 5141, where the free lists begin. The pieces checked
  // from there join without a gap up to 5225; the 17 * 8 bytes after that are passed over.
  EXPECT_EQ(Hex(image, 4096 + 1032, 13), "0000000104564b444200000001");
  // The free lists.
  EXPECT_EQ(Hex(image, 5141, 20), "0000000000000000000000000000000000000000");
  EXPECT_EQ(Hex(image, 5161, 12 + 8 + 4),
            "000000020000002000000060"
            "00000001000000c0"
            "00000000");
  EXPECT_EQ(Hex(image, 5185, 24), "000000010000010000000001000002000000000100000400");
  EXPECT_EQ(Hex(image, 5209, 16),
            "000000020000080000001800"
            "00000000");
  EXPECT_EQ(Hex(image, 5225 + 17 * 8, 12),
            "0000000140000000"
            "00000000");
}

TEST(StoreImage, KeepsEveryTypeOfValue) {
  TPropertyRecords records;
  uint8_t bytes[] = {1, 2, 3};
  Put(records, "a", "bool"_4cc, true);
  Put(records, "a", "tiny"_4cc, uint8_t{200});
  Put(records, "a", "shor"_4cc, int16_t{-2});
  Put(records, "a", "long"_4cc, int32_t{-70000});
  Put(records, "a", "type"_4cc, uint32_t{"icnv"_4cc});
  // Needs more than 32 bits, as -70000 above needs more than 16, so a value cut to a smaller size
  // would show.
  Put(records, "a", "comp"_4cc, int64_t{-5000000000});
  Put(records, "a", "tpnt"_4cc, Point{-3, 400});
  Put(records, "a", "qkat"_4cc, QkAbsoluteTime{700000000.25});
  Put(records, "a", "ustr"_4cc, TString("Grüße"));
  Put(records, "a", "none"_4cc, TString());
  Put(records, "a", "blob"_4cc, Blob{3, 3, bytes});
  Put(records, "\xF0\x9F\x93\x81 Ordner", "cmmt"_4cc, TString("x"));
  const TPropertyRecords read = Reread(records);
  ASSERT_EQ(read.Count(), records.Count());
  for (const TPropertyInfoRef& record : records) {
    const TPropertyInfoRef found = read.Find(*record);
    ASSERT_TRUE(found) << record->Name().Str();
    EXPECT_TRUE(found->EqualValueOnly(*record)) << static_cast<uint32_t>(record->Code());
    EXPECT_EQ(found->Value().DataType(), record->Value().DataType());
  }
}

// These values do come back, but as another type than was put in. A date that does not fit becomes
// the epoch itself and is not left out.
TEST(StoreImage, TurnsStringsAndDatesIntoTheTypesThatFilesHave) {
  TPropertyRecords records;
  Put(records, "a", "date"_4cc, UTCDateTime{0, 100, 0});
  Put(records, "a", "late"_4cc, QkAbsoluteTime{1e30});  // outside what a file can tell
  Put(records, "a", "text"_4cc, TRef<QkStringRef>("platform text"_qk));
  const TPropertyRecords read = Reread(records);
  const auto value = [&](FourCharCode code) {
    return read.Find(TPropertyInfo("a", code))->Value();
  };
  EXPECT_EQ(value("date"_4cc), TPropertyValue(kUTCDateTimeEpoch + 100));
  EXPECT_EQ(value("late"_4cc), TPropertyValue(kUTCDateTimeEpoch));
  EXPECT_EQ(value("text"_4cc), TPropertyValue(TString("platform text")));
}

TEST(StoreImage, LeavesOutWhatItCannotHoldAndKeepsTheRest) {
  TPropertyRecords records;
  std::vector<uint8_t> bytes(3000);
  Put(records, "a", "cmmt"_4cc, TString("kept"));
  Put(records, "b", "blob"_4cc, Blob{3000, 3000, bytes.data()});
  Put(records, "b", "ptbL"_4cc, TString(std::string(1013, 'x')));
  Put(records, "b", "objt"_4cc, TRef<QkArrayRef>(ZvArray::with({})));
  Put(records, "b", "none"_4cc, TPropertyValue());
  // With 1011 characters the text still fits, with 1013 above it does not. This record comes after
  // those left out, so it also shows that skipping them does not end the writing.
  Put(records, "c", "ptbL"_4cc, TString(std::string(1011, 'x')));
  EXPECT_EQ(Describe(Reread(records)), "a:cmmt c:ptbL");
}

TEST(StoreImage, HoldsOneOfTwoNamesThatDifferOnlyBehindTheCut) {
  const std::string cut(TPropertyInfo::kLongestName, 'x');
  TPropertyRecords records = SampleRecords(1000);
  Put(records, cut + "a", "cmmt"_4cc, TString("first"));
  Put(records, cut + "a", "ptbL"_4cc, TString("first"));
  Put(records, cut + "b", "cmmt"_4cc, TString("second"));
  const TPropertySnapshot read{Reread(records), {}, {}};
  // After the cut both names are equal, so the two "cmmt" records become one and "second" replaces
  // "first". The "ptbL" record has no rival and stays.
  EXPECT_EQ(read.records.Count(), records.Count() - 1);
  EXPECT_EQ(read.records.Find({cut, "cmmt"_4cc})->Value(), TPropertyValue(TString("second")));
  EXPECT_FALSE(UpdateStoreImage(EncodeStoreImage(records), read, records).empty()) << "is in order";
}

TEST(StoreImage, SortsRecordsThatStandInAnotherOrder) {
  // By plain character codes "B" would come before "a", so the order does not go by case. Names
  // that differ only in case are still different keys.
  EXPECT_LT(TPropertyInfo::CompareVKStoreKeys("apple", "Banana"), 0);
  EXPECT_NE(TPropertyInfo::CompareVKStoreKeys("b", "B"), 0);

  TPropertyRecords records;
  for (const char* name : {"b", "c", "d", "e"}) Put(records, name, "cmmt"_4cc, TString(name));
  std::vector<uint8_t> image = EncodeStoreImage(records);
  // The names become e, a, a, d.
  const size_t page = 128;
  ASSERT_EQ(Hex(image, page, 8), "0000000000000004");
  const char* const names = "eaad";
  // Each record takes 20 bytes here: 4 + 2 for the name, 4 + 4 for code and type, 4 + 2 for the
  // text. After the 8 bytes of the page and the 4 of the name's length comes the high byte of the
  // letter, then the low one, hence + 5.
  for (size_t i = 0; i < 4; ++i) image[page + 8 + i * 20 + 5] = static_cast<uint8_t>(names[i]);
  TPropertyRecords read;
  EXPECT_EQ(Decode(image, read), StoreImageState::Sound);
  EXPECT_EQ(Describe(read), "a:cmmt d:cmmt e:cmmt");
  // The values were not touched and are still b, c, d, e. The two records now named "a" have "c"
  // and "d", and the later one wins.
  EXPECT_EQ(read.Find({"a", "cmmt"_4cc})->Value(), TPropertyValue(TString("d")));
}

TEST(StoreImage, GivesTheRecordsBeforeADamagedPage) {
  const TPropertyRecords records = SampleRecords(1000);
  std::vector<uint8_t> image = EncodeStoreImage(records);
  const auto found = FindText(image, u"picture 00500");
  ASSERT_NE(found, image.end());
  // The text found is the end of the name: 8 characters of two bytes stand before it, and before
  // those the 4 bytes of the length.
  StoreBigEndian<uint32_t>(&*found - 2 * 8 - 4, 300);  // the length of the whole name

  TPropertyRecords read;
  EXPECT_EQ(Decode(image, read), StoreImageState::Damaged);
  EXPECT_GT(read.Count(), 500u);
  EXPECT_FALSE(read.Find({SampleName(500), "pAdd"_4cc}));
  // What was read must be the beginning of what was written, in the same order and with no gap.
  auto next = records.begin();
  for (const TPropertyInfoRef& record : read) EXPECT_TRUE(record->Equal(**next++));
}

TEST(StoreImage, FollowsItsEditsRoundAfterRound) {
  std::mt19937 random(3);
  TPropertySnapshot snapshot{SampleRecords(1500), {}, {}};
  std::vector<uint8_t> image = EncodeStoreImage(snapshot.records);
  for (int round = 0; round < 40; ++round) {
    // The image already has the edits of earlier rounds.
    snapshot.edits.clear();
    for (int edit = 0; edit < 8; ++edit) {
      // The samples end at 1500, so some edits add a record for a new item and some removals find
      // nothing. Lengths from 0 to 599 make records grow and shrink in place.
      SetComment(snapshot, random() % 1600, std::string(random() % 600, 'x'));
      RemoveComment(snapshot, random() % 1600);
    }
    TPropertyRecords told, read;
    image = UpdateStoreImage(std::move(image), snapshot, told);
    ASSERT_EQ(Decode(image, read), StoreImageState::Sound) << round;
    ASSERT_TRUE(AreSame(read, snapshot.records));
    // A flush gives these records to the list without reading the file again, so they must agree
    // with the image as well.
    ASSERT_TRUE(AreSame(told, snapshot.records));
  }
}

TEST(StoreImage, KeepsNoTraceOfWhatWasRemoved) {
  TPropertySnapshot snapshot{SampleRecords(1000), {}, {}};
  for (const size_t item : {0, 500, 999}) SetComment(snapshot, item, "a secret");
  std::vector<uint8_t> image = EncodeStoreImage(snapshot.records);
  RemoveComment(snapshot, 0);
  RemoveComment(snapshot, 999);
  // Since it cannot be stored, the update removes the old record instead, and that text must be
  // gone too.
  SetComment(snapshot, 500, std::string(2000, 'x'));  // too large for any file
  TPropertyRecords records;
  image = UpdateStoreImage(std::move(image), snapshot, records);
  // An empty result would hold no secret either, and the search below would prove nothing.
  ASSERT_FALSE(image.empty());
  EXPECT_EQ(FindText(image, u"a secret"), image.end());
}

TEST(StoreImage, IsNotUpdatedWhenOutOfOrderOrHalfEmpty) {
  TPropertySnapshot snapshot{SampleRecords(1000), {}, {}};
  SetComment(snapshot, 7, "new");
  TPropertyRecords records;
  std::vector<uint8_t> image = EncodeStoreImage(snapshot.records);
  // [1] is the low byte of the "p", as [0] is its zero high byte. With "q" the name sorts behind
  // those that follow it.
  FindText(image, u"picture 00500")[1] = 'q';
  EXPECT_TRUE(UpdateStoreImage(image, snapshot, records).empty());
  image = EncodeStoreImage(snapshot.records);
  // The added zeros belong to no record and take the image past twice what its records need.
  image.resize(2 * image.size());
  EXPECT_TRUE(UpdateStoreImage(image, snapshot, records).empty());
}

// Changes some bytes, words or blocks of an image, or cuts its end off.
void Damage(std::vector<uint8_t>& image, std::mt19937& random) {
  // Leaves room for size bytes from the place chosen. The image must be larger than size, which
  // holds because no cut goes below 4096.
  const auto anywhere = [&](size_t size) { return random() % (image.size() - size); };
  for (uint32_t changes = 1 + random() % 4; changes > 0; --changes) {
    // The bookkeeping is small and most of the damage would pass it by.
    const size_t root = LoadBigEndian<uint32_t>(&image[4]) % (image.size() - 2048);
    // One place in three falls in the 2000 bytes from the root block. The remainder taken above
    // keeps these inside the image even when an earlier change has spoilt the word at 4.
    const size_t place = random() % 3 ? anywhere(4) : root + random() % 2000;
    // Numbers at the edges of their ranges, and one taken from elsewhere in the image, which looks
    // plausible but is in the wrong place.
    const uint32_t words[] = {0,
                              1,
                              255,
                              256,
                              0x7FFFFFFF,
                              0x80000000,
                              0xFFFFFFFF,
                              static_cast<uint32_t>(random()),
                              LoadBigEndian<uint32_t>(&image[anywhere(4)])};
    switch (random() % 8) {
      case 0:
        // The new size lies between 4096 and the present one, so it may also change nothing.
        image.resize(4096 + random() % (image.size() - 4095));
        break;
      case 1:
        std::copy_n(image.begin() + static_cast<ptrdiff_t>(anywhere(512)), 512,
                    image.begin() + static_cast<ptrdiff_t>(anywhere(512)));
        break;
      case 2:
      case 3:
        image[place] ^= static_cast<uint8_t>(1 << random() % 8);
        break;
      default:
        // Rounded down to a multiple of four, so that a whole number is replaced: 4099 becomes
        // 4096. Half of the eight cases come here.
        StoreBigEndian(&image[place / 4 * 4], words[random() % std::size(words)]);
    }
  }
}

TEST(StoreImage, SurvivesAnyDamage) {
  const int runs = Runs(1000);
  std::vector<std::vector<uint8_t>> images;
  for (const size_t items : {1, 30, 150, 450}) {
    images.push_back(EncodeStoreImage(SampleRecords(items)));
  }
  std::mt19937 random(20);
  std::clock_t slowest = 0;
  int damaged = 0;
  for (int run = 0; run < runs; ++run) {
    std::vector<uint8_t> image = images[random() % images.size()];
    Damage(image, random);
    TPropertyRecords read;
    const auto timeToRead = [&] {
      const std::clock_t start = std::clock();
      Decode(image, read = {});
      for (const TPropertyInfoRef& record : read) EXPECT_TRUE(record);  // this makes them
      return std::clock() - start;
    };
    // A sanitizer pauses now and then: only what is slow twice counts.
    if (timeToRead() > slowest) slowest = std::max(slowest, std::min(timeToRead(), timeToRead()));
    // Some changes hit bytes that do not matter, so Sound is a fair answer too. This last reading
    // also fills the records that the snapshot below starts from.
    damaged += Decode(image, read = {}) != StoreImageState::Sound;
    // The smallest record takes twelve bytes.
    ASSERT_LE(read.Count(), image.size() / 12);

    // An update either refuses the image, or does what reading and a new image would have done.
    TPropertySnapshot snapshot{read, {}, {}};
    SetComment(snapshot, random() % 450, "new");
    RemoveComment(snapshot, random() % 450);
    TPropertyRecords told;
    if (const auto updated = UpdateStoreImage(image, snapshot, told); !updated.empty()) {
      ASSERT_EQ(Decode(updated, read = {}), StoreImageState::Sound);
      ASSERT_EQ(Describe(read), Describe(snapshot.records));
    }
  }
  // Guards the test itself: if Damage hardly ever did harm, surviving it would mean little.
  EXPECT_GT(damaged, runs / 10);
  std::printf("%d images, %d found damaged, the slowest read in %.1f ms\n", runs, damaged,
              1e3 * static_cast<double>(slowest) / CLOCKS_PER_SEC);
}

}  // namespace
