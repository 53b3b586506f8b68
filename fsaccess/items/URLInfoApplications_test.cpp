/*
 * Runs the calls for template applications, special folders and texts on real items, with a home
 * folder that belongs to the fixture. The application bundles are written by the tests themselves,
 * as a folder with nothing but a property list. Each test has a fixture of its own, so folders
 * made in one home do not show up in another test.
 */
#include "fsaccess/items/ItemTest.h"
#include "platform/formats/PropertyList.h"
#include "platform/system/SpecialFolders.h"
#include "tests/HomeFolder.h"

namespace {

class URLInfoApplicationsTest : public ItemTest {
 protected:
  // Writes the same a.app again on each call, so a record from an earlier call then stands for a
  // changed bundle.
  Ptr TemplateApplication(ZvString* ofTemplate, ZvString* own) {
    const auto information = ZvDictionary::with({
        {"XjTemplateApplication"_qk, kQkBooleanTrue},
        {"XjTemplateApplicationParameters"_qk,
         ZvDictionary::with({{"QkBundleIdentifier"_qk, ofTemplate}})},
        {"QkBundleIdentifier"_qk, own},
    });
    const TRef<ZvData*> data = QkPropertyListWrite(information.get(), QkPropertyListFormat::XML);
    File("a.app/Contents/Info.plist", {data->bytes().begin(), data->bytes().end()});
    return Item("a.app");
  }
  HomeFolder fHome;
};

TEST_F(URLInfoApplicationsTest, ATemplateApplicationDeletesOnlyItsOwnContainer) {
  const std::string containers = "Library/Containers/host/Data/Library/Containers/";
  File(fHome.Path(containers + "own/file"));
  File(fHome.Path(containers + "other/file"));
  // Each bad identifier is paired with a good one, in both positions, so a refusal can only come
  // from the bad one.
  for (ZvString* none : {static_cast<ZvString*>(nullptr), ""_qk, "."_qk, ".."_qk, "own/.."_qk}) {
    EXPECT_FALSE(TemplateApplication("host"_qk, none)->ContainerURLForTemplateApplication());
    EXPECT_FALSE(TemplateApplication(none, "own"_qk)->ContainerURLForTemplateApplication());
  }
  const auto container =
      TemplateApplication("host"_qk, "own"_qk)->ContainerURLForTemplateApplication();
  EXPECT_EQ(TQkURLInfo::DeleteContainerForTemplateApplication(container.get()), 0);
  EXPECT_FALSE(fHome.Has(containers + "own"));
  EXPECT_TRUE(fHome.Has(containers + "other/file"));
}

TEST_F(URLInfoApplicationsTest, TheFoldersOfTheHomeAreProtectedButNoLinkToThem) {
  Ptr downloads;
  // The home starts without this folder: looking it up without creating fails, and the next call
  // makes it.
  EXPECT_EQ(TQkURLInfo::FindFolder(kUserDomain, kDownloadsFolderType, false, downloads), -43);
  ASSERT_EQ(TQkURLInfo::FindFolder(kUserDomain, kDownloadsFolderType, true, downloads), 0);
  EXPECT_TRUE(downloads->IsFolderProtected());
  MakeLink("link", downloads->Path().Str());
  EXPECT_FALSE(Item("link")->IsFolderProtected() || Item()->IsFolderProtected());
}

TEST_F(URLInfoApplicationsTest, ATextNamesItsItem) {
  // On disk the name is "a:%s"; its localized form shows the colon as a slash.
  EXPECT_EQ(TQkURLInfo::LocalizedStringWithFileName("Open %@?"_qk, File("a:%s")->URL()),
            "Open a/%s?");
}

}  // namespace
