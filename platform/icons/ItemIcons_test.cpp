#include "platform/icons/ItemIcons.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/files/FileAttributes.h"
#include "platform/files/WayfenInfo.h"
#include "platform/formats/ResourceFile.h"
#include "platform/icons/StoredIcon.h"
#include "platform/icons/VyIcon.h"
#include "tests/SamplePictures.h"
#include "tests/TemporaryFolder.h"

namespace {

std::string BestName(IconRef icon) {
  return icon->names()->objectAtIndex(0)->description();
}

class ItemIconsTest : public testing::Test {
 protected:
  static TRef<ZvURL*> URL(const std::string& path) {
    return ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/false);
  }
  static TRef<IconRef> IconOf(const std::string& path) {
    TRef<IconRef> icon;
    EXPECT_EQ(_XjGetIconRefForURL(URL(path).get(), 0, icon), kStatusOK);
    return icon;
  }
  static void Flag(const std::string& path) {
    WayfenInfo info = {};
    SetWayfenFlags(info, kWayfenHasCustomIcon);
    ASSERT_EQ(Files::WriteAttribute(path, Files::kWayfenInfoName, info), kNoError);
  }
  static void Store(const std::string& path, const TRef<ZvData*>& data) {
    constexpr auto kFork = ResourceFile::Fork::Resource;
    std::unique_ptr<ResourceFile> fork;
    ASSERT_EQ(ResourceFile::create(path, kFork), kNoError);
    ASSERT_EQ(ResourceFile::open(path, kFork, Files::Access::ReadWrite, fork), kNoError);
    fork->setResource(kIconFamilyResourceType, kCustomIconResourceID, data.get());
    ASSERT_EQ(fork->close(), kNoError);
  }

  TemporaryFolder fFolder;
  const TRef<IconRef> fCat = SampleIcon("cat");
};

TEST_F(ItemIconsTest, ItemsOfOneTypeShareItsIcon) {
  EXPECT_EQ(BestName(IconOf(fFolder.Write("a.png")).get()), "image-png");
  EXPECT_EQ(IconOf(fFolder.Write("b.PNG")), IconOfTypeIdentifier("image/png"_qk));
  EXPECT_EQ(IconOf(fFolder.Write("by contents", SamplePNG(1))), IconOf(fFolder.Path("a.png")));
  EXPECT_EQ(IconOf(fFolder.MakeFolder("c.png")), SystemIcon(kGenericFolderIcon));
  EXPECT_EQ(IconOf("/"), SystemIcon(kGenericHardDiskIcon));
}

TEST_F(ItemIconsTest, TypeInformationGoesBySuffixThenByCode) {
  constexpr uint32_t kText = 0x54455854;
  const auto icon = [](uint32_t type, QkStringRef suffix) {
    return _XjBindingCreateWithTypeInfo(/*creator=*/0, type, suffix);
  };
  EXPECT_EQ(BestName(icon(kText, "png"_qk)), "image-png");
  EXPECT_EQ(BestName(icon(kText, "nobodys"_qk)), "text-plain");
  EXPECT_EQ(icon(kGenericApplicationIcon, ""_qk), SystemIcon(kGenericApplicationIcon));
  EXPECT_EQ(icon(1, nullptr), SystemIcon(kGenericDocumentIcon));
  EXPECT_EQ(IconOfTypeIdentifier("no/such"_qk), SystemIcon(kGenericDocumentIcon));
}

TEST_F(ItemIconsTest, TheSidebarVariantHasTheSymbolicNamesFirst) {
  EXPECT_EQ(IconOfTypeIdentifier("inode/directory"_qk, IconVariant::Sidebar),
            QkIcon::withNames({"folder-symbolic", "folder"}));
}

TEST_F(ItemIconsTest, ACustomIconCountsOnlyWithItsFlag) {
  const std::string file = fFolder.Write("a.txt");
  Store(file, fCat->familyData());
  Store(fFolder.Write(kFolderIconFileName), fCat->familyData());
  for (const std::string& item : {file, fFolder.Path()}) {
    const TRef<VyIcon*> plain = VyIcon::withURL(URL(item).get());
    EXPECT_FALSE(IconOf(item)->isCustom());
    Flag(item);
    EXPECT_EQ(IconOf(item), fCat);
    EXPECT_EQ(VyIcon::withURL(URL(item).get())->icon(), fCat.get());
    EXPECT_TRUE(QkEqual(VyIcon::withURL(URL(item).get())->symbol(), plain->symbol()));
  }
}

TEST_F(ItemIconsTest, ACustomIconThatIsDamagedOrNoFileGivesWayToThePlainOne) {
  const std::string file = fFolder.Write("a.png");
  Store(file, ZvData::with(std::vector<uint8_t>(20, 'x')));
  Flag(file);
  EXPECT_EQ(BestName(IconOf(file).get()), "image-png");

  Flag(fFolder.Path());
  ASSERT_EQ(mkfifo(fFolder.Path(kFolderIconFileName).c_str(), 0600), 0);
  EXPECT_EQ(IconOf(fFolder.Path()), SystemIcon(kGenericFolderIcon));
}

TEST_F(ItemIconsTest, ACachedOnlyRequestAnswersWhatTheURLKnows) {
  Flag(fFolder.Write("custom.txt"));
  for (const auto& [path, onceRead] : {std::pair{fFolder.Write("a.txt", "text"), kStatusOK},
                                       {fFolder.Write("by contents", "text"), kStatusIconNotCached},
                                       {fFolder.Path("custom.txt"), kStatusIconNotCached}}) {
    const TRef<ZvURL*> url = URL(path);
    TRef<IconRef> icon;
    EXPECT_EQ(_XjGetIconRefForURL(url.get(), kIconRequestCachedOnly, icon), kStatusIconNotCached);
    EXPECT_EQ(_XjGetIconRefForURL(url.get(), 0, icon), kStatusOK);
    EXPECT_EQ(_XjGetIconRefForURL(url.get(), kIconRequestCachedOnly, icon), onceRead) << path;
  }
}

TEST_F(ItemIconsTest, AMissingItemHasNoIcon) {
  TRef<IconRef> icon;
  EXPECT_EQ(_XjGetIconRefForURL(URL(fFolder.Path("none")).get(), 0, icon), kStatusIOError);
  EXPECT_EQ(icon, nullptr);
}

}  // namespace
