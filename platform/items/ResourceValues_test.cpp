/*
 * Runs the resource value functions against real items in a temporary folder. What a test proves
 * depends on which URL object it asks: a reused one answers from what it knows, while a new one
 * for the same path has to go to the disk. Tests therefore keep one URL to watch values stay or be
 * forgotten, and make a second one to see what was really written. The last test needs no disk and
 * checks how item marks survive as bytes.
 */
#include "platform/items/ResourceValues.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/ItemMarks.h"
#include "platform/volumes/VolumeValues.h"
#include "tests/TemporaryFolder.h"

namespace {

// All 17 flags of ResourceFlag, from 0x1 up to 0x10000: 2 * 0x10000 - 1 = 0x1FFFF.
constexpr uint32_t kAllFlags = 0x1FFFF;

class ResourceValuesTest : public testing::Test {
 protected:
  static TRef<ZvURL*> At(const std::string& path) {
    return ZvURL::fileURL(ZvString::withFileName(path).get(), false);
  }
  // Makes a new URL object at each call, which knows nothing yet. Hold on to the result when a
  // test is about remembered values.
  TRef<ZvURL*> URL(const std::string& name) const { return At(fFolder.Path(name)); }

  // An error marks the test as failed but does not stop it; the caller then goes on with null. A
  // missing value is null too, without a failure.
  static TRef<ZvObject*> Get(QkURLRef url, QkStringRef key) {
    TRef<ZvObject*> value;
    EXPECT_FALSE(QkURLCopyResourcePropertyForKey(url, key, value)) << key->description();
    return value;
  }
  static std::string Text(QkURLRef url, QkStringRef key) {
    const TRef<ZvObject*> value = Get(url, key);
    return value ? value->description() : "missing";
  }
  // Gives -1 both for a missing value and for one that is no number, so a test that expects 0
  // cannot pass by accident.
  static int64_t Number(QkURLRef url, QkStringRef key) {
    const TRef<ZvObject*> value = Get(url, key);
    const auto* const number = dynamic_cast<const QkNumber*>(value.get());
    return number ? number->int64Value() : -1;
  }
  // Compares pointers, which works because true is one shared object. A missing value counts as
  // not true.
  static bool Is(QkURLRef url, QkStringRef key) { return Get(url, key).get() == kQkBooleanTrue; }
  static uint32_t Flags(QkURLRef url) {
    uint32_t flags = 0;
    EXPECT_FALSE(_QkURLGetResourcePropertyFlags(url, kAllFlags, flags));
    return flags;
  }
  // Gives the error's code, or 0 for success, so that refusals can be compared with plain error
  // numbers.
  static int64_t Set(QkURLRef url, QkStringRef key, QkTypeRef value) {
    const TRef<QkErrorRef> error = QkURLSetResourcePropertyForKey(url, key, value);
    return error ? error->code() : 0;
  }

  TemporaryFolder fFolder;
};

TEST_F(ResourceValuesTest, AValueStaysUntilItIsForgotten) {
  fFolder.Write("a", "four");
  const TRef<ZvURL*> url = URL("a");
  // Nothing was read yet, and the cache call does not read, so the first answer must be null.
  EXPECT_EQ(_QkURLCopyResourcePropertyForKeyFromCache(url.get(), kQkURLFileSizeKey), nullptr);
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 4);

  fFolder.Write("a", "longer");
  // The file now holds 6 bytes, but this URL still tells the 4 that it read before.
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 4);
  EXPECT_NE(_QkURLCopyResourcePropertyForKeyFromCache(url.get(), kQkURLFileSizeKey), nullptr);
  // The new URL object starts with no values of its own and so finds the 6 bytes.
  EXPECT_EQ(Number(QkURLCreateFilePathURL(url.get()).get(), kQkURLFileSizeKey), 6);

  QkURLClearResourcePropertyCacheForKey(url.get(), kQkURLFileSizeKey);
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 6);
  std::filesystem::remove(fFolder.Path("a"));
  // The file is gone, yet the value read after the clearing still stands; only forgetting it
  // brings out the error below.
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 6);
  QkURLClearResourcePropertyCache(url.get());
  TRef<ZvObject*> value;
  EXPECT_EQ(QkURLCopyResourcePropertyForKey(url.get(), kQkURLFileSizeKey, value)->code(), kENOENT);
}

