/*
 * Checks on real files that mode and access list stay in step when they are read, copied, removed
 * or refused. The fixture gives the file "a" a list whose group entry grants nothing, and the
 * tests apply further changes to that file or copy from it.
 */
#include "platform/files/FileSecurity.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "tests/SampleAccessList.h"
#include "tests/TemporaryFolder.h"

namespace {

class FileSecurityTest : public testing::Test {
 protected:
  FileSecurityTest() {
    EXPECT_EQ(Files::Open(fFolder.Write("a"), {}, fFile), kNoError);
    // The mode is left unset, so the group bits that the tests find come from the list's mask.
    fSecurity->accessList = ListWithGroupRights(0);
    if (Files::ApplySecurity(fFile.descriptor(), *fSecurity) == kENOTSUP) fHasLists = false;
  }
  void SetUp() override {
    // The skip waits until here because GTEST_SKIP returns from its function, which a constructor
    // does not allow.
    if (!fHasLists) GTEST_SKIP() << "no access lists in " << fFolder.Path();
  }

  mode_t Mode() {
    FileStatus status;
    EXPECT_EQ(Files::Status(fFile.descriptor(), status), kNoError);
    return status.permissions;
  }

  TemporaryFolder fFolder;
  OpenFile fFile;
  TRef<QkFileSecurity*> fSecurity = QkFileSecurity::make();
  bool fHasLists = true;
};

TEST_F(FileSecurityTest, TheAccessListTravelsWithTheMode) {
  const TRef<QkFileSecurity*> read = QkFileSecurity::make();
  ASSERT_EQ(Files::ReadSecurity(fFile.descriptor(), *read), kNoError);
  EXPECT_EQ(read->owner, geteuid());
  EXPECT_EQ(read->mode, 0760u);  // the group bits are the mask

  OpenFile other;
  ASSERT_EQ(Files::Open(fFolder.Write("b"), {}, other), kNoError);
  ASSERT_EQ(Files::ApplySecurity(other.descriptor(), *read), kNoError);
  const TRef<QkFileSecurity*> copied = QkFileSecurity::make();
  ASSERT_EQ(Files::ReadSecurity(other.descriptor(), *copied), kNoError);
  // "b" was written without a list, so equality shows that ApplySecurity stored one.
  EXPECT_TRUE(QkEqual(read.get(), copied.get()));
}

TEST_F(FileSecurityTest, WithoutItsListTheGroupKeepsWhatItHad) {
  fSecurity->accessList = PosixAccessList();
  ASSERT_EQ(Files::ApplySecurity(fFile.descriptor(), *fSecurity), kNoError);
  // The group's entry grants 0, so 0760 loses all of 070.
  EXPECT_EQ(Mode(), 0700u);

  fSecurity->mode = 0760;
  fSecurity->accessList = ListWithGroupRights(4);
  fSecurity->dropAccessList();
  // No disk is involved here: the entry of 4 keeps 040 of the mask's 060.
  EXPECT_EQ(fSecurity->mode, 0740u);
}

TEST_F(FileSecurityTest, AListThatCannotBeStoredGivesNobodyMore) {
  fSecurity->mode = 0760;
  fSecurity->accessList = PosixAccessList(ListWithGroupRights(0));
  // Eight bytes are one entry, so the list ends early but the group's entry can still be found.
  fSecurity->accessList->resize(fSecurity->accessList->size() - 8);  // the disk refuses it
  EXPECT_EQ(Files::ApplySecurity(fFile.descriptor(), *fSecurity), kEINVAL);
  EXPECT_EQ(Mode(), 0700u);
}

TEST_F(FileSecurityTest, NobodyBecomesTheOwnerOfAProgramThatRunsAsItsOwner) {
  if (geteuid() == 0) GTEST_SKIP() << "root may give files away";
  fSecurity->accessList = PosixAccessList();
  fSecurity->owner = 0;
  fSecurity->mode = 04755;
  EXPECT_EQ(Files::ApplySecurity(fFile.descriptor(), *fSecurity), kEPERM);
  // The mode is applied despite the refused owner, without 04000, which would have let others run
  // the program as the present user.
  EXPECT_EQ(Mode(), 0755u);
}

}  // namespace
