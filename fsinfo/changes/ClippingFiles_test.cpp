/*
 * These tests store values in a clipping file through its record and read them back, from the
 * property list in the data fork or, once that is emptied, from the resource fork. The fixture
 * turns clippings into plain maps from code to bytes, so that whole clippings can be compared.
 * Other tests write their own property lists and drag tables to settle which value wins, and
 * damage or block the file to see what survives.
 */
#include <cstring>
#include <map>

#include "foundation/Cast.h"
#include "fsinfo/changes/ChangeTest.h"
#include "tests/FileSizeLimit.h"

namespace {

using Values = std::map<uint32_t, std::string>;

class ClippingFileTest : public ChangeTest {
 protected:
  int32_t Add(const Values& values) const {
    const TRef<ZvMutableDictionary*> clipping = ZvMutableDictionary::withCapacity(0);
    // Each call also adds a value under a key of three bytes. It must vanish, or the comparisons
    // in the tests would fail.
    clipping->setObject(DataOf("under a key that is too short").get(), DataOf("abc").get());
    for (const auto& [code, value] : values)
      clipping->setObject(DataOf(value).get(),
                          DataOf({reinterpret_cast<const char*>(&code), sizeof code}).get());
    return fFile->AddClippingData(clipping.get());
  }
  // No clipping gives nullopt and an empty one gives an empty map; the drag table tests rely on
  // the difference.
  std::optional<Values> Clipping() const {
    TRef<QkDictionaryRef> clipping;
    const int32_t status = fFile->CopyClippingDataFromFile(clipping);
    EXPECT_EQ(status, clipping ? kStatusOK : kStatusNoSuchThing);
    if (!clipping) return std::nullopt;
    Values values;
    for (const auto& [key, value] : *clipping) {
      uint32_t code;
      std::memcpy(&code, qk_cast<QkDataRef>(key.get())->bytes().data(), sizeof code);
      values[code] = TextOf(*qk_cast<QkDataRef>(value.get()));
    }
    return values;
  }
  // Reads the property list itself, past the record, to show in which form a value was stored. The
  // file must hold a property list with that section.
  TRef<ZvObject*> Stored(QkStringRef section, QkStringRef key) const {
    const TRef<QkDictionaryRef> list = QkPropertyListReadDictionary(fFile->QkURL().get());
    return qk_cast<QkDictionaryRef>(list->objectForKey(section))->objectForKey(key);
  }

