#include "foundation/FileDescriptor.h"

#include <gtest/gtest.h>

#include "foundation/Time.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "tests/TemporaryFolder.h"

namespace {

class FileDescriptorTest : public testing::Test {
 protected:
  int32_t Open(const std::string& path, OpenFlags flags, bool exclusiveLock = false) {
    return fFile.Open(path.c_str(), flags, Symlinks::RefuseLast, nullptr, false, exclusiveLock,
                      false);
  }

  mode_t Mode(const std::string& name) {
    FileStatus status;
    EXPECT_EQ(Files::Status(fFolder.Path(name), status), kNoError);
    return status.permissions;
  }

  TemporaryFolder fFolder;
  TFileDescriptor fFile;
};

TEST_F(FileDescriptorTest, OpensOneFileAtATime) {
  const std::string path = fFolder.Write("a");
  EXPECT_EQ(Open(path, OpenFlags::Read), 0);
  EXPECT_EQ(Open(path, OpenFlags::Read), -54);
  EXPECT_EQ(fFile.Close(), 0);
  EXPECT_EQ(fFile.Close(), -54);
  EXPECT_EQ(fFile.fDescriptor, 0);
}

TEST_F(FileDescriptorTest, FailuresLeaveNothingOpen) {
  EXPECT_EQ(Open(fFolder.Write("a"), OpenFlags::Create), -48);
  EXPECT_EQ(Open(fFolder.Path("missing"), OpenFlags::Write), -43);
  EXPECT_EQ(fFile.fDescriptor, 0);
}

TEST_F(FileDescriptorTest, AFileThatIsLockedElsewhereIsRefused) {
  const std::string path = fFolder.Write("a");
  TFileDescriptor holder;
  ASSERT_EQ(
      holder.Open(path.c_str(), OpenFlags::Read, Symlinks::Follow, nullptr, true, true, false), 0);
  EXPECT_EQ(Open(path, OpenFlags::Write, true), -54);
  EXPECT_EQ(Open(path, OpenFlags::Write), 0);
}

TEST_F(FileDescriptorTest, ANewFileTakesTheSecurityOnlyWhenAsked) {
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->mode = 0460;
  for (const bool apply : {false, true}) {
    const std::string path = fFolder.Path(apply ? "with" : "without");
    ASSERT_EQ(fFile.Open(path.c_str(), OpenFlags::Create, Symlinks::RefuseLast, security.get(),
                         false, false, apply),
              0);
    EXPECT_EQ(fFile.Close(), 0);
  }
  EXPECT_EQ(Mode("with"), 0660u);  // its owner can always write
  EXPECT_EQ(Mode("without") & ~0644u, 0u);
  EXPECT_EQ(security->mode, 0460u);
}

TEST(Time, CountsSixtiethsOfASecond) {
  using std::chrono::nanoseconds;
  EXPECT_EQ(TTime::Ticks(std::chrono::seconds(2)), 120u);
  EXPECT_EQ(TTime::Ticks(nanoseconds(16'666'666)), 0u);
  EXPECT_EQ(TTime::Ticks(std::chrono::seconds((int64_t{1} << 32) / 60 + 1)), 44u);  // wrapped
}

}  // namespace
