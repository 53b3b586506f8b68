/*
 * Exercises items against real files in a temporary folder: which object a path gives, what an
 * item reads after its file was renamed, replaced or resized, and what a refused write returns and
 * leaves behind. The fixture writes a five-byte file and takes its item before a test body starts.
 * A test can then change the file behind the item's back, through std::filesystem or the Files
 * calls, and look at the outcome through Get and Has.
 */
#include "platform/metadata/MetadataItem.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "platform/files/FileAttributes.h"
#include "platform/files/WayfenInfo.h"
#include "platform/items/ResourceValues.h"
#include "tests/HomeFolder.h"
#include "tests/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;

class MetadataItemTest : public testing::Test {
 protected:
  void SetUp() override {
    // The probe needs the file, which the member initializers have written by now. Only ENOTSUP
    // skips the test body; any other result lets it run.
    if (Files::WriteAttribute(fPath, "any", {}) == kENOTSUP) GTEST_SKIP();
  }

  TRef<ZvString*> Path(const char* name) { return ZvString::withFileName(fFolder.Path(name)); }
  TRef<PwItemRef> Item(const char* name) {
    return PwItemCreateWithURL(ZvURL::fileURL(Path(name).get(), /*isDirectory=*/false).get());
  }

  ErrorNumber Set(QkStringRef name, const TRef<ZvObject*>& value) {
    return PwItemSetAttribute(fItem.get(), name, value.get());
  }
  TRef<ZvObject*> Get(QkStringRef name) { return PwItemCopyAttribute(fItem.get(), name); }
  // A null expectation fails, so two absent values never pass as equal. This matters where the
  // expected value is itself read with Get.
  bool Has(QkStringRef name, const TRef<ZvObject*>& value) {
    return value && QkEqual(Get(name).get(), value.get());
  }

  // The order of these members counts: fPath writes into fFolder, and fItem is made from the file
  // that fPath has written.
  HomeFolder fHome;
  TemporaryFolder fFolder;
  const std::string fPath = fFolder.Write("file.txt", "hello");
  const TRef<PwItemRef> fItem = Item("file.txt");
};

// The path is part of what makes an item: a hard link leads to the same file by a second path, and
// so gets an item of its own.
TEST_F(MetadataItemTest, OneObjectForEachFileAndPath) {
  EXPECT_EQ(PwItemCreateWithURL(_PwItemCopyRealQkURL(fItem.get()).get()).get(), fItem.get());
  fs::create_hard_link(fPath, fFolder.Path("second"));
  EXPECT_NE(Item("second").get(), fItem.get());
  EXPECT_FALSE(Item("missing"));
  EXPECT_FALSE(PwItemCreateWithURL(ZvURL::withString("https://example.com/"_qk).get()));
}

// Both references of a round drop at its end, so one thread may be looking the item up while
// another releases the last hold on it. While held lives, a second lookup must give the same
// address.
TEST_F(MetadataItemTest, ThreadsThatMakeAndDropAnItemAgreeOnIt) {
  fFolder.Write("shared");
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 500; ++round) {
        const TRef<PwItemRef> held = Item("shared");
        ASSERT_EQ(Item("shared").get(), held.get());
      }
    });
  }
}

// The rename puts another file at the same path. The old item must neither read nor write that
// one, although its path still leads there.
TEST_F(MetadataItemTest, AnItemLeavesTheSuccessorOfItsFileAlone) {
  fs::rename(fFolder.Write("new"), fPath);
  EXPECT_NE(Item("file.txt").get(), fItem.get());
  EXPECT_FALSE(Get(kPwItemLogicalSize));
  EXPECT_EQ(Set(kPwItemWayfenComment, "note"_qk), kENOENT);
}

TEST_F(MetadataItemTest, AnItemFollowsItsFileThroughARename) {
  fs::rename(fPath, fFolder.Path("renamed"));
  EXPECT_TRUE(Has(_kPwItemFileName, "renamed"_qk));
  EXPECT_EQ(Item("renamed").get(), fItem.get());
}

TEST_F(MetadataItemTest, ArraysKeepTheirPositions) {
  const TRef<ZvArray*> paths = ZvArray::with({Path("missing"), Path("file.txt"), Path("file.txt")});
  EXPECT_TRUE(QkEqual(PwItemCreateForAbsolutePaths(paths.get()).get(),
                      ZvArray::with({kQkNull, fItem, fItem}).get()));
  const uint64_t file = fItem->identity().file;
  // Position 0 fails because its path is missing, though the identifier is right. Position 1 has a
  // good path but the wrong identifier, and only position 2 matches in both.
  const uint64_t files[] = {file, file + 1, file};
  EXPECT_TRUE(QkEqual(_PwItemsCreateWithFileIdsAndAbsolutePathsOnDevice(paths.get(), files).get(),
                      ZvArray::with({kQkNull, kQkNull, fItem}).get()));
}

TEST_F(MetadataItemTest, DerivedAttributesFollowTheFile) {
  EXPECT_TRUE(Has(_kPwItemFileName, "file.txt"_qk));
  EXPECT_TRUE(Has(kPwItemPath, Path("file.txt")));
  EXPECT_TRUE(Has(kPwItemLogicalSize, ZvNumber::with(5)));
  fs::resize_file(fPath, 9);
  EXPECT_TRUE(Has(kPwItemLogicalSize, ZvNumber::with(9)));
  EXPECT_EQ(Set(kPwItemLogicalSize, ZvNumber::with(1)), kENOTSUP);
}

