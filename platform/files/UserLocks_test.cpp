/*
 * Sets marks on items in a temporary folder, then checks that the calls that open, rename, remove
 * and make items refuse with EPERM what the marks forbid and still do the rest. The later tests
 * ask the same through URLs: which access bits are left, and whether a security-scoped wrapper can
 * be made.
 */
#include "platform/files/UserLocks.h"

#include <sys/stat.h>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/ItemAttributes.h"
#include "platform/items/ExtendedAccess.h"
#include "platform/items/ScopedURL.h"
#include "platform/objects/Error.h"
#include "tests/TemporaryFolder.h"

using namespace Files;

namespace {

class UserLocksTest : public testing::Test, protected TemporaryFolder {
 protected:
  // A failed ASSERT leaves only this function, and the test that called it goes on.
  static void Mark(const std::string& path, uint8_t flags) {
    FileStatus status;
    ASSERT_EQ(Status(path, status), kNoError);
    ASSERT_EQ(WriteItemMarks(path, status, {.created = {}, .flags = flags}), kNoError);
  }
  TRef<ZvURL*> URL(const std::string& name) const {
    return ZvURL::fileURL(ZvString::withFileName(Path(name)).get(), false);
  }
  uint32_t AccessTo(const std::string& name) const {
    // All bits are set beforehand, so a call that leaves the number alone cannot match an expected
    // value.
    uint32_t access = ~0u;
    EXPECT_FALSE(_URLGetExtendedUserAccess(URL(name).get(), 0x348, access));
    return access;
  }
  OpenFile fFile;
};

TEST_F(UserLocksTest, ALockedFileCanOnlyBeRead) {
  const std::string file = Write("a");
  Mark(file, ItemMarks::kUserLocked);
  EXPECT_EQ(Open(file, {}, fFile), kNoError);
  EXPECT_EQ(Open(file, {.access = Access::Write}, fFile), kEPERM);
  // The mark is on the file and is found through the symlink; the symlink has none of its own and
  // can be removed below.
  EXPECT_EQ(
      Open(MakeLink("link", "a"), {.access = Access::ReadWrite, .links = Links::Follow}, fFile),
      kEPERM);
  EXPECT_EQ(Remove(file), kEPERM);
  EXPECT_EQ(RenameWithoutReplacing(file, Path("b")), kEPERM);
  EXPECT_EQ(Rename(Write("b"), file), kEPERM);
  EXPECT_EQ(Remove(Path("link")), kNoError);
}

TEST_F(UserLocksTest, ALockedFolderKeepsWhatItHolds) {
  const std::string folder = MakeFolder("folder"), file = Write("folder/a");
  OpenFile open;
  // Opened before the lock is set, so that the removal below names its folder by descriptor and
  // not by path.
  ASSERT_EQ(OpenFolder(folder, Links::RefuseLast, open), kNoError);
  Mark(folder, ItemMarks::kUserLocked);
  EXPECT_EQ(Remove({open.descriptor(), "a"}), kEPERM);
  EXPECT_EQ(Files::MakeFolder(folder + "/b", 0700), kEPERM);
  EXPECT_EQ(Rename(Write("b"), folder + "/b"), kEPERM);
  // The lock of a folder covers its list of items, not the content of a file in it.
  EXPECT_EQ(Open(file, {.access = Access::Write}, fFile), kNoError);
  Mark(folder, ItemMarks::kUserAppendOnly);
  EXPECT_EQ(Files::MakeFolder(folder + "/b", 0700), kNoError);
  EXPECT_EQ(Remove(file), kEPERM);
}

TEST_F(UserLocksTest, TellsWhatMayBeDoneToAFolder) {
  const std::string inner = MakeFolder("outer/inner");
  EXPECT_EQ(AccessTo("outer/inner"), 0x348u);
  Mark(Path("outer"), ItemMarks::kUserLocked);
  EXPECT_EQ(AccessTo("outer"), 0u);
  // The lock of the outer folder takes away just 0x40: 0x348 - 0x40 = 0x308. The inner folder's
  // own permissions below take away the other bits and leave 0x40.
  EXPECT_EQ(AccessTo("outer/inner"), 0x308u);
  Mark(Path("outer"), 0);
  chmod(inner.c_str(), 0500);
  EXPECT_EQ(AccessTo("outer/inner"), 0x40u);
}

TEST_F(UserLocksTest, AWrapperCarriesNoMoreAccessThanTheProcessHas) {
  Mark(Write("a", "text"), ItemMarks::kUserLocked);
  const auto wrapper = ZvSecurityScopedURLWrapper::with(URL("a").get(), true);
  ASSERT_TRUE(wrapper);
  EXPECT_TRUE(IsStillAt(Path("a"), wrapper->descriptor()));
  EXPECT_FALSE(ZvSecurityScopedURLWrapper::with(URL("a").get(), false));
  EXPECT_FALSE(ZvSecurityScopedURLWrapper::with(URL("missing").get(), true));
}

}  // namespace
