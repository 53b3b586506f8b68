#include "fsinfo/metadata/PwItemRecord.h"

#include <thread>

#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/metadata/MetadataTest.h"
#include "platform/sources/SourceKeys.h"

namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

class PwItemRecordTest : public MetadataTest {
 protected:
  TPwItemRecord::Value Comment(NodeRequestOptions options) {
    return fRecord->CopyOrFetchPwAttribute(kPwItemWayfenComment, options);
  }
  static PropertySet Changes(const TPwItemRecord::Ptr& old, const TPwItemRecord::Ptr& newer) {
    PropertySet changed;
    old->SynchronizeQueryProperties(*newer, changed);
    return changed;
  }

  const Ptr fFile = File("a.txt", "hello");
  const TPwItemRecord::Ptr fRecord = Metadata("a.txt");
};

TEST_F(PwItemRecordTest, AnAbsentValueIsCachedUntilAFetchIsForced) {
  EXPECT_EQ(Comment(kOnlyWhatIsKnown).error, kStatusPending);
  fRecord->FetchAttributes(ZvArray::with({kPwItemWayfenComment}).get());
  EXPECT_EQ(Comment(kOnlyWhatIsKnown).error, kStatusOK);

  Store("a.txt", {{kPwItemWayfenComment, "note"_qk}});
  EXPECT_FALSE(Comment(kNoOptions).value);
  EXPECT_THAT(Comment(kFetchNow).value, IsObject("note"_qk));
  EXPECT_THAT(Comment(kOnlyWhatIsKnown).value, IsObject("note"_qk));
  EXPECT_EQ(fRecord->CopyOrFetchPwAttribute("", kNoOptions).error, kStatusNoValue);
}

TEST_F(PwItemRecordTest, AnArrayKeepsThePlacesThatADictionaryLeavesOut) {
  const TRef<ZvArray*> names =
      ZvArray::with({_kPwItemFileName, kPwItemWayfenComment, kPwItemLogicalSize});
  const TRef<ZvNumber*> size = ZvNumber::with(5);
  EXPECT_THAT(fRecord->CopyOrFetchPwAttributesAsArray(names.get(), kNoOptions),
              IsObject(ZvArray::with({"a.txt"_qk, kQkNull, size})));
  EXPECT_THAT(
      fRecord->CopyOrFetchPwAttributes(names.get(), kNoOptions),
      IsObject(ZvDictionary::with({{_kPwItemFileName, "a.txt"_qk}, {kPwItemLogicalSize, size}})));
}

TEST_F(PwItemRecordTest, WhatAQueryDeliveredHidesTheDisk) {
  EXPECT_EQ(fRecord->GetOrFetchInt64Attribute(kPwItemLogicalSize), 5);
  EXPECT_EQ(fRecord->GetOrFetchRawName(), "a.txt");
  EXPECT_EQ(fRecord->CopyCachedAttributesNames()->count(), 0u);

  const TRef<ZvDictionary*> delivered = ZvDictionary::with({{_kPwItemFileName, "other"_qk}});
  fRecord->CacheAttributes(
      ZvArray::with({_kPwItemFileName, kPwItemLogicalSize, kPwItemDisplayName}).get(),
      [&](QkStringRef name) { return delivered->objectForKey(name); });
  EXPECT_EQ(fRecord->GetOrFetchInt64Attribute(kPwItemLogicalSize), -1);
  EXPECT_EQ(fRecord->GetOrFetchRawName(), "other");
  EXPECT_EQ(fRecord->GetOrFetchDisplayName(), "a.txt");  // from the URL
}

TEST_F(PwItemRecordTest, TheTypeOutlivesTheFirstCallWithoutBecomingAChange) {
  const TRef<ZbType*> first = fRecord->GetOrFetchZbType();
  ASSERT_TRUE(first);
  EXPECT_EQ(TString(first->identifier()), "text/plain");
  std::filesystem::remove(At("a.txt"));
  EXPECT_EQ(fRecord->GetOrFetchZbType().get(), first.get());
  EXPECT_EQ(fRecord->CopyCachedAttributesNames()->count(), 0u);
}

