/*
 * Checks that a record opens its own item and nothing else. The helper opens for writing and by
 * default refuses a symlink at the end of the path but not hard links. The tests cover the one
 * descriptor that a record shares between calls, the refusal of links, files that were replaced,
 * mount triggers, and pipes, where a plain opening would hang.
 */
#include "fsinfo/changes/ChangeTest.h"

namespace {

class OpenTest : public ChangeTest {
 protected:
  static int32_t Open(const TFSInfo::Ptr& file, Symlinks symlinks = Symlinks::RefuseLast,
                      bool refuseHardLinked = false) {
    return file->Open(OpenFlags::Write, symlinks, nullptr, /*noCache=*/true,
                      /*applySecurity=*/false, refuseHardLinked);
  }
};

TEST_F(OpenTest, ARecordHasOneDescriptor) {
  const TFSInfo::Ptr file = FileRecord("a");
  EXPECT_EQ(file->Close(), kStatusOK);
  ASSERT_EQ(Open(file), kStatusOK);
  // The second opening is refused because the record's descriptor is still in use.
  EXPECT_EQ(Open(file), kStatusNotPermitted);
  EXPECT_EQ(Files::Write(file->GetFileDescriptor()->fDescriptor, 0, DataOf("text")->bytes()),
            kNoError);
  // A copy of the record starts without a descriptor.
  EXPECT_EQ(file->CopyFSInfo()->GetFileDescriptor(), nullptr);
  EXPECT_EQ(file->Close(), kStatusOK);
  EXPECT_EQ(Read("a"), "text");
}

TEST_F(OpenTest, LinksAreRefusedOnRequest) {
  const TFSInfo::Ptr older = FileRecord("a");
  const TFSInfo::Ptr symlink = LinkRecord("symlink", "a");
  EXPECT_NE(Open(symlink), kStatusOK);
  EXPECT_EQ(Open(symlink, Symlinks::Follow), kStatusOK);

  std::filesystem::create_hard_link(At("a"), At("b"));
  // The first record was read before "b" existed, so the link count read at the opening must give
  // it away.
  for (const TFSInfo::Ptr& file : {older, Record("a")}) {
    EXPECT_EQ(Open(file, Symlinks::RefuseLast, /*refuseHardLinked=*/true), kStatusHardLinked);
    EXPECT_EQ(Open(file), kStatusOK);
  }
}

TEST_F(OpenTest, OpensNoForkOfAFileThatHasTakenThePlaceOfTheRecords) {
  std::unique_ptr<ResourceFile> fork;
  const auto openFork = [&](const TFSInfo::Ptr& file) {
    return file->OpenResourceFork(Files::Access::Read, fork, ResourceFile::Fork::Resource);
  };
  const TFSInfo::Ptr file = FileWithFork("a");
  EXPECT_EQ(openFork(file), kStatusOK);
  Replace("a");
  EXPECT_EQ(Open(file), kStatusNotFound);
  // The status differs from that of Open() for the same replaced file. A new record does reach the
  // file, and finds that it has no fork.
  EXPECT_EQ(openFork(file), kStatusNoPath);
  EXPECT_EQ(openFork(Record("a")), kStatusNoResource);
}

TEST_F(OpenTest, OpensAFolderOnlyWhenThatMountsAVolume) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  // Nobody may open the folder now, so success shows that no opening was tried.
  SetMode("folder", 0);
  EXPECT_EQ(folder->TriggerMount(), kStatusOK);
  folder->Set(RecordFlag::kMountTrigger);
  EXPECT_EQ(folder->TriggerMount(), kStatusAccessDenied);
  SetMode("folder", 0700);
  EXPECT_EQ(folder->TriggerMount(), kStatusOK);
}

TEST_F(OpenTest, DoesNotWaitForTheOtherEndOfAPipe) {
  ASSERT_EQ(mkfifo(At("pipe").c_str(), 0600), 0);
  EXPECT_EQ(Open(NeverFetched("pipe")), kStatusNotSupported);
  // The link itself is no pipe, so its target has to be looked at.
  EXPECT_EQ(Open(LinkRecord("symlink", "pipe"), Symlinks::Follow), kStatusNotSupported);
}

}  // namespace