TEST_F(ResourceValuesTest, SeveralKeysAreReadAtOnce) {
  fFolder.Write("a", "four");
  const TRef<ZvURL*> url = URL("a");
  const TRef<ZvArray*> keys = ZvArray::with(
      {kQkURLNameKey, kQkURLFileSizeKey, kQkURLTagNamesKey->copy(), kQkURLFileSecurityKey});
  TRef<QkDictionaryRef> values;
  ASSERT_FALSE(QkURLCopyResourcePropertiesForKeys(url.get(), keys.get(), values));
  // Four keys give three entries: tag names have no value, and such keys are left out without an
  // error.
  EXPECT_EQ(values->count(), 3);
  std::filesystem::remove(fFolder.Path("a"));
  // With the file removed, the size can only come from what the call for several keys left in the
  // URL. A new URL fails as a whole.
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 4);
  EXPECT_TRUE(QkURLCopyResourcePropertiesForKeys(URL("a").get(), keys.get(), values));
}

TEST_F(ResourceValuesTest, ALinkIsAnItemOfItsOwn) {
  fFolder.MakeFolder("folder");
  const std::string link = fFolder.MakeLink("link", "folder");
  // The system would follow a link whose path ends in a slash. The URL is made as a folder with
  // that slash to show that the link itself is still what is asked.
  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(link + "/").get(), true);
  // The mask 0x7 keeps the three bits for file, folder and link, of which only the link's may be
  // set.
  EXPECT_EQ(Flags(url.get()) & 0x7, kResourceIsSymbolicLink);
  EXPECT_TRUE(QkURLResourceIsReachable(URL("link").get()));
  fFolder.MakeLink("dangling", "nowhere");
  // Reachable means that the link exists; its target need not.
  EXPECT_TRUE(QkURLResourceIsReachable(URL("dangling").get()));

  // What is set stays with the link.
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  // Mode 0 and the date would show on the folder if the link were followed. The checks below use
  // new URLs, so they see the disk.
  security->mode = 0;
  Set(url.get(), kQkURLFileSecurityKey, security.get());
  Set(url.get(), kQkURLContentModificationDateKey, ZvDate::with(0).get());
  EXPECT_EQ(Number(URL("folder").get(), _kQkURLFileFlagsKey), 0);
  EXPECT_TRUE(Flags(URL("folder").get()) & kResourceIsReadable);
  EXPECT_NE(Text(URL("folder").get(), kQkURLContentModificationDateKey),
            ZvDate::with(0)->description());
  EXPECT_EQ(Text(URL("link").get(), kQkURLContentModificationDateKey),
            ZvDate::with(0)->description());
}

TEST_F(ResourceValuesTest, FlagsTellWhatAnItemIs) {
  fFolder.Write("plain");
  fFolder.Write(".hidden");
  fFolder.MakeFolder("Some.app");
  // Root may write in spite of mode 0444, so the expected flags for this file depend on who runs
  // the test.
  chmod(fFolder.Write("readable.txt").c_str(), 0444);
  constexpr uint32_t kReadWrite = kResourceIsReadable | kResourceIsWritable;
  // Flags are compared whole, so an extra one fails as well: "plain" must give exactly 0x1 +
  // 0x1000 + 0x2000 = 0x3001. The leading dot of ".hidden" does not begin an extension, so no
  // extension flag is expected there.
  const struct {
    const char* name;
    uint32_t flags;
  } cases[] = {
      {"plain", kResourceIsRegularFile | kReadWrite},
      {".hidden", kResourceIsRegularFile | kReadWrite | kResourceIsHidden},
      {"Some.app", kResourceIsDirectory | kReadWrite | kResourceIsExecutable | kResourceIsPackage |
                       kResourceIsApplication | kResourceCanSetHiddenExtension},
      {"readable.txt", kResourceIsRegularFile | kResourceIsReadable |
                           kResourceCanSetHiddenExtension |
                           (geteuid() == 0 ? uint32_t{kResourceIsWritable} : 0)},
  };
  for (const auto& [name, flags] : cases) EXPECT_EQ(Flags(URL(name).get()), flags) << name;
  // Only the kind and volume bits are compared, 0x2 + 0x8 = 0xA, since the rights to the root
  // folder depend on the user.
  EXPECT_EQ(Flags(At("/").get()) & 0xF, kResourceIsDirectory | kResourceIsVolume);
}

