#include "fsinfo/metadata/LastUsedDate.h"

#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/metadata/MetadataTest.h"

namespace {

using testing::Pair;

class LastUsedDateTest : public MetadataTest {
 protected:
  ~LastUsedDateTest() override { gDontUseModDateAsDefaultOpenDate = false; }

  static auto Date(const TFSInfo::Ptr& record, NodeRequestOptions options = kNoOptions) {
    return Get<QkAbsoluteTime>(record, prLastUsedDate, options);
  }
  bool ReadingFindsAChange() {
    QkAbsoluteTime date = 0;
    TPropertyReference reference(&date);
    bool changed = false;
    fRecord->GetProperty(prLastUsedDate, reference, nullptr, kNoOptions, changed);
    return changed;
  }

  const TFSInfo::Ptr fRecord = FileRecord("a");
};

TEST_F(LastUsedDateTest, AnItemThatWasNeverUsedGivesItsModificationDate) {
  const QkAbsoluteTime modified = fRecord->GetModificationDate();
  EXPECT_THAT(Date(fRecord, kOnlyWhatIsKnown), Pair(modified, kStatusPending));
  EXPECT_THAT(Date(fRecord), Pair(modified, kStatusOK));
  EXPECT_THAT(Date(fRecord, kOnlyWhatIsKnown), Pair(modified, kStatusOK));
  gDontUseModDateAsDefaultOpenDate = true;
  EXPECT_THAT(Date(fRecord), Pair(kMissingDate, kStatusOK));
}

TEST_F(LastUsedDateTest, ANewDateIsAChangeOnce) {
  Store("a", {{kPwItemLastUsedDate, ZvDate::with(1000)}});
  EXPECT_TRUE(ReadingFindsAChange());
  EXPECT_FALSE(ReadingFindsAChange());
  EXPECT_THAT(Date(fRecord, kOnlyWhatIsKnown), Pair(1000, kStatusOK));

  fRecord->InvalidateLastUsedAndAddedDates();
  EXPECT_EQ(Date(fRecord, kOnlyWhatIsKnown).second, kStatusPending);
}

TEST_F(LastUsedDateTest, MarkingAnItemAsUsedLeavesItsModificationDate) {
  gDontUseModDateAsDefaultOpenDate = true;
  const FileTime modified = StatusOf("a").modified;
  const QkAbsoluteTime before = QkAbsoluteTimeGetCurrent();
  fRecord->MarkAsUsed();
  EXPECT_GE(Date(Record("a")).first, before);
  EXPECT_EQ(StatusOf("a").modified, modified);
}

TEST_F(LastUsedDateTest, AHitAnswersOnlyFromItsCache) {
  gDontUseModDateAsDefaultOpenDate = true;
  Store("a", {{kPwItemLastUsedDate, ZvDate::with(1000)}});
  const TFSInfo::Ptr hit = Hit("a");
  EXPECT_THAT(Date(hit), Pair(kMissingDate, kStatusOK));
  hit->SetLastUsedDate(2000);
  EXPECT_THAT(Date(hit), Pair(2000, kStatusOK));
}

TEST_F(LastUsedDateTest, AnInvitationKeepsItsMetadataWhenItsDateIsSet) {
  const TFSInfo hit(Invitation({{kPwItemFilename, "Plan"_qk}}));
  hit.SetLastUsedDate(2000);
  EXPECT_TRUE(hit.RzItem());
}

}  // namespace
