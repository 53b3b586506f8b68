/*
 * Writes stamps on real files and asks whether the copy may be resumed from its source. Most tests
 * run as an ordinary program, for which an inode alone proves nothing. The part of the file
 * browser is played in a child process, because the answers about the host and the preference are
 * kept once given. The last test needs the right to mount a disk, which gives it a source on a
 * volume of its own.
 */
#include "fsaccess/items/ResumableCopies.h"

#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/system/Bundle.h"
#include "tests/MountedVolume.h"

namespace {

class ResumableCopiesTest : public ItemTest {
 protected:
  bool IsSuspended(const Ptr& source) {
    return fCopy->IsSuspendedCopyOfSource(source, fCheckpoint);
  }

  void ActAsFileBrowser() {
    // Must come before the first question whether copies are resumed.
    QkBundle::setMainIdentifier("com.corvell.wayfen");
    EXPECT_EQ(CheckPointInterval(), 60);
    EXPECT_TRUE(fCopy->WriteCopySourceInfo(fSource));
    // With the volume stamp gone the inode has to do alone, which is accepted only while copies
    // are resumed.
    Files::RemoveAttribute(Path("copy"), SourceVolumeUUIDXattrName(false));
    EXPECT_TRUE(IsSuspended(fSource));
    EXPECT_GT(fCheckpoint, 0);

    const TString name = "folder";
    Ptr folder;
    ASSERT_EQ(
        Item()->CreateLockDirectory(fSource, &name, Mode(0755).get(), false, folder, true, true),
        0);
    // With an empty HardwareID the marker begins with the slash of the path and is taken for
    // nobody's, so the expected path depends on the machine.
    EXPECT_EQ(TQkURLInfo::SourcePathForResumableCopy(folder->URL()),
              HardwareID().IsEmpty() ? TString() : fSource->Path());
    EXPECT_EQ(folder->RemoveCheckPointAttributes(), 0);
    EXPECT_EQ(TQkURLInfo::SourcePathForResumableCopy(folder->URL()), "");
  }

  Ptr fSource = File("source");
  Ptr fCopy = File("copy");
  // Neither "no checkpoint", which is 0, nor a time that the tests write, so a call that fails to
  // set it shows.
  QkAbsoluteTime fCheckpoint = -1;
};

TEST_F(ResumableCopiesTest, OtherProgramsNeedTheVolumeToo) {
  EXPECT_EQ(CheckPointInterval(), 120);
  // False because no first checkpoint is written here, whether or not the identity was stamped.
  EXPECT_FALSE(fCopy->WriteCopySourceInfo(fSource));
  EXPECT_EQ(Attribute("copy", CheckPointXattrName()), "none");
  // Sets the inode by hand and drops the volume, so that the missing volume is the one reason left
  // for the refusal.
  WriteXattrNumber(Path("copy"), SourceInodeXattrName(false), fSource->GetInode());
  Files::RemoveAttribute(Path("copy"), SourceVolumeUUIDXattrName(false));
  EXPECT_FALSE(IsSuspended(fSource));
}

TEST_F(ResumableCopiesTest, ALinkTakesNoCheckpoint) {
  MakeLink("link", "copy");
  EXPECT_NE(Item("link")->CheckPointIfNeeded(5), 0);
  EXPECT_EQ(Attribute("copy", CheckPointXattrName()), "none");
  EXPECT_EQ(fCopy->CheckPointIfNeeded(5), 0);
  // The link bears no stamps of its own, so there is nothing to remove and no error. The 5 on the
  // copy must outlast this.
  EXPECT_EQ(Item("link")->RemoveCheckPointAttributes(), 0);
  EXPECT_EQ(ReadXattrNumber<double>(Path("copy"), CheckPointXattrName()), 5);
}

TEST_F(ResumableCopiesTest, TheMarkerOfAnotherMachineNamesNoSource) {
  _PwItemSetAttributesWithURL(fCopy->URL(),
                              ZvDictionary::with({{kPwItemResumableCopy, "other/a/b"_qk}}).get());
  EXPECT_EQ(TQkURLInfo::SourcePathForResumableCopy(fCopy->URL()), "");
}

TEST_F(ResumableCopiesTest, TellsHowLongAfterACheckpointTheItemChanged) {
  const QkAbsoluteTime changed =
      TQkURLInfo::GetDateProperty(fCopy->URL(), kQkURLAttributeModificationDateKey);
  bool isWithin = false;
  // The interval is 120 seconds here. A change at the checkpoint itself does not count as later;
  // 119 seconds after it is within, 121 is not.
  EXPECT_TRUE(!fCopy->ModifiedAfterCheckPoint(changed, isWithin) && isWithin);
  EXPECT_TRUE(fCopy->ModifiedAfterCheckPoint(changed - 119, isWithin) && isWithin);
  EXPECT_TRUE(fCopy->ModifiedAfterCheckPoint(changed - 121, isWithin) && !isWithin);
}

// In a process of its own, as the host is found once.
using ResumableCopiesDeathTest = ResumableCopiesTest;

TEST_F(ResumableCopiesDeathTest, TheFileBrowserStampsAndMarksItsCopies) {
  // Failed expectations in the child are not seen by the parent, so HasFailure is passed on as the
  // exit code: 0 for none.
  EXPECT_EXIT((ActAsFileBrowser(), _exit(HasFailure())), testing::ExitedWithCode(0), "");
}

using ResumableCopiesAsRoot = ResumableCopiesTest;

TEST_F(ResumableCopiesAsRoot, ACopyIsResumedOnlyFromItsOwnSource) {
  const MountedVolume disk("mkfs.ext4", "rw", 16 << 20);
  if (!disk.IsMounted()) GTEST_SKIP() << "may not mount";
  const Ptr source = File(disk.Path("source"));
  // The result is not checked, as it is false outside the file browser; the stamps are what
  // matters.
  fCopy->WriteCopySourceInfo(source);
  ASSERT_EQ(fCopy->CheckPointIfNeeded(5), 0);
  EXPECT_TRUE(IsSuspended(source));
  EXPECT_EQ(fCheckpoint, 5);
  // Another file of the same disk: the volume agrees and the inode does not.
  EXPECT_FALSE(IsSuspended(File(disk.Path("other"))));

  // A checkpoint that lies in the future is not believed.
  fCopy->CheckPointIfNeeded(QkAbsoluteTimeGetCurrent() + 100);
  EXPECT_FALSE(IsSuspended(source));
  fCopy->CheckPointIfNeeded(5);
  // The inode still matches, so the volume alone causes the refusal.
  SetAttribute("copy", SourceVolumeUUIDXattrName(false), "another disk");
  EXPECT_FALSE(IsSuspended(source));
  ASSERT_EQ(fCopy->RemoveCheckPointAttributes(), 0);
  EXPECT_TRUE(ListXattrs(Path("copy")).empty());

  // As older copies left them.
  WriteXattrNumber(Path("copy"), SourceInodeXattrName(true), source->GetInode());
  SetAttribute("copy", SourceVolumeUUIDXattrName(true), source->VolumeUUID().Str());
  EXPECT_TRUE(IsSuspended(source));
  EXPECT_TRUE(MigrateResumableCopyAttributes(*fCopy));
  // The first call has left nothing under the flagged names.
  EXPECT_FALSE(MigrateResumableCopyAttributes(*fCopy));
  EXPECT_TRUE(IsSuspended(source));
}

}  // namespace
