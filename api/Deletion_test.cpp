/*
 * Tests the deletion functions on real files in the test's own folder and home: by node, by URL,
 * in lists, and for an application with its container. The cleaning of trashes is tested with a
 * fake helper instead, which gHelperMaker supplies and which records the folders it is given.
 */
#include "tamsket/Deletion.h"

#include "api/ClientTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/formats/PropertyList.h"
#include "tests/FakeHelper.h"
#include "tests/RunningProgram.h"

namespace {

using testing::ElementsAre;

class Deletion : public ClientTest {
 protected:
  // gHelperMaker is global; without this a helper set by one test would still serve the next.
  ~Deletion() override { gHelperMaker = nullptr; }

  // 0 without an error.
  static int64_t CodeOf(QkErrorRef error) {
    // Takes over the client's reference, so each error is released here. Without an error the code
    // reads as 0, which is why callers can compare with kStatusOK.
    const TAutoRef held(error);
    EXPECT_TRUE(!held || QkEqual(QkErrorGetDomain(error), "ZvOSStatusErrorDomain"_qk));
    return QkErrorGetCode(error);
  }
  int64_t Delete(const std::vector<std::string>& names) const {
    std::vector<TRef<ZvObject*>> urls;
    for (const std::string& name : names) urls.push_back(URL(name)->copy());
    return CodeOf(VK_DeleteItemsDeep(ZvArray::with(std::move(urls)).get(), /*deleteLocked=*/false,
                                     /*deleteBusy=*/false));
  }
};

TEST_F(Deletion, ANodeLeavesWithItsItem) {
  File("folder/a");
  const TRef<NodeRef> folder = Handle("folder");
  EXPECT_EQ(DeleteNode(folder.get()), kStatusOK);
  EXPECT_FALSE(Has("folder"));
  // The handle is still held, but its item is gone, so a second deletion finds nothing.
  EXPECT_EQ(DeleteNode(folder.get()), kStatusNoItem);
  EXPECT_EQ(DeleteNode(Lend(TGlobalNodes::HomeNode())), kStatusSystemRestricted);
}

TEST_F(Deletion, SparesWhatIsLockedUnlessAsked) {
  File("folder/a");
  Lock("folder/a");
  EXPECT_EQ(CodeOf(VK_DeleteItem(URL("folder/a").get())), kStatusItemLocked);
  // Asked for the locked file itself, the function names the lock. Asked for the folder around it,
  // it only tells that the folder was not deleted.
  EXPECT_EQ(CodeOf(VK_DeleteItem(URL("folder").get())), kStatusNotDeleted);
  EXPECT_TRUE(Has("folder/a"));
  EXPECT_EQ(CodeOf(VK_DeleteItemDeep(URL("folder").get(), /*deleteLocked=*/true,
                                     /*deleteBusy=*/false)),
            kStatusOK);
  EXPECT_FALSE(Has("folder"));
  EXPECT_NE(CodeOf(VK_DeleteItem(nullptr)), kStatusOK);
}

TEST_F(Deletion, OfSeveralItemsEndsAtTheFirstFailure) {
  File("a");
  File("c");
  // "b" was never made: "a" is deleted, "b" ends the list with kStatusNotFound, and "c" is not
  // reached.
  EXPECT_EQ(Delete({"a", "b", "c"}), kStatusNotFound);
  EXPECT_FALSE(Has("a"));
  EXPECT_TRUE(Has("c"));
  EXPECT_EQ(Delete({"c"}), kStatusOK);
  EXPECT_NE(CodeOf(VK_DeleteItemsDeep(nullptr, false, false)), kStatusOK);
}

TEST_F(Deletion, AnApplicationThatStaysKeepsItsData) {
  // The data of such an application lie in the container of its host. With the identifiers "host"
  // and "own" that is the path in data below.
  const auto information = ZvDictionary::with({
      {"XjTemplateApplication"_qk, kQkBooleanTrue},
      {"XjTemplateApplicationParameters"_qk,
       ZvDictionary::with({{"QkBundleIdentifier"_qk, "host"_qk}})},
      {"QkBundleIdentifier"_qk, "own"_qk},
  });
  const TRef<ZvData*> list = QkPropertyListWrite(information.get(), QkPropertyListFormat::XML);
  File("a.app/Contents/Info.plist", {list->bytes().begin(), list->bytes().end()});
  const std::string data = "Library/Containers/host/Data/Library/Containers/own";
  File(fHome.Path(data + "/file"));

  {
    const RunningProgram program(At("a.app"));
    // Where the folder does not allow programs to run, the case cannot be set up and the test is
    // skipped.
    if (!program.IsRunning()) GTEST_SKIP() << "no program may run from " << Path();
    // The failed deletion must leave the data. The program ends with this block, so that the next
    // attempt succeeds and takes them along.
    EXPECT_EQ(Delete({"a.app"}), kStatusApplicationRuns);
    EXPECT_TRUE(fHome.Has(data + "/file"));
  }
  EXPECT_EQ(Delete({"a.app"}), kStatusOK);
  EXPECT_FALSE(fHome.Has(data));
}

// Outlives the helper, which the tested function destroys before it returns. Never deleted, so it
// has no destructor to run at exit.
std::vector<std::string>& gCleaned = *new std::vector<std::string>;

struct CleaningHelper : FakeHelper {
  int32_t RemoveTrashItemsOlderThanDate(const TString& trash, QkAbsoluteTime date) override {
    EXPECT_EQ(date, 5);
    gCleaned.push_back(trash.Str());
    // Only the first call fails, as the list has one entry then; the second folder succeeds.
    return gCleaned.size() == 1 ? kStatusIOError : kStatusOK;
  }
};

TEST_F(Deletion, TheHelperCleansAllTrashesAndTellsOfAFailure) {
  const TRef<NodeRef> a = FolderHandle("a");
  const TRef<NodeRef> b = FolderHandle("b");
  // Null and the virtual node of places are to be skipped, which leaves "a" and "b" for the
  // helper.
  const NodeRef folders[] = {nullptr, a.get(), Lend(TGlobalNodes::PlacesNode()), b.get()};
  const auto clean = [&](const NodeRef* handles) {
    return NodeRemoveTrashItemsOlderThanDate(std::size(folders), handles, /*date=*/5);
  };
  // Without a maker there is no helper, and the function must say so before it looks at any
  // folder.
  gHelperMaker = nullptr;
  EXPECT_EQ(clean(folders), kStatusAccessDenied);
  gHelperMaker = [](bool) -> std::unique_ptr<IHelper> {
    return std::make_unique<CleaningHelper>();
  };
  EXPECT_EQ(clean(nullptr), kStatusNoValue);
  EXPECT_EQ(clean(folders), kStatusIOError);
  // "b" is cleaned although "a" failed.
  EXPECT_THAT(gCleaned, ElementsAre(At("a"), At("b")));
}

}  // namespace
