#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/FileCopy.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/ItemMarks.h"
#include "platform/files/MachineLocks.h"
#include "platform/files/RawAttributes.h"
#include "platform/system/UserActedFor.h"
#include "tests/InterceptedCalls.h"
#include "tests/SampleAccessList.h"
#include "tests/TemporaryFolder.h"

namespace {

using namespace Files;
using Bytes = std::vector<uint8_t>;

class MetadataCopyTest : public testing::Test, protected TemporaryFolder {
 protected:
  void SetUp() override {
    MakeFolder("tree/folder");
    Write("tree/file", "text");
    MakeLink("tree/link", "file");
    ASSERT_EQ(MakePipe(Path("tree/pipe"), 0600), kNoError);
    ASSERT_EQ(MakeSocket(Path("tree/socket"), 0600), kNoError);
    if (WriteRawAttribute(Path("tree/file"), "user.colour", fValue) == kENOTSUP)
      GTEST_SKIP() << "no extended attributes here";
  }

  FileStatus StatusOf(const std::string& name) const {
    FileStatus status;
    EXPECT_EQ(Status(Path(name), status), kNoError) << name;
    return status;
  }
  void Set(const std::string& name, const char* attribute, const Bytes& value) const {
    EXPECT_EQ(WriteRawAttribute(Path(name), attribute, value), kNoError) << name << attribute;
  }
  Bytes Get(const std::string& name, const char* attribute) const {
    Bytes value;
    ReadRawAttribute(Path(name), attribute, value);
    return value;
  }

  // Copies "tree" to "copy" while all these calls fail.
  ErrorNumber CopyWhileFailing(const std::vector<uint32_t>& calls, int error) const {
    ErrorNumber result = kNoError;
    std::filesystem::remove_all(Path("copy"));
    EXPECT_TRUE(InterceptCalls(
        calls, [&] { return error; }, [&] { result = CopyTree(Path("tree"), Path("copy")); }));
    return result;
  }

  const Bytes fValue = {1, 2, 3};
  const std::vector<uint32_t> fChmod = {SYS_fchmodat, SYS_fchmod,
#ifdef SYS_chmod
                                        SYS_chmod
#endif
  };
};

TEST_F(MetadataCopyTest, AMoveFailsWhereverMetadataIsLost) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  Set("tree/file", kAccessListName, ListWithGroupRights(4));
  Set("tree/folder", kDefaultAccessListName, ListWithGroupRights(4));
  Set("tree", kItemRecordName, ItemMarks{.created = {}, .flags = ItemMarks::kUserLocked}.bytes());
  std::vector<uint32_t> calls = {SYS_flistxattr, SYS_fgetxattr, SYS_fsetxattr,
                                 SYS_setxattr,   SYS_fchownat,  SYS_utimensat};
  calls.insert(calls.end(), fChmod.begin(), fChmod.end());
  for (int failing = 1;; ++failing) {
    int count = 0;
    ErrorNumber result = kNoError;
    InterceptCalls(
        calls, [&] { return ++count == failing ? EIO : kLetCallPass; },
        [&] { result = CopyTree(Path("tree"), Path("copy")); });
    if (count < failing) {
      EXPECT_EQ(result, kNoError);
      break;
    }
    ASSERT_EQ(result, kEIO) << "call " << failing;
    ASSERT_FALSE(Has("copy")) << "call " << failing;
  }
}

TEST_F(MetadataCopyTest, AMoveGoesWithoutWhatTheVolumeOrTheUserCannotGive) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  Set("tree/file", kAccessListName, ListWithGroupRights(4));
  EXPECT_EQ(CopyWhileFailing({SYS_flistxattr}, EOPNOTSUPP), kNoError);
  EXPECT_EQ(CopyWhileFailing({SYS_fsetxattr, SYS_setxattr}, EOPNOTSUPP), kNoError);
  for (const int refusal : {EPERM, EACCES, ENOSYS}) {
    EXPECT_EQ(CopyWhileFailing({SYS_fchownat, SYS_utimensat}, refusal), kNoError) << refusal;
    EXPECT_EQ(CopyWhileFailing(fChmod, refusal), kNoError) << refusal;
  }
  // The owner is forgiven, and does not hide the access list.
  EXPECT_EQ(CopyWhileFailing({SYS_fchownat, SYS_fsetxattr}, EPERM), kEPERM);
}

TEST_F(MetadataCopyTest, AnyCopyFailsWhenItCannotTellWhetherThereIsAResourceFork) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  InterceptCalls(
      {SYS_flistxattr}, [] { return EIO; },
      [&] { EXPECT_EQ(CopyFile(Path("tree/file"), Path("copy"), Ownership::New), kEIO); });
}

