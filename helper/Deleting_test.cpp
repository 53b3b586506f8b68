#include "fsaccess/items/HardwareID.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "helper/HelperTest.h"
#include "helper/Refusals.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/MetadataKeys.h"
#include "tamsket/Operations.h"

using namespace HelperProtocol;
using testing::ElementsAre;
using testing::Pair;

namespace {

class HelperDeletingTest : public HelperTest {
 protected:
  // As an operation does it.
  int32_t Delete(const std::string& name, int64_t answer, bool mayGetRights = false) {
    client.answer = [answer](const VrelMessage&) { return answer; };
    return Send(Request(kDeleteItem.request, name)
                    .set(kMergeResolution, kResolutionNone)
                    .set(kReportProgress, true)
                    .set(kNeedsAuthentication, mayGetRights));
  }
};

TEST_F(HelperDeletingTest, AnOperationHearsHowFarItIs) {
  for (const char* name : {"tree/a", "tree/b.app/inside", "tree/.hidden"}) File(name);
  EXPECT_EQ(Delete("tree", kResolutionCancel), kStatusOK);
  EXPECT_FALSE(Has("tree"));
  const VrelMessage& last = client.last[kUpdateItemsCompleted];
  EXPECT_EQ(last.get(kCurrentName), "tree");
  EXPECT_EQ(last.get(kFSItemsTotal), 5);
  EXPECT_EQ(last.get(kUserVisibleItemsTotal), 3);
}

TEST_F(HelperDeletingTest, TheUserSkipsWhatStaysOrStops) {
  for (const char* name : {"tree/locked/a", "tree/other"}) File(name);
  Lock("tree/locked/a");
  EXPECT_EQ(Delete("tree", kResolutionSkip), kStatusNotDeleted);
  EXPECT_THAT(Questions(), ElementsAre(Pair("a", kStatusItemLocked)));
  EXPECT_TRUE(Has("tree/locked/a"));
  EXPECT_FALSE(Has("tree/other"));
  EXPECT_EQ(Delete("tree", kResolutionCancel), kStatusCancelled);
}

TEST_F(HelperDeletingTest, WhenNobodyGivesMoreRightsTheUserIsAskedAboutEachRefusal) {
  for (const char* name : {"tree/closed/a", "tree/other"}) File(name);
  SetMode("tree/closed", 0500);
  EXPECT_EQ(Delete("tree", kResolutionSkip, /*mayGetRights=*/true), kStatusNotDeleted);
  EXPECT_THAT(Questions(), ElementsAre(Pair("a", kStatusAccessDenied)));
  EXPECT_FALSE(Has("tree/other"));
  SetMode("tree/closed", 0700);
}

TEST_F(HelperDeletingTest, OnlyAnUnfinishedCopyIsAborted) {
  if (HardwareID().IsEmpty()) GTEST_SKIP() << "the machine has no identity";
  const Ptr source = Folder("source");
  File("copy/part");
  const auto abort = [&] {
    return client.AbortResumableCopy(Text(At("copy")), /*authenticated=*/false);
  };
  EXPECT_EQ(abort(), kStatusNoItem);
  const TString marker = HardwareID() + source->Path();
  SetMetadataAttributes(At("copy"),
                        ZvDictionary::with({{kPwItemResumableCopy, marker.Held()}}).get());
  WriteXattrNumber(At("copy"), SourceInodeXattrName(/*flagged=*/false), source->GetInode());
  Set("copy", kQkURLCreationDateKey, TQkURLInfo::GetZeroCreationDate());
  EXPECT_EQ(abort(), kStatusOK);
  EXPECT_FALSE(Has("copy"));
}

TEST_F(HelperDeletingTest, ThereAreNoBackups) {
  File("file");
  EXPECT_EQ(Send(Request(kDeleteBackup.request, "file")), kStatusNotBackup);
}

}  // namespace
