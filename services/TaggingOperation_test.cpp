#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "services/ClientOperationTest.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TaggingOperationTest : public ClientOperationTest {
 protected:
  TaggingOperationTest() {
    const TRef<ZvArray*> tags =
        ZvArray::with({as_zv(TagEncoding::CreateTagDictionary("Work"_qk, nullptr))});
    const TRef<QkArrayRef> tagsAndLabel = ZvArray::with({tags, ZvNumber::with(kRed)});
    (*fTags.fMap)[prWayfenTagAttrsLabel] = TPropertyValue(tagsAndLabel);
  }
  void Tag(const TNodePtr& node) {
    Add(node, kOperationTag).properties = ToNodePropertyListRef(&fTags);
  }

  static constexpr int16_t kRed = 6;
  PropertyList fTags;
};

TEST_F(TaggingOperationTest, WritesWhatTheUserMayWithoutAHelper) {
  Tag(FileNode("a"));
  Tag(FileNode("b"));
  ScriptedHelper helper(kSucceed);
  Start({.kind = kTagItems});
  for (const char* name : {"a", "b"}) {
    EXPECT_EQ(RecordTest::Record(name)->GetLabel(), kRed);
    EXPECT_EQ(RecordTest::Record(name)->CopyTagsAndAttributes(/*fetch=*/true)->count(), 1u);
  }
  EXPECT_EQ(fRecords[1].completedOperation, kOperationTag);
  EXPECT_THAT(fReports, ElementsAre("completed"));
  EXPECT_THAT(helper.Received(), IsEmpty());
}

TEST_F(TaggingOperationTest, LeavesTheRestToTheHelper) {
  Tag(FileNode("a"));
  SetMode("a", 0400);
  int32_t status = kStatusOK;
  ScriptedHelper helper([&](const VrelMessage& request, VrelMessage&) {
    EXPECT_EQ(request.get(kRequest), kSetTags);
    EXPECT_EQ(request.get(kSourcePath), At("a"));
    EXPECT_EQ(request.get(kLabel), static_cast<uint64_t>(kRed));
    EXPECT_EQ(request.get(kTags).size(), 1u);
    EXPECT_TRUE(request.get(kNeedsAuthentication));
    return status;
  });
  Start({.kind = kTagItems});
  EXPECT_THAT(fReports, ElementsAre("completed"));
  status = kStatusCancelled;
  Start({.kind = kTagItems});
  EXPECT_THAT(fReports, ElementsAre("completed"));
  EXPECT_EQ(fRecords[0].completedOperation, kOperationNone);
}

}  // namespace
