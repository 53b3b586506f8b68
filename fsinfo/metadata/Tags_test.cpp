#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/metadata/MetadataTest.h"

namespace {

class TagsTest : public MetadataTest {
 protected:
  using Array = TRef<QkArrayRef>;

  // The dictionaries of encoded tags.
  static TRef<ZvArray*> Tags(std::initializer_list<TString> encodedTags) {
    std::vector<TRef<ZvObject*>> tags;
    for (const TString& encoded : encodedTags) {
      const auto [name, colour] = TagEncoding::DecodeEncodedTagString(encoded.Held());
      tags.push_back(as_zv(TagEncoding::CreateTagDictionary(name.get(), colour.get())));
    }
    return ZvArray::with(std::move(tags));
  }
  static int32_t PutTags(const TFSInfo::Ptr& record, Array tags) {
    return Put(record, prWayfenTagAndAttrs, tags);
  }
  static int32_t PutTags(const TFSInfo::Ptr& record, const TRef<ZvArray*>& tags, int16_t label) {
    return Put<Array>(record, prWayfenTagAttrsLabel, ZvArray::with({tags, ZvNumber::with(label)}));
  }
  static Array TagsOf(const TFSInfo::Ptr& record) {
    return ValueOf<Array>(record, prWayfenTagAndAttrs);
  }

