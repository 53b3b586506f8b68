#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/WayfenUpdate.h"
#include "helper/HelperTest.h"
#include "helper/Refusals.h"
#include "tamsket/PropertyCodes.h"
#include "tests/HomeFolder.h"

using namespace HelperProtocol;

namespace {

class HelperChangesTest : public HelperTest {
 protected:
  int32_t Move(const std::string& name, const std::string& folder, const std::string& newName) {
    return client.SendMessageWithReplySync(Request(kMoveAndRename, name)
                                               .set(kDestinationPath, At(folder))
                                               .set(kNewName, newName)
                                               .set(kApplyDoNotTranslocate, true),
                                           &reply);
  }
};

TEST_F(HelperChangesTest, AnItemGetsItsLabelAndTags) {
  File("file");
  EXPECT_EQ(client.SetLabel(URL("file").get(), Text(At("file")), 3), kStatusOK);
  EXPECT_EQ(Record("file")->GetLabel(), 3);
  const auto tags = ZvArray::with({as_zv(TagEncoding::CreateEncodedTag("Trip"_qk, 2))});
  EXPECT_EQ(client.SetTags(Text(At("file")), 2, tags.get()), kStatusOK);
  EXPECT_EQ(Record("file")->GetLabel(), 2);
  EXPECT_EQ(Record("file")->CopyTagsAndAttributes(/*fetch=*/true)->count(), 1u);
  EXPECT_EQ(client.SetTags(Text(At("file")), 0, nullptr), kStatusOK);
  EXPECT_FALSE(Record("file")->CopyTagsAndAttributes(/*fetch=*/true));
  MakeLink("link", "file");
  EXPECT_EQ(client.SetLabel(URL("link").get(), Text(At("link")), 3), kStatusNotSupported);
}

TEST_F(HelperChangesTest, AnApplicationGetsItsCategories) {
  Folder("a.app");
  File("file");
  const auto categories = ZvArray::with({"games"_qk});
  EXPECT_EQ(client.SetAppCategories(Text(At("a.app")), categories.get()), kStatusOK);
  const TFSInfo::Ptr application = Record("a.app");
  EXPECT_EQ(application->FetchAppCategories(), kStatusOK);
  EXPECT_TRUE(QkEqual(application->CopyAppCategories().get(), categories.get()));
  EXPECT_EQ(client.SetAppCategories(Text(At("file")), categories.get()), kStatusNoItem);
}

TEST_F(HelperChangesTest, AFolderGetsAnIconFileAndLosesIt) {
  Folder("folder");
  const TString path = Text(At("folder"));
  EXPECT_EQ(client.CreateIconFile(path, /*isVolume=*/false), kStatusOK);
  EXPECT_TRUE(Has("folder/Icon\r"));
  EXPECT_EQ(client.CreateIconFile(path, /*isVolume=*/false), kStatusExists);
  ASSERT_EQ(UpdateWayfenFlags(*Record("folder"), kWayfenHasCustomIcon, kWayfenHasCustomIcon),
            kStatusOK);
  EXPECT_EQ(client.RemoveIconFile(path, {}), kStatusOK);
  EXPECT_FALSE(Has("folder/Icon\r"));
  EXPECT_FALSE(Record("folder")->HasCustomIcon());
}

TEST_F(HelperChangesTest, AnItemIsRenamedAndReplacesNothing) {
  File("a.txt");
  File("taken");
  const auto rename = [&](const std::string& name, const char* newName) {
    return client.RenamePath(Text(At(name)), newName, /*setExtensionHidden=*/true,
                             /*extensionHidden=*/true);
  };
  EXPECT_EQ(rename("a.txt", "taken"), kStatusExists);
  EXPECT_EQ(rename("a.txt", "b/c.txt"), kStatusOK);
  EXPECT_TRUE(ValueOf<bool>(Record("b:c.txt"), prIsExtensionHidden));
}

TEST_F(HelperChangesTest, AnItemIsMovedAndReplacesNothing) {
  File("item");
  File("folder/taken");
  EXPECT_EQ(Move("item", "folder", "taken"), kStatusExists);
  EXPECT_EQ(Move("item", "folder", "new"), kStatusOK);
  EXPECT_EQ(reply.get(kResultPath), At("folder/new"));
  EXPECT_FALSE(reply.get(kTranslocationChanged));
  SetAttribute("folder/new", Files::kQuarantineName, "from the net");
  EXPECT_EQ(Move("folder/new", "", ""), kStatusOK);
  EXPECT_TRUE(Has("new") && reply.get(kTranslocationChanged));
}

// With more rights it would be moved again, and find the name taken by its own copy.
TEST_F(HelperChangesTest, AnItemThatIsCopiedButMayNotBeRemovedIsNotRefused) {
  const TemporaryFolder other("/dev/shm");
  File("closed/item", "text");
  if (StatusOf("closed").device == StatusOf(other.Path()).device) GTEST_SKIP() << "one volume";
  SetMode("closed", 0500);
  EXPECT_EQ(Move("closed/item", other.Path(), "new"), kStatusNotDeleted);
  EXPECT_TRUE(Has("closed/item") && other.Has("new"));
  SetMode("closed", 0700);
}

TEST_F(HelperChangesTest, ALockIsToldFromALackOfRights) {
  for (const char* name : {"locked/file", "closed/file", "open/file"}) File(name);
  Lock("locked");
  SetMode("closed", 0500);
  TString path;
  EXPECT_EQ(Move("locked/file", "open", "new"), kStatusItemLocked);
  EXPECT_EQ(Move("open/file", "locked", "new"), kStatusItemLocked);
  EXPECT_EQ(client.CreateFolder(Text(At("locked")), "new", path), kStatusItemLocked);
  EXPECT_EQ(client.RenamePath(Text(At("locked/file")), "new", false, false), kStatusItemLocked);

  EXPECT_EQ(Move("closed/file", "open", "new"), kStatusAccessDenied);
  EXPECT_EQ(Move("open/file", "closed", "new"), kStatusAccessDenied);
  EXPECT_EQ(client.CreateFolder(Text(At("closed")), "new", path), kStatusAccessDenied);
  EXPECT_EQ(client.RenamePath(Text(At("closed/file")), "new", false, false), kStatusAccessDenied);
  SetMode("closed", 0700);
}

TEST(SharedAttributesTest, AreTakenFromTheItemWithThatNumber) {
  const HomeFolder home;
  home.MakeFolder("folder");
  const std::string item = home.Write("folder/item");
  ASSERT_EQ(Files::WriteAttribute(item, "com.example.shared", std::vector<uint8_t>{1}), kNoError);
  FileStatus status;
  ASSERT_EQ(Files::Status(item, status), kNoError);
  TVKHelperContext helper;
  ASSERT_EQ(helper.Connect(), kStatusOK);
  const auto names = ZvArray::with({"com.example.shared"_qk, "com.example.missing"_qk});
  EXPECT_TRUE(helper.RemoveSharedGlimmarkAttributes(static_cast<int32_t>(status.device),
                                                    status.inode, names.get()));
  size_t size = 0;
  EXPECT_EQ(Files::AttributeSize(item, "com.example.shared", size), kENOATTR);
}

}  // namespace
