#include "fsinfo/metadata/MetadataTest.h"

namespace {

using enum RecordFlag;
using QueryHitsTest = MetadataTest;

TEST_F(QueryHitsTest, AHitKnowsFromItsTypeWhatItLeadsTo) {
  File("a.txt");
  Folder("folder");
  Folder("Tool.app");
  const RecordFlags mask = kContainer | kTargetIsContainer | kPackage | kApplication;
  EXPECT_EQ(Hit("a.txt")->Flags() & mask, RecordFlags());
  EXPECT_EQ(Hit("folder")->Flags() & mask, kContainer | kTargetIsContainer);
  EXPECT_EQ(Hit("Tool.app")->Flags() & mask, kPackage | kApplication);
}

TEST_F(QueryHitsTest, AHitIsAVisibleAliasThatKeepsItsType) {
  File("a.txt");
  const TFSInfo::Ptr hit = Hit("a.txt");
  EXPECT_EQ(ValueOf<TString>(hit, prName), "a.txt");
  EXPECT_EQ(ValueOf<TString>(hit, prDisplayName), "a.txt");
  EXPECT_EQ(ValueOf<TString>(hit, prTypeIdentifier), "text/plain");
  EXPECT_TRUE(hit->Has(kVisible));
  EXPECT_TRUE(hit->Has(kAlias));
}

TEST_F(QueryHitsTest, StoredAttributesBecomeFlags) {
  File("a");
  const RecordFlags mask = kResumableCopyTarget | kOriginatorFetched;
  EXPECT_EQ(Hit("a")->Flags() & mask, RecordFlags(kOriginatorFetched));
  Store("a", {{kPwItemResumableCopy, "source"_qk}, {kPwItemReturnToSenderID, "sender"_qk}});
  EXPECT_EQ(Hit("a")->Flags() & mask, RecordFlags(kResumableCopyTarget));
}

TEST_F(QueryHitsTest, CompletingAHitGivesItItsPathAndItsRights) {
  File("a");
  SetMode("a", 0500);
  const TFSInfo::Ptr hit = Hit("a");
  EXPECT_FALSE(hit->QkURL());
  hit->InitializeIfQueryHit();
  EXPECT_EQ(hit->Path(), Text(At("a")));
  EXPECT_EQ(hit->GetUserAccess(), kUserMayRead | kUserMaySearch);
  EXPECT_TRUE(hit->Has(kLaunchPropertiesFetched));
}

TEST_F(QueryHitsTest, AHitWithoutAFileStaysAsItIs) {
  File("a");
  const TFSInfo::Ptr vanished = Hit("a");
  std::filesystem::remove(At("a"));
  const auto invitation = std::make_shared<TFSInfo>(Invitation({{kPwItemFilename, "Plan"_qk}}));
  for (const TFSInfo::Ptr& hit : {vanished, invitation}) {
    hit->InitializeIfQueryHit();
    EXPECT_FALSE(hit->QkURL());
    EXPECT_TRUE(hit->Has(kLaunchPropertiesFetched));
  }
  EXPECT_FALSE(invitation->GetPwItemRef());
}

TEST_F(QueryHitsTest, HitsAreOrderedByItemThenIdentifierThenBundle) {
  File("a");
  File("b");
  const TFSInfo::Ptr a = Hit("a"), b = Hit("b");
  EXPECT_EQ(CompareHits(*a, *Hit("a")), 0);
  EXPECT_EQ(CompareHits(*a, *b) * CompareHits(*b, *a), -1);

  const auto invitation = [](QkStringRef identifier, QkStringRef bundle) {
    return TFSInfo(Invitation({}, identifier, bundle));
  };
  EXPECT_EQ(CompareHits(invitation("1"_qk, "x"_qk), invitation("1"_qk, "x"_qk)), 0);
  EXPECT_EQ(CompareHits(invitation("1"_qk, "y"_qk), invitation("2"_qk, "x"_qk)), -1);
  EXPECT_EQ(CompareHits(invitation("1"_qk, "y"_qk), invitation("1"_qk, "x"_qk)), 1);
}

}  // namespace
