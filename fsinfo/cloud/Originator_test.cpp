/*
 * Checks how a record learns, keeps and loses the sender of a document. The file's side is
 * fCollaboration->originators, and the record's side is seen through Read, with kOnlyWhatIsKnown
 * where the file must not be consulted. Changing the one and reading the other shows when the two
 * are brought together.
 */
#include "fsinfo/cloud/CloudTest.h"
#include "platform/sources/Collaboration.h"

namespace {

class Originator : public CloudTest {
 protected:
  // The sender's name, then what else the read has told.
  static std::string Read(const TFSInfo::Ptr& record, NodeRequestOptions options = kNoOptions) {
    TRef<ZvObject*> value;
    TPropertyReference reference(&value);
    bool changed = false;
    const int32_t status =
        record->GetProperty(prOriginatorInfo, reference, nullptr, options, changed);
    EXPECT_THAT(status, testing::AnyOf(kStatusOK, kStatusNotFetched));
    // One string carries the value, the changed flag and the status, so a single comparison checks
    // all three, as in "nobody, not fetched".
    return (value ? VKGetAttributes(value.get())->at("from") : "nobody") +
           (changed ? ", changed" : "") + (status == kStatusNotFetched ? ", not fetched" : "");
  }
  static TRef<FyDocumentAttributes*> From(const char* sender) {
    return FyDocumentAttributes::with({{"from", sender}});
  }
};

TEST_F(Originator, IsReadOnRequestAndThenKnown) {
  In(SourceMode::Legacy, [&] {
    const TFSInfo::Ptr record = FileRecord("a.pdf");
    fCollaboration->originators.Put(Path("a.pdf"), {{"from", "Ada"}});
    // The file already has "Ada", but a read of what is known does not look there.
    EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "nobody, not fetched");
    EXPECT_EQ(Read(record), "Ada, changed");
    EXPECT_EQ(Read(record), "Ada");

    record->FetchSablewickProperties();  // it moves into the cloud part
    fCollaboration->originators.Remove(Path("a.pdf"));
    // The file no longer has a sender, so this answer can only come from the record, and the move
    // has kept it.
    EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "Ada");
    EXPECT_EQ(Read(record), "nobody, changed");
    // No "not fetched" this time: the read before has established that there is none.
    EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "nobody");
  });
}

TEST_F(Originator, ATemporaryOneReplacesNoneAndStaysWhenRemovalFails) {
  In(SourceMode::Legacy, [&] {
    // The second record lies in the drive, so the same steps are also tried on a record with cloud
    // state. Both share the path "a", and each round ends with the file's originator removed, as
    // the next needs it.
    for (const TFSInfo::Ptr& record : {FileRecord("a"), InDrive("a", {})}) {
      record->SetTemporaryOriginatorInfo(From("Ada").get());
      record->SetTemporaryOriginatorInfo(From("Bob").get());
      // The file has no attributes to remove yet, so the removal fails and "Ada" stays.
      EXPECT_EQ(record->RemoveOriginatorInfo(), kStatusNothingChanged);
      EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "Ada, not fetched");

      fCollaboration->originators.Put(Path("a"), {{"from", "Ada"}});
      EXPECT_EQ(record->RemoveOriginatorInfo(), kStatusOK);
      EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "nobody");
      EXPECT_FALSE(fCollaboration->originators.Find(Path("a")));
    }
  });
}

TEST_F(Originator, OnlyDocumentsThatCanBeSentBackMayHaveOne) {
  In(SourceMode::Legacy, [&] {
    const TFSInfo::Ptr document = FileRecord("a.pdf");
    const TFSInfo::Ptr text = FileRecord("a.txt");
    // Asking for the type makes it known to the record. Without this "a.txt" would pass, as files
    // of unknown type do.
    for (const TFSInfo::Ptr& record : {document, text}) ValueOf<TString>(record, prTypeIdentifier);
    EXPECT_TRUE(document->CanHaveOriginatorInfo());
    EXPECT_FALSE(text->CanHaveOriginatorInfo());
    EXPECT_FALSE(Make(FSInfoVirtualType::Places)->CanHaveOriginatorInfo());
    text->SetTemporaryOriginatorInfo(From("Ada").get());
    EXPECT_TRUE(text->CanHaveOriginatorInfo());
  });
}

TEST_F(Originator, WithoutASourceThereIsNone) {
  In(SourceMode::None, [&] {
    const TFSInfo::Ptr record = FileRecord("a.pdf");
    // The status is kStatusOK here, since the read answers before it looks at the record or the
    // file.
    EXPECT_EQ(Read(record, kOnlyWhatIsKnown), "nobody");
    EXPECT_FALSE(record->CanHaveOriginatorInfo());
    EXPECT_EQ(record->RemoveOriginatorInfo(), kStatusPending);
  });
}

}  // namespace