TEST_F(ResourceValuesTest, WhatIsSetIsReadAgain) {
  fFolder.Write("Report.txt", "text");
  const TRef<ZvURL*> url = URL("Report.txt");
  // Has read nothing before the values are set through `url`, so its answers further down come
  // from the disk.
  const TRef<ZvURL*> other = URL("Report.txt");
  WayfenInfo info = {'T', 'X', 'E', 'T'};
  // The label number sits one bit up in this byte: 6 << 1 is 12, and the label key must read 6
  // again.
  info[8] = 6 << 1;
  // The dates cover a negative time and a half second, both of which must come back unchanged.
  const TRef<ZvDictionary*> values = ZvDictionary::with({
      {kQkURLCreationDateKey, ZvDate::with(-3061152000.0)},
      {kQkURLContentModificationDateKey, ZvDate::with(1000.5)},
      {kQkURLHasHiddenExtensionKey, kQkBooleanTrue},
      {kQkURLIsUserImmutableKey, kQkBooleanTrue},
      {_kQkURLWayfenInfoKey, ZvData::with(info)},
  });
  ASSERT_FALSE(QkURLSetResourcePropertiesForKeys(url.get(), values.get()));

  for (const auto& [key, value] : *values) {
    const auto* const name = static_cast<QkStringRef>(key.get());
    EXPECT_TRUE(QkEqual(Get(other.get(), name).get(), value.get())) << name->description();
  }
  EXPECT_EQ(Number(other.get(), kQkURLLabelNumberKey), 6);
  EXPECT_EQ(Text(other.get(), kQkURLLocalizedNameKey), "Report");

  // Null gives back what the item has by itself.
  EXPECT_EQ(Set(url.get(), kQkURLCreationDateKey, nullptr), 0);
  // `other` still remembers the date that was set, while `url` forgot its facts when it wrote and
  // reads anew. That is why the two differ.
  EXPECT_NE(Text(url.get(), kQkURLCreationDateKey), Text(other.get(), kQkURLCreationDateKey));

  // Three kinds of refusal: a value of the wrong type, a key that cannot be set, and an item that
  // does not exist.
  EXPECT_EQ(Set(url.get(), kQkURLCreationDateKey, "today"_qk), kEINVAL);
  EXPECT_EQ(Set(url.get(), kQkURLFileSizeKey, kQkBooleanTrue), kENOTSUP);
  EXPECT_EQ(Set(URL("gone").get(), kQkURLIsHiddenKey, kQkBooleanTrue), kENOENT);
}

TEST_F(ResourceValuesTest, AFinishedFileTakesItsDatesAlthoughItIsReadOnly) {
  const std::string path = fFolder.Write("a");
  chmod(path.c_str(), 0444);
  EXPECT_EQ(Set(URL("a").get(), kQkURLCreationDateKey, ZvDate::with(5).get()), 0);
  EXPECT_TRUE(QkEqual(Get(URL("a").get(), kQkURLCreationDateKey).get(), ZvDate::with(5).get()));
  struct stat status;
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  // The mask drops the file kind bits. The mode must be as before, so setting the date may not
  // leave the file writable.
  EXPECT_EQ(status.st_mode & 07777, 0444u);
}

TEST_F(ResourceValuesTest, PackedValuesTellWhichTheyAre) {
  const std::string path = fFolder.Write("a", "four");
  fFolder.MakeFolder("folder");
  // The second name raises the link count of "a" to 2 and must later show the same file
  // identifier.
  std::filesystem::create_hard_link(path, fFolder.Path("b"));
  _QkURLFilePropertyValues values;
  uint64_t returned = 0;
  uint32_t flags = 0;
  // 0x1FFF asks for all 13 values, 0x1 to 0x1000. The flag mask has one bit, so the other flags of
  // the file must not appear.
  ASSERT_FALSE(_QkURLCopyResourcePropertyValuesAndFlags(URL("a").get(), 0x1FFF, returned, &values,
                                                        kResourceIsRegularFile, flags));
  EXPECT_EQ(returned, 0x1FFFu);
  EXPECT_EQ(flags, kResourceIsRegularFile);
  EXPECT_EQ(values.name->description(), "a");
  EXPECT_EQ(values.linkCount, 2);
  EXPECT_EQ(values.dataSize, 4);
  EXPECT_EQ(values.security->owner, geteuid());
  EXPECT_EQ(static_cast<int64_t>(values.file), Number(URL("b").get(), _kQkURLFileIDKey));

  // A folder has no data size, so only the link count's bit comes back. Using `values` again shows
  // that the count is really written: 2 becomes 1.
  ASSERT_FALSE(_QkURLCopyResourcePropertyValuesAndFlags(
      URL("folder").get(), kResourceValueDataSize | kResourceValueLinkCount, returned, &values, 0,
      flags));
  EXPECT_EQ(returned, kResourceValueLinkCount);
  EXPECT_EQ(values.linkCount, 1);
}

