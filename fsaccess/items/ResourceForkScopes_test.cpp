#include "fsaccess/items/ResourceForkScopes.h"

#include "foundation/FourCharCode.h"
#include "foundation/StatusTranslation.h"
#include "tamsket/Status.h"
#include "tests/TemporaryFolder.h"

namespace {

using Fork = ResourceFile::Fork;

class Item final : public IForkOwner {
 public:
  Item(const std::string& path, bool isLink) : fPath(path), fIsLink(isLink) {}
  bool IsSymbolicLink() const override { return fIsLink; }
  int32_t OpenResourceFork(Files::Access access, std::unique_ptr<ResourceFile>& file,
                           Fork fork) const override {
    return TranslatePOSIXError(ResourceFile::open(fPath, fork, access, file), nullptr);
  }

 private:
  const std::string fPath;
  const bool fIsLink;
};

class ResourceForkScopesTest : public testing::Test {
 protected:
  void SetUp() override {
    const ErrorNumber created = ResourceFile::create(fPath, Fork::Resource);
    if (created == kENOTSUP) GTEST_SKIP() << "no attributes in " << fFolder.Path();
    ASSERT_EQ(created, kNoError);
  }

  const TemporaryFolder fFolder;
  const std::string fPath = fFolder.Write("file");
  const Item fItem{fPath, false};
  const TRef<ZvData*> fIcon = ZvData::with(std::vector<uint8_t>{1, 2, 3});
};

TEST_F(ResourceForkScopesTest, WritesWhenItClosesAndOnlyThen) {
  {
    StOpenResourceFork fork(fItem, Files::Access::ReadWrite);
    ASSERT_TRUE(fork.Opened());
    EXPECT_EQ(fork.AddResource("icns"_4cc, -16455, fIcon.get()), 0);
    EXPECT_FALSE(StOpenResourceForkReadOnly(fItem, Fork::Resource).GetResource("icns"_4cc, -16455));
  }
  const StOpenResourceForkReadOnly reader(fItem, Fork::Resource);
  EXPECT_TRUE(QkEqual(reader.GetResource("icns"_4cc, -16455), fIcon.get()));

  StOpenResourceFork fork(fItem, Files::Access::ReadWrite);
  EXPECT_EQ(fork.RemoveExistingResource("icns"_4cc, 1), kStatusNoResource);
  EXPECT_EQ(fork.RemoveExistingResource("icns"_4cc, -16455), 0);
  EXPECT_EQ(fork.Close(), 0);
  EXPECT_FALSE(fork.Opened());
  EXPECT_FALSE(StOpenResourceForkReadOnly(fItem, Fork::Resource).GetResource("icns"_4cc, -16455));
}

TEST_F(ResourceForkScopesTest, RefusesToAddWhenItIsNotOpen) {
  StOpenResourceFork fork(Item(fFolder.Path("missing"), false), Files::Access::ReadWrite);
  EXPECT_FALSE(fork.Opened());
  EXPECT_EQ(fork.OpenStatus(), kStatusNotFound);
  EXPECT_EQ(fork.AddResource("icns"_4cc, 1, fIcon.get()), kStatusResourceNotAdded);
  EXPECT_EQ(fork.RemoveExistingResource("icns"_4cc, 1), 0);
  EXPECT_EQ(fork.Close(), 0);
}

TEST_F(ResourceForkScopesTest, NeverReadsThroughALink) {
  const StOpenResourceForkReadOnly link(Item(fPath, true), Fork::Resource);
  EXPECT_FALSE(link.Opened());
  EXPECT_FALSE(link.GetResource("icns"_4cc, 1));
}

}  // namespace
