/*
 * Checks how the trash is found, made and repaired, starting from the home node or from a mounted
 * volume. The helper comes from a global maker, which one test replaces and then sets back.
 */
#include "nodes/volumes/VolumeTest.h"
#include "tests/FakeHelper.h"

namespace {

class Trash : public GraphTest {
 protected:
  int32_t Find(bool create) {
    return TGlobalNodes::HomeNode()->FindFolder(kTrashFolderType, create, fTrash);
  }

  TNodePtr fTrash;
};
using TrashAsRoot = VolumeTest;

class RepairingHelper final : public FakeHelper {
 public:
  static std::unique_ptr<IHelper> Make(bool) { return std::make_unique<RepairingHelper>(); }

  // chmod returns 0 when it succeeds, which the caller takes for kStatusOK.
  int32_t RepairTrash(const TString& path) override { return chmod(path.c_str(), 0700); }
};

TEST_F(Trash, IsNoItemUntilItIsMade) {
  EXPECT_EQ(Find(/*create=*/false), kStatusNoItem);
  EXPECT_FALSE(fTrash);
  ASSERT_EQ(Find(/*create=*/true), kStatusOK);
  EXPECT_TRUE(fTrash->IsChildOf(TGlobalNodes::HomeNode()));
}

TEST_F(Trash, IsRepairedByTheHelperWhenTheUserCannotWriteIt) {
  ASSERT_EQ(Find(/*create=*/true), kStatusOK);
  const std::string path = fTrash->Path().Str();
  // Takes away the right to write, which is enough to send the next search to the repair.
  SetMode(path, 0500);
  EXPECT_EQ(Find(/*create=*/false), kStatusAccessDenied);

  gHelperMaker = RepairingHelper::Make;
  EXPECT_EQ(Find(/*create=*/false), kStatusOK);
  EXPECT_EQ(ModeOf(path), 0700u);
  gHelperMaker = nullptr;
}

TEST_F(TrashAsRoot, AReadOnlyVolumeHasNone) {
  TNodePtr trash;
  // Even with create set there is no trash, because the volume is refused before its trash path is
  // asked for.
  EXPECT_EQ(Mount("disk", MS_RDONLY)->FindFolder(kTrashFolderType, /*create=*/true, trash),
            kStatusNoItem);
}

}  // namespace