TEST_F(PwItemRecordTest, ValuesOfTheWrongTypeReadAsNone) {
  Store("a.txt", {{kPwItemDateAdded, "today"_qk},
                  {_kPwItemGroupId, "one"_qk},
                  {kPwItemResumableCopy, ZvNumber::with(1)}});
  EXPECT_EQ(fRecord->GetOrFetchTimeAttribute(kPwItemDateAdded, /*fetch=*/true), kMissingDate);
  EXPECT_EQ(fRecord->GetOrFetchInt16Attribute(_kPwItemGroupId), -1);
  EXPECT_FALSE(fRecord->GetOrFetchIsResumableCopyTarget());
}

TEST_F(PwItemRecordTest, ASharedItemTellsItsHighlightAndItsOwner) {
  Store("a.txt", {{kPwItemCollaborationIdentifier, "id"_qk}, {_kPwItemOwnerName, "Ada"_qk}});
  EXPECT_EQ(fRecord->GetOrFetchKwHighlightID(), "");
  fRecord->SetAttributeValue(_kPwItemIsShared, kQkBooleanTrue);
  EXPECT_EQ(fRecord->GetOrFetchKwHighlightID(), "id");

  EXPECT_EQ(fRecord->GetOrFetchOstrelSharePerson(), "Ada");
  Store("a.txt", {{_kPwItemSharedItemCurrentUserRole, kQkURLUbiquitousSharedItemRoleOwner}});
  EXPECT_EQ(fRecord->GetOrFetchOstrelSharePerson(), "");
}

TEST_F(PwItemRecordTest, ASearchIndexItemAnswersUnderTheNamesOfAFile) {
  const TPwItemRecord::Ptr record = Invitation(
      {{kPwItemFilename, "Link: Report"_qk}, {kPwItemContentCreationDate, ZvDate::with(7)}});
  EXPECT_FALSE(record->PwItem());
  EXPECT_EQ(record->GetOrFetchDisplayName(), "Report");
  EXPECT_EQ(record->GetOrFetchRawName(), "Link: Report");
  EXPECT_EQ(record->GetOrFetchTimeAttribute(kPwItemFSContentChangeDate, /*fetch=*/false), 7);
  EXPECT_EQ(record->GetOrFetchInt64Attribute(kPwItemLogicalSize), 0);
  EXPECT_EQ(GetOrFetchDisplayNameForPwItem(*Invitation({})), "?");
}

TEST_F(PwItemRecordTest, DifferencesBetweenCachesBecomeProperties) {
  const TPwItemRecord::Ptr newer = Metadata("a.txt");
  fRecord->SetLabel(1);
  newer->CopyAttributesCache(*fRecord);
  EXPECT_THAT(Changes(fRecord, newer), IsEmpty());

  newer->SetLabel(2);
  newer->SetLastUsedDate(1);
  newer->SetAttributeValue("unknown", "x"_qk);
  EXPECT_THAT(Changes(fRecord, newer),
              UnorderedElementsAre(prLabel, prLastUsedDate, prAttributeChanged));
  EXPECT_THAT(Changes(Invitation({}), Metadata("a.txt")),
              UnorderedElementsAre(prAttributeChanged, prIconRef, prDisplayName));
}

TEST_F(PwItemRecordTest, TwoRecordsMayBeComparedAndCopiedBothWaysWhileTheyChange) {
  const TPwItemRecord::Ptr other = Metadata("a.txt");
  const auto churn = [](const TPwItemRecord::Ptr& mine, const TPwItemRecord::Ptr& theirs) {
    for (int i = 0; i < 2000; ++i) {
      mine->SetLastUsedDate(i);
      EXPECT_THAT(Changes(mine, theirs), testing::IsSubsetOf({prLastUsedDate}));
      mine->InvalidateLastUsedAndAddedDates();
      mine->CopyAttributesCache(*theirs);
    }
  };
  const std::jthread thread(churn, fRecord, other);
  churn(other, fRecord);
}

}  // namespace