TEST_F(ResourceValuesTest, NamesAreBytes) {
  // Neither 0xFF nor 0xE9 before a space is valid UTF-8, so the name survives only if its bytes
  // are carried along unchanged.
  const std::string name = "n\xFFt \xE9 utf";
  fFolder.Write(name, "four");
  const TRef<ZvURL*> url = URL(name);
  EXPECT_EQ(Number(url.get(), kQkURLFileSizeKey), 4);
  EXPECT_EQ(Text(url.get(), kQkURLNameKey), name);
  const TRef<ZvURL*> folder = URL("");
  const TRef<ZvString*> component = url->lastPathComponent();
  EXPECT_TRUE(QkEqual(ZvURL::fileURL(folder.get(), component.get(), false).get(), url.get()));

  const std::string path(url->path()->utf8());
  // One byte more than the path, for the closing zero. A buffer one byte shorter must be refused,
  // not filled with a cut path.
  std::vector<uint8_t> buffer(path.size() + 1);
  const auto size = static_cast<long>(buffer.size());
  ASSERT_TRUE(QkURLGetFileSystemRepresentation(url.get(), true, buffer.data(), size));
  EXPECT_EQ(reinterpret_cast<const char*>(buffer.data()), path);
  EXPECT_FALSE(QkURLGetFileSystemRepresentation(url.get(), true, buffer.data(), size - 1));
}

TEST_F(ResourceValuesTest, AVolumeTellsWhereItIsAndHowMuchItHolds) {
  const TRef<ZvURL*> url = URL("");
  const TRef<ZvObject*> volume = Get(url.get(), kQkURLVolumeURLKey);
  ASSERT_NE(volume, nullptr);
  const auto* const root = static_cast<QkURLRef>(volume.get());
  EXPECT_TRUE(Is(root, kQkURLIsVolumeKey));
  EXPECT_EQ(Text(url.get(), _kQkURLVolumeMountPointStringKey), root->path()->description());
  EXPECT_EQ(Number(url.get(), _kQkURLVolumeRefNumKey), Number(root, _kQkURLVolumeRefNumKey));
  EXPECT_NE(Number(url.get(), _kQkURLVolumeRefNumKey), 0);
  EXPECT_GE(Number(url.get(), kQkURLVolumeTotalCapacityKey),
            Number(url.get(), kQkURLVolumeAvailableCapacityKey));
  uint64_t flags = 0;
  EXPECT_FALSE(_QkURLGetVolumePropertyFlags(url.get(), kVolumeIsLocal | kVolumeIsReadOnly, flags));
  // Both flags were asked for and only one is set, so the temporary folder must lie on a local
  // volume that can be written.
  EXPECT_EQ(flags, kVolumeIsLocal);
}

TEST(ItemMarks, BytesThatAreNoMarksReadAsNone) {
  const ItemMarks marks = {.created = 12.5, .flags = ItemMarks::kHidden};
  EXPECT_EQ(ItemMarks::fromBytes(marks.bytes()), marks);
  std::vector<uint8_t> cut = marks.bytes();
  // One byte less must already lose the date; unfamiliar and empty bytes likewise read as no marks
  // instead of failing.
  cut.pop_back();
  EXPECT_EQ(ItemMarks::fromBytes(cut).created, std::nullopt);
  EXPECT_EQ(ItemMarks::fromBytes(std::vector<uint8_t>{9, 1}), ItemMarks());
  EXPECT_EQ(ItemMarks::fromBytes({}), ItemMarks());
}

}  // namespace
