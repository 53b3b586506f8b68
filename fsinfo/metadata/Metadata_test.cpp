#include "fsinfo/metadata/MetadataTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class RecordMetadataTest : public MetadataTest {
 protected:
  // What a synchronisation with this fresh record would report.
  PropertySet ChangesIn(const TFSInfo::Ptr& fresh) {
    fresh->FetchMetadataOf(*fRecord);
    PropertySet changed;
    fRecord->SynchronizeQueryProperties(*fresh, changed);
    return changed;
  }

  const TFSInfo::Ptr fRecord = FileRecord("a.txt", "hello");
};

TEST_F(RecordMetadataTest, TheItemIsAttachedByTheFirstReadThatMayUseTheDisk) {
  EXPECT_EQ(fRecord->CopyPwAttribute(_kPwItemFileName, kOnlyWhatIsKnown).error, kStatusPending);
  EXPECT_EQ(Get<int16_t>(fRecord, prItemGroupID).second, kStatusNoProperty);
  EXPECT_THAT(fRecord->CopyPwAttribute(_kPwItemFileName, kNoOptions).value, IsObject("a.txt"_qk));
  EXPECT_EQ(ValueOf<int16_t>(fRecord, prItemGroupID), -1);
  fRecord->MetadataRecord()->SetAttributeValue(kPwQueryResultMenuRelevance, ZvNumber::with(9));
  EXPECT_EQ(ValueOf<int64_t>(fRecord, prPwSortIdentifier), 9);

  fRecord->SetPwItemRef(nullptr);
  EXPECT_FALSE(fRecord->MetadataRecord());
}

TEST_F(RecordMetadataTest, ARecordWithoutAFileHasNoAttributes) {
  const TFSInfo tag("Work", /*count=*/0, /*label=*/0);
  const TRef<ZvArray*> names = ZvArray::with({kPwItemKind});
  EXPECT_EQ(tag.CopyPwAttributes(names.get(), kNoOptions).error, kStatusNoProperty);
  EXPECT_EQ(tag.CopyPwAttributesAsArray(names.get(), kNoOptions).error, kStatusNoProperty);
  EXPECT_FALSE(tag.CopyPwAttributes(kPwAttributeDisplayValues));
}

TEST_F(RecordMetadataTest, DisplayValuesComeWithTheirNamesAndTheirSelector) {
  const TRef<QkDictionaryRef> values = fRecord->CopyPwAttributes(kPwAttributeDisplayValues);
  ASSERT_TRUE(values);
  EXPECT_TRUE(QkEqual(values->objectForKey(kPwItemLogicalSize), ZvNumber::with(5).get()));
  EXPECT_TRUE(QkEqual(values->objectForKey("VKAttributesKey"_qk), kPwAttributeDisplayValues));
  const auto names = dynamic_cast<QkArrayRef>(values->objectForKey("VKAttributesArray"_qk));
  EXPECT_TRUE(names && names->containsObject(kPwItemLogicalSize));
  EXPECT_FALSE(fRecord->CopyPwAttributes("no selector"));
}

TEST_F(RecordMetadataTest, OnlyTheCommentIsMirrored) {
  EXPECT_EQ(fRecord->SetPwAttributeIfAppropriate(prWayfenComment, "note"_qk), kStatusOK);
  EXPECT_EQ(fRecord->SetPwAttributeIfAppropriate(prName, "other"_qk), kStatusOK);
  EXPECT_THAT(Stored("a.txt", kPwItemWayfenComment), IsObject("note"_qk));
  EXPECT_EQ(fRecord->SetPwAttributeIfAppropriate(prWayfenComment, nullptr), kStatusOK);
  EXPECT_FALSE(Stored("a.txt", kPwItemWayfenComment));
}

TEST_F(RecordMetadataTest, AFreshRecordReadsAgainWhatTheOlderOneHad) {
  fRecord->CopyPwAttribute(kPwItemLogicalSize, kNoOptions);
  EXPECT_THAT(ChangesIn(Listed("a.txt")), IsEmpty());
  File("a.txt", "longer now");
  EXPECT_THAT(ChangesIn(Listed("a.txt")), ElementsAre(prLogicalSize));
}

TEST_F(RecordMetadataTest, AMovedFileKeepsItsItemAndAReplacedOneDoesNot) {
  const TRef<PwItemRef> item = fRecord->GetPwItemRef();
  Folder("elsewhere");
  std::filesystem::rename(At("a.txt"), At("elsewhere/b.txt"));
  const TFSInfo::Ptr moved = Listed("elsewhere/b.txt");
  moved->FetchMetadataOf(*fRecord);
  EXPECT_EQ(moved->CachedPwItem().get(), item.get());
  EXPECT_THAT(moved->CopyPwAttribute(_kPwItemFileName, kNoOptions).value, IsObject("b.txt"_qk));

  const TFSInfo::Ptr successor = FileRecord("a.txt");
  successor->FetchMetadataOf(*fRecord);
  ASSERT_TRUE(successor->CachedPwItem());
  EXPECT_NE(successor->CachedPwItem().get(), item.get());
}

TEST_F(RecordMetadataTest, AFileThatVanishesMeanwhileReportsNoChange) {
  fRecord->CopyPwAttribute(kPwItemLogicalSize, kNoOptions);
  const TFSInfo::Ptr fresh = Listed("a.txt");
  std::filesystem::remove(At("a.txt"));
  EXPECT_THAT(ChangesIn(fresh), IsEmpty());
  EXPECT_EQ(fresh->MetadataRecord()->GetOrFetchInt64Attribute(kPwItemLogicalSize), 5);
}

}  // namespace