  // One value for each way of storing: UTF-8 text, RTF text that is not UTF-8, data of a declared
  // type, and a code that no type declares. The last one has a zero byte, which would cut it short
  // if it were handled as a C string.
  const Values fValues = {{"utf8"_4cc, "grün"},
                          {"RTF "_4cc, "{\\rtf1 gr\xFCn}"},
                          {"JPEG"_4cc, "picture"},
                          {"mine"_4cc, std::string("\0\1", 2)}};
  TFSInfo::Ptr fFile = FileWithFork("a.Clipping");
};

TEST_F(ClippingFileTest, EitherForkHoldsEveryValueThatIsNotEmpty) {
  Values values = fValues;
  values["void"_4cc] = "";
  ASSERT_EQ(Add(values), kStatusOK);
  EXPECT_TRUE(Read("a.Clipping").starts_with("bplist00"));
  EXPECT_TRUE(qk_cast<QkStringRef>(Stored("ZBO-Data"_qk, "text/plain;charset=utf-8"_qk).get()));
  EXPECT_TRUE(qk_cast<QkDataRef>(Stored("ZBO-Data"_qk, "image/jpeg"_qk).get()));
  EXPECT_TRUE(qk_cast<QkDataRef>(Stored("OSType-Data"_qk, "mine"_qk).get()));
  EXPECT_EQ(Clipping(), fValues);
  // With an empty data fork the same values must come from the resources.
  Write("a.Clipping", "");
  EXPECT_EQ(Clipping(), fValues);
}

TEST_F(ClippingFileTest, MayBeLargerThanAnyResourceFork) {
  // A picture that finds no room in the resource fork must still be stored in the property list,
  // with kStatusOK.
  for (const size_t size : {10'000u, 100'000u}) {
    const Values picture = {{"TIFF"_4cc, std::string(size, 'x')}};
    EXPECT_EQ(Add(picture), kStatusOK);
    // Compared with == so that a failure does not print up to 100,000 characters.
    EXPECT_TRUE(Clipping() == picture);
  }
}

TEST_F(ClippingFileTest, LaterSectionsWinAndWhatMakesNoSenseIsPassedOver) {
  WriteList("a.Clipping", ZvDictionary::with({{"URL"_qk, "news:a"_qk}}));
  EXPECT_EQ(Clipping(), (Values{{"url "_4cc, "news:a"}, {"TEXT"_4cc, "news:a"}}));
  // The URL first fills "url " and "TEXT" with "news:a". "text/plain" then replaces "TEXT", and
  // the section by code replaces "url " with "news:b". A type without a code, a boolean, and a key
  // that is no code leave nothing behind.
  WriteList("a.Clipping", ZvDictionary::with({
                              {"URL"_qk, "news:a"_qk},
                              {"ZBO-Data"_qk, ZvDictionary::with({{"text/plain"_qk, "text"_qk},
                                                                  {"no/code"_qk, "x"_qk}})},
                              {"OSType-Data"_qk, ZvDictionary::with({{"url "_qk, "news:b"_qk},
                                                                     {"bool"_qk, kQkBooleanTrue},
                                                                     {"too long"_qk, "x"_qk}})},
                          }));
  EXPECT_EQ(Clipping(), (Values{{"url "_4cc, "news:b"}, {"TEXT"_4cc, "text"}}));
}

TEST_F(ClippingFileTest, TheResourcesNeedAWholeDragTable) {
  AddResource(*fFile, "TEXT"_4cc, 1, "first");
  AddResource(*fFile, "TEXT"_4cc, 2, "second");
  // Both resources are there, but without a table they do not make a clipping.
  EXPECT_EQ(Clipping(), std::nullopt);
  // The entry "gone" has no resource and is skipped; of the two "TEXT" entries the first one wins.
  const std::vector<DragTable::Entry> entries = {{"TEXT"_4cc, 1}, {"gone"_4cc, 1}, {"TEXT"_4cc, 2}};
  AddDragTable(*fFile, entries);
  EXPECT_EQ(Clipping(), (Values{{"TEXT"_4cc, "first"}}));
  AddDragTable(*fFile, entries, /*missing=*/1);
  EXPECT_EQ(Clipping(), std::nullopt);
  // A whole table without entries is a sound but empty clipping. Without its last byte it is none
  // at all.
  AddDragTable(*fFile, {});
  EXPECT_EQ(Clipping(), Values());
  AddDragTable(*fFile, {}, /*missing=*/1);
  EXPECT_EQ(Clipping(), std::nullopt);
}

// Clipping() checks that the status fits the answer, and that all keys and values are data.
TEST_F(ClippingFileTest, SurvivesDamageToAnyByteOfEitherFork) {
  ASSERT_EQ(Add(fValues), kStatusOK);
  // Each round starts from the undamaged bytes and flips one of them. Values may get lost or
  // change, but no more may appear than were stored.
  const auto damage = [&](const std::string& whole, const auto& write) {
    for (size_t i = 0; i < whole.size(); ++i) {
      std::string bytes = whole;
      bytes[i] = static_cast<char>(~bytes[i]);
      write(bytes);
      EXPECT_LE(Clipping().value_or(Values()).size(), fValues.size());
    }
  };
  damage(Read("a.Clipping"), [&](const std::string& bytes) { Write("a.Clipping", bytes); });
  // The data fork must be empty, or the damage to the resource fork would never be read.
  Write("a.Clipping", "");
  damage(Attribute("a.Clipping", Files::kResourceForkName), [&](const std::string& bytes) {
    SetAttribute("a.Clipping", Files::kResourceForkName, bytes);
  });
}

TEST_F(ClippingFileTest, AWriteThatFailsSaysSoAndLeavesTheOldValues) {
  ASSERT_EQ(Add(fValues), kStatusOK);
  // The 2000 bytes exceed the limit of 1000 set below, so the property list cannot be written in
  // full.
  const Values larger = {{"JPEG"_4cc, std::string(2000, 'x')}};
  {
    const FileSizeLimit limit(1000);
    EXPECT_EQ(Add(larger), kStatusReadOnlyVolume);
  }
  SetMode("a.Clipping", 0444);
  EXPECT_EQ(Add(larger), kStatusFileNotOpened);
  EXPECT_EQ(Clipping(), fValues);
  // The resources are written ahead of the property list, so the fork needs its own check: it must
  // hold the old picture after the failure too.
  EXPECT_EQ(Resource(*fFile, "JPEG"_4cc, 256), "picture");
}

}  // namespace