TEST_F(MetadataCopyTest, AMovedItemInheritsNoAccessList) {
  MakeFolder("shared");
  Set("shared", kDefaultAccessListName, ListWithGroupRights(4));
  for (const std::string name : {"file", "pipe", "folder"}) {
    ASSERT_EQ(CopyTree(Path("tree/" + name), Path("shared/" + name)), kNoError);
    EXPECT_EQ(Get("shared/" + name, kAccessListName), Bytes()) << name;
    EXPECT_EQ(StatusOf("shared/" + name).permissions, StatusOf("tree/" + name).permissions);
  }
  EXPECT_EQ(Get("shared/folder", kDefaultAccessListName), Bytes());

  Set("tree", kDefaultAccessListName, ListWithGroupRights(0));
  ASSERT_EQ(CopyTree(Path("tree"), Path("shared/tree")), kNoError);
  EXPECT_EQ(Get("shared/tree", kDefaultAccessListName), ListWithGroupRights(0));
  EXPECT_EQ(Get("shared/tree/file", kAccessListName), Bytes());
}

TEST_F(MetadataCopyTest, MovedPipesAndSocketsKeepTheirMode) {
  for (const char* name : {"tree/pipe", "tree/socket"})
    ASSERT_EQ(chmod(Path(name).c_str(), 0666), 0);
  ASSERT_EQ(CopyTree(Path("tree"), Path("copy")), kNoError);
  EXPECT_EQ(StatusOf("copy/pipe").permissions, 0666u);
  EXPECT_EQ(StatusOf("copy/socket").permissions, 0666u);
}

class MetadataCopyAsRoot : public MetadataCopyTest {
 protected:
  void SetUp() override {
    if (geteuid() != 0) GTEST_SKIP() << "needs root";
    MetadataCopyTest::SetUp();
  }
  void TearDown() override {
    for (const char* name : {"tree/file", "tree/folder", "copy/file", "copy/folder"})
      SetMachineLocks(Path(name), {});
  }
};

Bytes SomeCapabilities() {
  const uint32_t words[] = {VFS_CAP_REVISION_2, 1u << CAP_NET_RAW, 0, 0, 0};
  Bytes capabilities(sizeof words);
  std::memcpy(capabilities.data(), words, sizeof words);
  return capabilities;
}

TEST_F(MetadataCopyAsRoot, AMoveKeepsOwnersCapabilitiesAndTrustedAttributes) {
  const Bytes capabilities = SomeCapabilities();
  for (const char* name : {"tree/file", "tree/link"}) {
    ASSERT_EQ(lchown(Path(name).c_str(), 1, 1), 0);
    if (WriteRawAttribute(Path(name), "trusted.mark", fValue)) GTEST_SKIP() << "may not write them";
  }
  Set("tree/file", "security.capability", capabilities);

  ASSERT_EQ(CopyTree(Path("tree"), Path("copy")), kNoError);
  EXPECT_EQ(Get("copy/file", "security.capability"), capabilities);
  for (const char* name : {"copy/file", "copy/link"}) {
    EXPECT_EQ(Get(name, "trusted.mark"), fValue) << name;
    EXPECT_EQ(StatusOf(name).owner, 1u) << name;
  }
  ASSERT_EQ(CopyFile(Path("tree/file"), Path("plain"), Ownership::Keep), kNoError);
  EXPECT_EQ(Get("plain", "security.capability"), Bytes());
}

TEST_F(MetadataCopyAsRoot, ForAnotherUserNoFileGetsPowerThatItsVolumeDenies) {
  const std::string file = Path("tree/file"), tree = Path("tree");
  ASSERT_EQ(chmod(file.c_str(), 04755), 0);
  Set("tree/file", "security.capability", SomeCapabilities());
  const auto move = [&](const std::string& name) {
    EXPECT_EQ(CopyTree(file, Path(name)), kNoError);
    return std::pair(StatusOf(name).permissions, Get(name, "security.capability"));
  };
  gOtherUser = {1, 1};
  EXPECT_EQ(move("a"), std::pair(mode_t{04755}, SomeCapabilities()));
  const bool isMounted =
      mount(tree.c_str(), tree.c_str(), nullptr, MS_BIND, nullptr) == 0 &&
      mount(nullptr, tree.c_str(), nullptr, MS_BIND | MS_REMOUNT | MS_NOSUID, nullptr) == 0;
  EXPECT_TRUE(isMounted);
  EXPECT_EQ(move("b"), std::pair(mode_t{0755}, Bytes()));
  umount2(tree.c_str(), MNT_DETACH);
  gOtherUser.reset();
}

TEST_F(MetadataCopyAsRoot, MachineLocksArriveAndDoNotKeepAFailedCopy) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  if (SetMachineLocks(Path("tree/file"), {.isImmutable = true})) GTEST_SKIP() << "may not lock";
  ASSERT_EQ(SetMachineLocks(Path("tree/folder"), {.isAppendOnly = true}), kNoError);
  // Only the top folder has an access list, and it gets that when all inside is done.
  Set("tree", kAccessListName, ListWithGroupRights(4));
  EXPECT_EQ(CopyWhileFailing({SYS_fsetxattr}, EIO), kEIO);
  EXPECT_FALSE(Has("copy"));

  ASSERT_EQ(CopyTree(Path("tree"), Path("copy")), kNoError);
  EXPECT_TRUE(StatusOf("copy/file").isImmutable);
  EXPECT_TRUE(StatusOf("copy/folder").isAppendOnly);
}

}  // namespace
