#include "fsinfo/metadata/MetadataTest.h"
#include "fsinfo/metadata/QueryHits.h"
#include "platform/lists/SharedFileList.h"
#include "tests/FakeHelper.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

constexpr int16_t kGreen = 2;
constexpr int16_t kRed = 6;

// What the searches and the helper were told.
auto& gNotices = *new std::vector<std::pair<int16_t, PwItemRef>>;
auto& gHelperCalls = *new std::vector<std::string>;

class RecordingHelper final : public FakeHelper {
  int32_t Connect() override { return Note("connect"); }
  int32_t SetLabel(QkURLRef, const TString& path, int16_t label) override {
    return Note(path.Str() + " " + std::to_string(label));
  }

  static int32_t Note(std::string call) {
    gHelperCalls.push_back(std::move(call));
    return kStatusOK;
  }
};

class LabelsTest : public MetadataTest {
 protected:
  LabelsTest() {
    gHitChangeHandler = [](const TPropertyReference& value, Property code, PwItemRef item) {
      EXPECT_EQ(code, prLabel);
      gNotices.emplace_back(value.As<int16_t>(-1).value, item);
    };
  }
  ~LabelsTest() override {
    gHitChangeHandler = nullptr;
    gHelperMaker = nullptr;
    gNotices.clear();
    gHelperCalls.clear();
  }

  static TFSInfo::Ptr ListedTag(QkStringRef name) {
    const auto list = XjSharedFileListCreate(kXjSharedFileListWayfenProjectsItems);
    const auto item = XjSharedFileListInsertItemURL(
        list.get(), nullptr, name, ZvURL::withString("x-corvell-wayfentag:"_qk).get(), nullptr);
    return std::make_shared<TFSInfo>(FSInfoVirtualType::Tag, item.get());
  }

  const TFSInfo::Ptr fRecord = FileRecord("a");
};

TEST_F(LabelsTest, EveryKindOfRecordOfAFileReadsItsLabel) {
  ASSERT_EQ(Put(fRecord, prLabel, kRed), kStatusOK);
  EXPECT_THAT(gNotices, ElementsAre(Pair(kRed, fRecord->CachedPwItem().get())));
  EXPECT_EQ(ValueOf<int16_t>(Record("a"), prLabel), kRed);
  EXPECT_EQ(ValueOf<int16_t>(Hit("a"), prLabel), kRed);
  EXPECT_THAT(Get<int16_t>(NeverFetched("a"), prLabel), Pair(kRed, kStatusNotFetched));
}

TEST_F(LabelsTest, TheLabelThatAnItemHasAlreadyIsNoChange) {
  EXPECT_EQ(Put(fRecord, prLabel, int16_t{0}), kStatusOK);
  EXPECT_THAT(gNotices, IsEmpty());
  EXPECT_EQ(Put(fRecord, prLabel, TString("red")), kStatusWrongType);
}

TEST_F(LabelsTest, ALabelLeavesTheOtherLegacyBytesAlone) {
  ASSERT_EQ(Record("a")->SetType("TEXT"_4cc), kStatusOK);
  ASSERT_EQ(Put(fRecord, prLabel, kRed), kStatusOK);

  SetMode("a", 0200);  // the bytes can be written, but not read
  EXPECT_EQ(Put(fRecord, prLabel, kGreen), kStatusAccessDenied);
  SetMode("a", 0600);
  EXPECT_EQ(Record("a")->GetType(), "TEXT"_4cc);
  EXPECT_EQ(Record("a")->GetLabel(), kRed);
}

TEST_F(LabelsTest, AHitLabelsItsFileAndTellsTheSearchesOnce) {
  const TFSInfo::Ptr hit = Hit("a");
  ASSERT_EQ(Put(hit, prLabel, kGreen), kStatusOK);
  EXPECT_EQ(Record("a")->GetLabel(), kGreen);
  EXPECT_THAT(gNotices, ElementsAre(Pair(kGreen, hit->CachedPwItem().get())));
}

TEST_F(LabelsTest, AHitWhoseQueryDeliveredNoLabelHasNone) {
  const TFSInfo::Ptr hit = Hit("a");
  hit->MetadataRecord()->SetAttributeValue(_kPwItemWayfenLabel, nullptr);
  EXPECT_EQ(hit->GetLabel(), 0);
  hit->SetPwItemLabel(kRed);
  EXPECT_EQ(hit->GetLabel(), kRed);
}

TEST_F(LabelsTest, ARefusalGoesToTheHelperOnlyWhenThatIsAllowed) {
  SetMode("a", 0);
  EXPECT_EQ(Put(fRecord, prLabel, kRed, kMayInteract), kStatusAccessDenied);
  gHelperMaker = [](bool) -> std::unique_ptr<IHelper> {
    return std::make_unique<RecordingHelper>();
  };
  EXPECT_EQ(Put(fRecord, prLabel, kRed), kStatusAccessDenied);
  EXPECT_EQ(Put(fRecord, prLabel, kRed, kMayInteract), kStatusOK);
  EXPECT_THAT(gHelperCalls, ElementsAre("connect", At("a") + " 6"));
}

TEST_F(LabelsTest, ADiscoveredTagNamedAfterAColourHasThatColour) {
  EXPECT_EQ(TFSInfo("gREEN", /*count=*/1, kRed).GetLabel(), kGreen);
  const auto tag = std::make_shared<TFSInfo>("Work", /*count=*/1, kRed);
  EXPECT_EQ(tag->GetLabel(), kRed);
  EXPECT_EQ(Put(tag, prLabel, kGreen), kStatusNoProperty);
}

TEST_F(LabelsTest, AListedTagKeepsItsLabelInItsList) {
  const TFSInfo::Ptr tag = ListedTag("Green"_qk);
  EXPECT_EQ(tag->GetLabel(), 0);
  ASSERT_EQ(Put(tag, prLabel, kRed), kStatusOK);
  EXPECT_EQ(tag->GetLabel(), kRed);
  EXPECT_FALSE(tag->IsLabelTagNode());
  ASSERT_EQ(Put(tag, prLabel, kGreen), kStatusOK);
  EXPECT_TRUE(tag->IsLabelTagNode());
}

TEST_F(LabelsTest, ALabelCanBeTakenBackThroughTheSameRecord) {
  ASSERT_EQ(Put(fRecord, prLabel, kRed), kStatusOK);
  ASSERT_EQ(Put(fRecord, prLabel, int16_t{0}), kStatusOK);
  EXPECT_EQ(Record("a")->GetLabel(), 0);
}

}  // namespace
