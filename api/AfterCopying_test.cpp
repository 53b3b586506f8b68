#include "tamsket/AfterCopying.h"

#include "api/ClientTest.h"
#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "fsinfo/Helper.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/system/Bundle.h"
#include "tamsket/Legacy.h"
#include "tests/InterceptedCalls.h"

namespace {

class AfterCopying : public ClientTest {
 protected:
  VKStatus SetMetaData(const std::string& source, const std::string& copy) const {
    return _NodeSetMetaDataForBackup(At(source).c_str(), At(copy).c_str());
  }

  NodeChecksumResult Verify(const std::string& name) {
    return _NodeVerifyCopyChecksum(URL(name).get(), &fStored, &fComputed);
  }

  uint32_t fStored = 1;
  uint32_t fComputed = 1;
};

TEST_F(AfterCopying, ABackupGetsWhatTheSourceHasBesideItsContents) {
  File("a", "text");
  File("copy", "text");
  SetAttribute("a", "words", "some");
  Lock("a");
  SetMode("a", 0440);
  SetMode("copy", 0400);
  const FileTime exact = {1'780'000'000, 123'456'789};
  ASSERT_EQ(Files::SetTimes(At("a"), exact, exact), kNoError);

  ASSERT_EQ(SetMetaData("a", "copy"), kStatusOK);
  EXPECT_EQ(Attribute("copy", "words"), "some");
  EXPECT_EQ(ModeOf("copy"), 0440u);
  EXPECT_EQ(StatusOf("copy").modified, exact);
  EXPECT_EQ(Item("copy")->GetCreationDate(), Item("a")->GetCreationDate());
  EXPECT_TRUE(IsLocked("copy"));

  EXPECT_EQ(SetMetaData("a", "missing"), kStatusNotFound);
  EXPECT_EQ(_NodeSetMetaDataForBackup(nullptr, At("copy").c_str()), kStatusNoValue);
}

TEST_F(AfterCopying, OfTheAttributesOnlyALostForkIsAnError) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  File("copy");
  const auto withoutRoomForFirst = [&](const std::string& source) {
    int written = 0;
    VKStatus status = kStatusOK;
    InterceptCalls(
        {SYS_setxattr, SYS_lsetxattr, SYS_fsetxattr},
        [&] { return ++written == 1 ? ENOSPC : kLetCallPass; },
        [&] { status = SetMetaData(source, "copy"); });
    return status;
  };
  File("a");
  SetAttribute("a", "words", "some");
  EXPECT_EQ(withoutRoomForFirst("a"), kStatusOK);
  EXPECT_EQ(Attribute("copy", "words"), "none");
  File("b");
  SetAttribute("b", Files::kResourceForkName, "fork");
  EXPECT_EQ(withoutRoomForFirst("b"), kStatusDiskFull);
}

TEST_F(AfterCopying, AFolderGivesItsPermissionsToAllThatItHolds) {
  File("folder/sub/file");
  SetMode("folder", 0700);
  EXPECT_EQ(_NodeApplyPermissionsRecursively(URL("folder").get()), kStatusOK);
  EXPECT_EQ(ModeOf("folder/sub"), 0700u);
  EXPECT_EQ(ModeOf("folder/sub/file"), 0600u);

  SetMode("folder", 0755);
  FSRef reference;
  ASSERT_EQ(NodeAsFSRef(Handle("folder").get(), &reference, /*isVirtual=*/nullptr), kStatusOK);
  EXPECT_EQ(_NodeCopyPermissions(&reference), kStatusOK);
  EXPECT_EQ(ModeOf("folder/sub"), 0755u);
  std::filesystem::remove_all(At("folder"));
  EXPECT_EQ(_NodeCopyPermissions(&reference), kStatusNotFound);
  EXPECT_EQ(_NodeApplyPermissionsRecursively(URL("folder").get()), kStatusNotFound);
  EXPECT_EQ(_NodeApplyPermissionsRecursively(nullptr), kStatusNoValue);
}

TEST_F(AfterCopying, AFileIsHeldAgainstItsChecksum) {
  constexpr uint32_t kOfNineDigits = 930766865;  // `printf 123456789 | cksum`
  File("a", "123456789");
  EXPECT_EQ(Verify("a"), kChecksumMissing);
  EXPECT_EQ(fStored, 0u);
  EXPECT_EQ(fComputed, 0u);

  WriteXattrNumber(At("a"), ChecksumXattrName(), kOfNineDigits);
  EXPECT_EQ(Verify("a"), kChecksumMatches);
  Write("a", "12345678");
  EXPECT_EQ(Verify("a"), kChecksumDiffers);
  EXPECT_EQ(fStored, kOfNineDigits);
  EXPECT_NE(fComputed, 0u);
  EXPECT_EQ(_NodeVerifyCopyChecksum(URL("a").get(), nullptr, nullptr), kChecksumDiffers);

  SetAttribute("a", ChecksumXattrName(), "12345");
  EXPECT_EQ(Verify("a"), kChecksumUnreadable);
  EXPECT_EQ(fStored, 0u);
  EXPECT_EQ(_NodeVerifyCopyChecksum(nullptr, &fStored, nullptr), kChecksumMissing);
}

TEST_F(AfterCopying, WhatIsNoFileHasNoChecksumOfItsOwn) {
  Folder("folder");
  WriteXattrNumber(At("folder"), ChecksumXattrName(), 5);
  EXPECT_EQ(Verify("folder"), kChecksumFileUnreadable);
  EXPECT_EQ(fStored, 5u);
  EXPECT_EQ(fComputed, 0u);
}

// Only the file browser resumes copies.
class InFileBrowser : public AfterCopying {
 protected:
  InFileBrowser() { QkBundle::setMainIdentifier("com.corvell.wayfen"); }
};

TEST_F(InFileBrowser, AnUnfinishedCopyTellsItsSource) {
  const auto sourceOf = [&](const std::string& name, bool verify) {
    const TAutoRef path(NodeCopyResumableCopySourcePath(Handle(name).get(), verify));
    return path ? std::string(path->utf8()) : "none";
  };
  const Ptr source = File("source");
  const Ptr copy = Folder("copy");
  EXPECT_EQ(sourceOf("copy", /*verify=*/false), "");
  EXPECT_EQ(sourceOf("copy", /*verify=*/true), "none");

  const TString marker = HardwareID() + source->Path();
  _PwItemSetAttributesWithURL(
      copy->URL(), ZvDictionary::with({{kPwItemResumableCopy, marker.Held()->copy()}}).get());
  if (HardwareID().IsEmpty()) GTEST_SKIP() << "this machine has no identity";
  EXPECT_EQ(sourceOf("copy", /*verify=*/false), At("source"));
  EXPECT_EQ(sourceOf("copy", /*verify=*/true), "none");
  ASSERT_TRUE(copy->WriteCopySourceInfo(source));
  EXPECT_EQ(sourceOf("copy", /*verify=*/true), At("source"));
  std::filesystem::remove(At("source"));
  EXPECT_EQ(sourceOf("copy", /*verify=*/true), "none");
}

TEST_F(AfterCopying, WithoutAHelperAnUnfinishedCopyStays) {
  gHelperMaker = nullptr;
  EXPECT_EQ(NodeAbortResumableCopy(FolderHandle("copy").get()), kStatusAccessDenied);
  EXPECT_TRUE(Has("copy"));
  EXPECT_EQ(NodeAbortResumableCopy(nullptr), kStatusNoItem);
  EXPECT_EQ(NodeCopyResumableCopySourcePath(nullptr, /*verify=*/false), nullptr);
}

}  // namespace
