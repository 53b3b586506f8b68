#include "services/HelperContext.h"

#include "fsinfo/RecordTest.h"

namespace {

class HelperContextTest : public RecordTest {};

TEST_F(HelperContextTest, AHelperMakesAndDeletesAFolder) {
  TVKHelperContext helper;
  ASSERT_EQ(helper.Connect(), kStatusOK);
  TString path;
  EXPECT_EQ(helper.CreateFolder(Text(At("")), "new/folder", path), kStatusOK);
  EXPECT_EQ(path, Text(At("new:folder")));
  EXPECT_EQ(helper.CreateFolder(Text(At("")), "new/folder", path), kStatusExists);
  EXPECT_EQ(helper.DeletePath(path, /*deleteLocked=*/false, /*deleteBusy=*/false), kStatusOK);
  EXPECT_FALSE(std::filesystem::exists(At("new:folder")));
}

}  // namespace