TEST_F(MetadataItemTest, TagNamesComeFromTheEncodedTags) {
  // An encoded tag is the name, then a newline and the colour if it has one, so "Work\n6" reads
  // back as "Work" and "Home" stays as it is.
  const TRef<ZvArray*> encoded = ZvArray::with({"Work\n6"_qk, "Home"_qk});
  ASSERT_EQ(Set(_kPwItemUserTags, encoded), kNoError);
  EXPECT_TRUE(Has(_kPwItemUserTags, encoded));
  EXPECT_TRUE(Has(kPwItemUserTags, ZvArray::with({"Work"_qk, "Home"_qk})));
  ASSERT_EQ(Set(_kPwItemUserTags, kQkNull), kNoError);
  EXPECT_FALSE(Get(kPwItemUserTags));
}

TEST_F(MetadataItemTest, TheLabelLivesInTheLabelBits) {
  // The other bytes are not zero and the invisible flag is set, so a label write that disturbed
  // them would show in the comparison of the whole block below. The label sits one bit up: label 2
  // is stored as 4, and label 5 as 10.
  WayfenInfo info = WayfenInfoWith(0x01020304, 0x05060708);
  SetWayfenFlags(info, kWayfenIsInvisible | 2 << 1);
  ASSERT_EQ(Files::WriteAttribute(fPath, Files::kWayfenInfoName, info), kNoError);
  EXPECT_TRUE(Has(_kPwItemWayfenLabel, ZvNumber::with(2)));

  ASSERT_EQ(Set(_kPwItemWayfenLabel, ZvNumber::with(5)), kNoError);
  SetWayfenFlags(info, kWayfenIsInvisible | 5 << 1);
  std::vector<uint8_t> stored;
  ASSERT_EQ(Files::ReadAttribute(fPath, Files::kWayfenInfoName, stored), kNoError);
  EXPECT_TRUE(std::ranges::equal(stored, info));
}

TEST_F(MetadataItemTest, ALabelIsRefusedWhenTheOtherBytesCannotBeRead) {
  ASSERT_EQ(Files::WriteAttribute(fPath, Files::kWayfenInfoName, WayfenInfoWith(1, 2)), kNoError);
  // The file can still be written but not read. Setting a label has to keep the bytes around it,
  // so the failed read must stop the write. The test needs a user whom file modes bind, which root
  // is not.
  fs::permissions(fPath, fs::perms::owner_write);
  EXPECT_EQ(Set(_kPwItemWayfenLabel, ZvNumber::with(5)), kEACCES);
}

TEST_F(MetadataItemTest, TheOpenDateIsTheLastUseOrElseTheLastChange) {
  EXPECT_FALSE(Get(kPwItemLastUsedDate));
  EXPECT_TRUE(Has(kPwItemWayfenOpenDate, Get(kPwItemFSContentChangeDate)));
  ASSERT_EQ(Set(kPwItemLastUsedDate, ZvDate::with(1000)), kNoError);
  EXPECT_TRUE(Has(kPwItemLastUsedDate, ZvDate::with(1000)));
  EXPECT_TRUE(Has(kPwItemWayfenOpenDate, ZvDate::with(1000)));
}

TEST_F(MetadataItemTest, ADateThatWasSetHidesTheOneOfTheRecentFiles) {
  fs::create_directories(fHome.Path(".local/share"));
  // Dates count seconds from the start of 2001 in UTC, so one minute past midnight on that day is
  // ZvDate::with(60).
  fHome.Write(".local/share/recently-used.xbel",
              "<xbel version='1.0'><bookmark href='file://" + fPath +
                  "' added='2001-01-01T00:01:00Z' modified='2001-01-01T00:01:00Z'"
                  " visited='2001-01-01T00:01:00Z'/></xbel>");
  EXPECT_TRUE(Has(kPwItemLastUsedDate, ZvDate::with(60)));
  ASSERT_EQ(Set(kPwItemLastUsedDate, ZvDate::with(1000)), kNoError);
  EXPECT_TRUE(Has(kPwItemLastUsedDate, ZvDate::with(1000)));
}

TEST_F(MetadataItemTest, ARefusalIsReportedAndStopsNoOtherItem) {
  fs::create_symlink(fPath, fFolder.Path("link"));
  const TRef<ZvDictionary*> forLink = ZvDictionary::with({{kPwItemWayfenComment, "link"_qk}});
  const TRef<ZvDictionary*> forFile = ZvDictionary::with({{kPwItemWayfenComment, "file"_qk}});
  // The link comes first, so its refusal happens before the file's turn. The file must get its
  // comment all the same.
  EXPECT_EQ(PwItemsSetAttributes(ZvArray::with({Item("link"), fItem}).get(),
                                 ZvArray::with({forLink, forFile}).get()),
            kEPERM);
  // The second name was never set and must be left out of the result, which therefore equals the
  // one-entry dictionary that was written.
  const TRef<ZvArray*> names = ZvArray::with({kPwItemWayfenComment, kPwItemDateAdded});
  EXPECT_TRUE(QkEqual(PwItemCopyAttributes(fItem.get(), names.get()).get(), forFile.get()));
}

// Only the failure is checked, not its number. The old comment must survive, so a write may not
// remove the value before the new one is accepted.
TEST_F(MetadataItemTest, AValueTooLargeLeavesTheOldOne) {
  ASSERT_EQ(Set(kPwItemWayfenComment, "old"_qk), kNoError);
  EXPECT_NE(Set(kPwItemWayfenComment, ZvString::withUTF8(std::string(100'000, 'x'))), kNoError);
  EXPECT_TRUE(Has(kPwItemWayfenComment, "old"_qk));
}

}  // namespace