  const TFSInfo::Ptr fRecord = FileRecord("a");
};

TEST_F(TagsTest, TagsKeepTheirColoursOnTheDisk) {
  ASSERT_EQ(PutTags(fRecord, Tags({"Work\n6", "Home"}), 6), kStatusOK);
  EXPECT_THAT(Stored("a", _kPwItemUserTags), IsObject(ZvArray::with({"Work\n6"_qk, "Home"_qk})));
  EXPECT_THAT(TagsOf(Record("a")), IsObject(Tags({"Work\n6", "Home"})));
  EXPECT_EQ(Record("a")->GetLabel(), 6);

  ASSERT_EQ(PutTags(fRecord, Tags({}), 0), kStatusOK);
  EXPECT_FALSE(Stored("a", _kPwItemUserTags));
  EXPECT_EQ(Record("a")->GetLabel(), 0);
}

TEST_F(TagsTest, TagsAloneLeaveTheLabelEvenThroughARecordThatWasNeverFetched) {
  ASSERT_EQ(fRecord->SetLabel(3), kStatusOK);
  ASSERT_EQ(PutTags(NeverFetched("a"), Tags({"Work"})), kStatusOK);
  EXPECT_EQ(Record("a")->GetLabel(), 3);
  ASSERT_EQ(PutTags(Record("a"), nullptr), kStatusOK);
  EXPECT_FALSE(TagsOf(Record("a")));
  EXPECT_EQ(Record("a")->GetLabel(), 3);
}

TEST_F(TagsTest, TagsArePendingUntilTheyWereReadAndAreAChangeOnce) {
  Store("a", {{_kPwItemUserTags, ZvArray::with({"Work"_qk})}});
  EXPECT_EQ(Get<Array>(fRecord, prWayfenTagAndAttrs, kOnlyWhatIsKnown).second, kStatusPending);
  for (const bool expected : {true, false}) {
    Array tags;
    TPropertyReference reference(&tags);
    bool changed = !expected;
    fRecord->GetProperty(prWayfenTagAndAttrs, reference, nullptr, kNoOptions, changed);
    EXPECT_EQ(changed, expected);
  }
  const auto [tags, status] = Get<Array>(fRecord, prWayfenTagAndAttrs, kOnlyWhatIsKnown);
  EXPECT_EQ(status, kStatusOK);
  EXPECT_THAT(tags, IsObject(Tags({"Work"})));
}

TEST_F(TagsTest, DamagedTagsAreLeftOut) {
  Store("a", {{_kPwItemUserTags, ZvArray::with({ZvNumber::with(1), "\n6"_qk, "Work"_qk})}});
  EXPECT_THAT(TagsOf(fRecord), IsObject(Tags({"Work"})));
  Store("a", {{_kPwItemUserTags, "no array"_qk}});
  EXPECT_FALSE(TagsOf(fRecord));
}

TEST_F(TagsTest, AWriteThatFailsLeavesTheOldTagsAndTheOldLabel) {
  ASSERT_EQ(PutTags(fRecord, Tags({"Work\n6"}), 6), kStatusOK);
  EXPECT_EQ(PutTags(Record("a"), Tags({std::string(100'000, 'x')}), 2), kStatusNoItem);
  EXPECT_EQ(PutTags(Record("a"), ZvArray::with({"no dictionary"_qk}), 2), kStatusWrongType);
  EXPECT_THAT(TagsOf(Record("a")), IsObject(Tags({"Work\n6"})));
  EXPECT_EQ(Record("a")->GetLabel(), 6);
}

TEST_F(TagsTest, WhatCanBearNoTagsSaysSo) {
  const auto tag = std::make_shared<TFSInfo>("Work", /*count=*/0, /*label=*/0);
  EXPECT_EQ(PutTags(tag, Tags({"Home"})), kStatusNoItem);
  EXPECT_EQ(PutTags(LinkRecord("link", "a"), Tags({"Home"})), kStatusNoItem);
  EXPECT_EQ(PutTags(std::make_shared<TFSInfo>(Invitation({})), Tags({"Home"})), kStatusIOError);
  EXPECT_FALSE(TagsOf(fRecord));
}

TEST_F(TagsTest, AHitWritesToItsFileAndToItsCache) {
  const TFSInfo::Ptr hit = Hit("a");
  EXPECT_EQ(Get<Array>(hit, prWayfenTagAndAttrs, kOnlyWhatIsKnown).second, kStatusOK);
  ASSERT_EQ(PutTags(hit, Tags({"Work\n6"}), 6), kStatusOK);
  for (const TFSInfo::Ptr& record : {hit, Record("a")}) {
    EXPECT_THAT(TagsOf(record), IsObject(Tags({"Work\n6"})));
    EXPECT_EQ(record->GetLabel(), 6);
  }
  ASSERT_EQ(PutTags(hit, nullptr), kStatusOK);
  EXPECT_FALSE(TagsOf(hit));
}

TEST_F(TagsTest, AHitReportsALabelThatIsRefusedAfterItsTagsWereRemoved) {
  ASSERT_EQ(fRecord->SetLabel(3), kStatusOK);
  const TFSInfo::Ptr hit = Hit("a");
  SetMode("a", 0200);  // tags can be removed, but the label's neighbours cannot be read
  EXPECT_EQ(hit->SetTagsAndAttributes(nullptr, /*alreadyEncoded=*/false, 5), kStatusIOError);
}

TEST_F(TagsTest, TagsAloneLeaveALabelThatIsNewerThanTheRecord) {
  const TFSInfo::Ptr hit = Hit("a");
  hit->SetPwItemLabel(0);
  ASSERT_EQ(Record("a")->SetLabel(3), kStatusOK);
  for (const TFSInfo::Ptr& record : {fRecord, hit}) {
    ASSERT_EQ(PutTags(record, Tags({"Work"})), kStatusOK);
    EXPECT_EQ(Record("a")->GetLabel(), 3);
  }
}

TEST_F(TagsTest, AValueThatIsNoPairRemovesNoTags) {
  ASSERT_EQ(PutTags(fRecord, Tags({"Work\n6"}), 6), kStatusOK);
  // The getter of this code answers the tags alone.
  const Array tags = ValueOf<Array>(fRecord, prWayfenTagAttrsLabel);
  EXPECT_EQ(Put(fRecord, prWayfenTagAttrsLabel, tags), kStatusWrongType);
  EXPECT_THAT(TagsOf(Record("a")), IsObject(Tags({"Work\n6"})));
}

TEST_F(TagsTest, ARefusalIsToldAsSuchAlsoWhenTheLabelStays) {
  SetMode("a", 0444);
  EXPECT_EQ(PutTags(Record("a"), Tags({"Work"}), 0), kStatusAccessDenied);
  EXPECT_EQ(PutTags(Hit("a"), Tags({"Work"}), 0), kStatusAccessDenied);
}

TEST_F(TagsTest, NothingIsWrittenToAFileThatHasTakenThePlaceOfTheItem) {
  const TFSInfo::Ptr listed = Listed("a"), hit = Hit("a");
  hit->InitializeIfQueryHit();
  std::filesystem::rename(At("a"), At("moved"));
  ASSERT_EQ(PutTags(FileRecord("a"), Tags({"Other\n2"}), 2), kStatusOK);

  for (const TFSInfo::Ptr& record : {fRecord, listed, hit}) {
    // Some of these follow the item to its new name, and the others fail.
    PutTags(record, Tags({"Work"}));
    PutTags(record, Tags({"Work\n6"}), 6);
    Put(record, prLabel, int16_t{5});
    record->SetPwAttributeIfAppropriate(prWayfenComment, "note"_qk);
    record->MarkAsUsed();
    EXPECT_THAT(TagsOf(Record("a")), IsObject(Tags({"Other\n2"})));
    EXPECT_EQ(Record("a")->GetLabel(), 2);
    EXPECT_FALSE(Stored("a", kPwItemWayfenComment));
    EXPECT_FALSE(Stored("a", kPwItemLastUsedDate));
  }
}

TEST_F(TagsTest, AHitThatWasGivenTheSuccessorOfItsFileWritesToThat) {
  const TFSInfo::Ptr hit = Hit("a");
  hit->InitializeIfQueryHit();
  File("saved");
  std::filesystem::rename(At("saved"), At("a"));
  hit->SetPwItemRef(Metadata("a")->PwItem().get());
  ASSERT_EQ(PutTags(hit, Tags({"Work\n6"}), 6), kStatusOK);
  EXPECT_EQ(hit->GetObjectIdentifier(), Record("a")->GetObjectIdentifier());
}

}  // namespace
