#include "fsinfo/types/Types.h"

#include "fsinfo/RecordTest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/items/Placeholder.h"

namespace {

using Answer = std::pair<TString, int32_t>;

class TypesTest : public RecordTest {
 protected:
  static TString KindOf(QkStringRef identifier) {
    return ZbType::typeWithIdentifier(identifier)->localizedDescription();
  }
  static Answer Guess(const TFSInfo::Ptr& record, Property code) {
    return Get<TString>(record, code, kOnlyWhatIsKnown);
  }
};

TEST_F(TypesTest, AGuessComesFromTheWholeName) {
  const auto record = FileRecord("old.tar.gz");
  EXPECT_EQ(Guess(record, prTypeIdentifier),
            Answer("application/x-compressed-tar", kStatusNotFetched));
  EXPECT_EQ(Guess(record, prKindWithoutPlatform),
            Answer(KindOf("application/x-compressed-tar"_qk), kStatusNotFetched));
  EXPECT_EQ(Guess(record, prTypeIdentifier).second, kStatusOK);

  Folder("folder");
  EXPECT_EQ(Guess(NeverFetched("folder"), prTypeIdentifier),
            Answer("inode/directory", kStatusNotFetched));
}

TEST_F(TypesTest, WithoutAnExtensionThereIsNoGuess) {
  const auto record = FileRecord("paper", "%PDF-1.4");
  EXPECT_EQ(Guess(record, prTypeIdentifier), Answer("", kStatusPending));
  EXPECT_EQ(Guess(record, prKindWithoutPlatform), Answer("", kStatusPending));
  EXPECT_FALSE(ZbTypeFromSuffix("", /*isContainer=*/true, /*isPackage=*/true));
}

TEST_F(TypesTest, AFetchReplacesAGuessButNoGuessAFetchedValue) {
  const auto record = FileRecord("paper.nobodys", "%PDF-1.4");
  EXPECT_EQ(Guess(record, prKindWithoutPlatform),
            Answer(ZbTypeData()->localizedDescription(), kStatusNotFetched));
  EXPECT_EQ(Guess(record, prTypeIdentifier).second, kStatusNotFetched);

  EXPECT_EQ(ValueOf<TString>(record, prTypeIdentifier), "application/pdf");
  EXPECT_EQ(ValueOf<TString>(record, prKindWithoutPlatform), KindOf("application/pdf"_qk));
  EXPECT_FALSE(record->SetZbType(ZbTypeItem(), /*provisional=*/true));
  EXPECT_FALSE(record->SetLocalizedTypeDescription("guess", /*provisional=*/true));
  EXPECT_EQ(Guess(record, prTypeIdentifier), Answer("application/pdf", kStatusOK));
}

TEST_F(TypesTest, ARefreshReadsTheItemAgainAndTellsAChange) {
  const auto record = FileRecord("paper", "%PDF-1.4");
  EXPECT_EQ(ValueOf<TString>(record, prTypeIdentifier), "application/pdf");
  EXPECT_FALSE(record->RefreshZbTypeProperty(kQkURLTypeIdentifierKey));

  File("paper", "some words");
  EXPECT_TRUE(record->RefreshZbTypeProperty(ZvURLContentTypeKey));
  EXPECT_TRUE(record->RefreshZbTypeProperty(kQkURLLocalizedTypeDescriptionKey));
  EXPECT_EQ(ValueOf<TString>(record, prTypeIdentifier), "text/plain");
  EXPECT_EQ(ValueOf<TString>(record, prKindWithoutPlatform), KindOf("text/plain"_qk));
}

TEST_F(TypesTest, APlaceholderHasTheTypeOfTheItemThatItStandsFor) {
  const auto record = FileRecord(".photo.png" + kPlaceholderSuffix->description(), "some words");
  record->Set(RecordFlag::kPlaceholder);
  EXPECT_EQ(ValueOf<TString>(record, prTypeIdentifier), "image/png");
  EXPECT_EQ(ValueOf<TString>(record, prKindWithoutPlatform), KindOf("image/png"_qk));
}

TEST_F(TypesTest, AHitAnswersFromItsMetadata) {
  File("photo.png");
  const auto hit = std::make_shared<TFSInfo>(
      TPwItemRecord::Make(PwItemCreateWithURL(URL("photo.png").get()).get()));
  EXPECT_EQ(ValueOf<TString>(hit, prTypeIdentifier), "image/png");
  EXPECT_EQ(ValueOf<TString>(hit, prKindWithoutPlatform), KindOf("image/png"_qk));
}

TEST_F(TypesTest, VirtualContainersAreGenericItemsOrNothing) {
  const struct {
    FSInfoVirtualType kind;
    const ZbType* type;
    const char* text;
  } cases[] = {{FSInfoVirtualType::Computer, nullptr, ""},
               {FSInfoVirtualType::AllTags, ZbTypeItem(), "Unknown"},
               {FSInfoVirtualType::MediaDevices, nullptr, "Unknown"}};
  for (const auto& [kind, type, text] : cases) {
    const auto record = std::make_shared<TFSInfo>(kind);
    EXPECT_EQ(ValueOf<TRef<ZvObject*>>(record, prZbType).get(), type);
    EXPECT_EQ(ValueOf<TString>(record, prKindWithoutPlatform), text);
  }
}

}  // namespace
