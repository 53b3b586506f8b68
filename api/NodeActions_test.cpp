#include <unistd.h>

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/files/FileSecurity.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Node.h"

namespace {

int16_t ByLength(size_t length1, const uint16_t*, size_t length2, const uint16_t*) {
  return static_cast<int16_t>(length1 - length2);
}
int16_t ByValue(int64_t a, int64_t b) {
  return a < b ? -1 : a > b;
}

class NodeActionsTest : public ClientTest {
 protected:
  using Compared = std::pair<int16_t, VKStatus>;

  static Compared Strings(const TRef<NodeRef>& a, const TRef<NodeRef>& b, Property code,
                          NodeStringCollation collation = ByLength) {
    VKStatus status = 1;
    const int16_t order = _NodeStringCompareWithError(a.get(), b.get(), code, collation, &status);
    EXPECT_EQ(NodeStringCompare(a.get(), b.get(), code, collation), order);
    return {order, status};
  }
  static Compared Numbers(const TRef<NodeRef>& a, const TRef<NodeRef>& b, Property code) {
    VKStatus status = 1;
    const int16_t order = _NodeNumberCompareWithError(a.get(), b.get(), code, ByValue, &status);
    EXPECT_EQ(NodeNumberCompare(a.get(), b.get(), code, ByValue), order);
    return {order, status};
  }

  VKStatus MakeAlias(const std::string& name, NodeUniqueNameCallback uniqueName = nullptr) const {
    return _NodeCreateBookmarkFile(URL("target").get(), URL("folder").get(), Text(name).Held(),
                                   uniqueName);
  }
};

TEST_F(NodeActionsTest, ARemovedNodeIsStillOrderedByItsName) {
  const TRef<NodeRef> removed = RemovedHandle("abc");
  const TRef<NodeRef> live = FileHandle("a", "text");
  const TRef<NodeRef> list = HandleOf(TGlobalNodes::PlacesNode());
  EXPECT_EQ(Strings(removed, live, prName), Compared(2, kStatusOK));
  EXPECT_EQ(Numbers(live, Handle(), prLogicalSize).second, kStatusOK);
  EXPECT_EQ(Numbers(removed, live, prLogicalSize), Compared(0, kStatusNoValue));
  EXPECT_EQ(Strings(removed, live, prKind), Compared(0, kStatusNoValue));
  EXPECT_EQ(Strings(live, list, prName), Compared(0, kStatusNoValue));
  EXPECT_EQ(Strings(live, nullptr, prName), Compared(0, kStatusNoValue));
  EXPECT_EQ(Strings(live, removed, prName, nullptr), Compared(0, kStatusNoValue));
}

TEST_F(NodeActionsTest, SynchronisingReadsTheFolderAgain) {
  const TRef<NodeRef> folder = Handle();
  Children(NodeOf(folder));
  File("new");
  EXPECT_EQ(NodeSynchronize(folder.get(), nullptr, kSyncWithoutChildren), kStatusOK);
  EXPECT_EQ(NodeOf(folder)->GetChildrenCount(), 0);
  EXPECT_EQ(NodeSynchronize(folder.get(), nullptr, kNoOptions), kStatusOK);
  EXPECT_EQ(NodeOf(folder)->GetChildrenCount(), 1);
  EXPECT_EQ(NodeSynchronize(nullptr, nullptr, kNoOptions), kStatusNoItem);

  const TRef<NodeRef> file = Handle("new");
  Write("new", "12345");
  _NodeSyncSync(file.get());
  EXPECT_EQ(NodeOf(file)->GetFSInfo()->GetLogicalSize(), 5);
  Write("new", "123");
  NodeSync(file.get());
  Settle();
  EXPECT_EQ(NodeOf(file)->GetFSInfo()->GetLogicalSize(), 3);
}

TEST_F(NodeActionsTest, TellsTheOwnerAndThePermissions) {
  File("file");
  SetMode("file", 0640);
  const TRef<NodeRef> file = Handle("file");
  FSPermissionInfo info = {};
  info.access = 9;
  ASSERT_EQ(NodeCopyPermissionInfo(file.get(), &info, nullptr, kNoOptions), kStatusOK);
  const TAutoRef security(info.security);
  EXPECT_EQ(info.owner, geteuid());
  EXPECT_EQ(info.mode, 0640);
  EXPECT_EQ(info.access, 0);
  EXPECT_EQ(security->mode, 0640);

  EXPECT_EQ(NodeCopyPermissionInfo(file.get(), nullptr, nullptr, kNoOptions), kStatusNoValue);
  EXPECT_EQ(NodeCopyPermissionInfo(nullptr, &info, nullptr, kNoOptions), kStatusNoItem);
}

TEST_F(NodeActionsTest, MapsUsersAndGroupsByNameNumberAndIdentifier) {
  const TRef<NodeRef> node = Handle();
  for (const bool isGroup : {false, true}) {
    QkStringRef name = nullptr;
    ASSERT_EQ(NodeCopyUserOrGroupIDToName(node.get(), isGroup, 0, &name), kStatusOK);
    EXPECT_TRUE(QkEqual(name, "root"_qk));
    uint32_t id = 7;
    EXPECT_EQ(NodeMapNameToUserOrGroupID(node.get(), isGroup, name, &id), kStatusOK);
    EXPECT_EQ(id, 0u);

    QkUUIDRef uuid = nullptr;
    ASSERT_EQ(NodeMapNameToUserOrGroupUUID(node.get(), isGroup, name, &uuid), kStatusOK);
    QkRelease(name);
    EXPECT_EQ(NodeCopyUserOrGroupUUIDToName(node.get(), isGroup, uuid, &name), kStatusOK);
    EXPECT_TRUE(QkEqual(name, "root"_qk));
    QkRelease(name);
    EXPECT_EQ(NodeCopyUserOrGroupUUIDToName(node.get(), !isGroup, uuid, &name), kStatusNotFound);
    EXPECT_EQ(name, nullptr);
    QkRelease(uuid);
  }
  uint32_t id = 7;
  EXPECT_EQ(NodeMapNameToUserOrGroupID(node.get(), false, nullptr, &id), kStatusNotFound);
  EXPECT_EQ(NodeMapNameToUserOrGroupID(nullptr, false, "root"_qk, &id), kStatusNoItem);
  EXPECT_EQ(NodeMapNameToUserOrGroupID(node.get(), false, "root"_qk, nullptr), kStatusNoValue);
}

TEST_F(NodeActionsTest, AClippingGivesItsDataAndItsType) {
  const TRef<ZvDictionary*> clipping =
      ZvDictionary::with({{DataOf("TXET").get(), DataOf("words")}});
  ASSERT_EQ(FileRecord("note.textClipping")->AddClippingData(clipping.get()), kStatusOK);
  uint32_t type = 7;
  QkDictionaryRef data = nullptr;
  ASSERT_EQ(NodeCopyClippingData(Handle("note.textClipping").get(), &type, &data, nullptr),
            kStatusOK);
  EXPECT_TRUE(QkEqual(data, clipping.get()));
  QkRelease(data);
  EXPECT_EQ(NodeCopyClippingData(FileHandle("file").get(), &type, &data, nullptr),
            kStatusNotClipping);
  EXPECT_EQ(data, nullptr);
  EXPECT_EQ(NodeCopyClippingData(Handle().get(), &type, nullptr, nullptr), kStatusNoValue);
}

TEST_F(NodeActionsTest, MakesAnAliasUnderANameThatTheClientFinds) {
  File("target");
  Folder("folder");
  EXPECT_EQ(MakeAlias("alias.x"), kStatusOK);
  TNodePtr target;
  EXPECT_EQ(Node("folder/alias.x")->FollowAlias(target, nullptr, kNoOptions), kStatusOK);
  EXPECT_EQ(target, Node("target"));
  EXPECT_EQ(MakeAlias("alias.x"), kStatusExists);

  // "alias.x1", "alias.x11" and so on; the text that the record holds at first is the wanted name.
  const NodeUniqueNameCallback addOne = [](const BrindaUniStr255* current,
                                           const BrindaUniStr255* suffix, NodeNameSyntaxHint hint,
                                           BrindaUniStr255* next) -> VKStatus {
    EXPECT_EQ(TString(*suffix), ".x");
    EXPECT_EQ(TString(*next), "alias.x");
    EXPECT_EQ(hint.maximumLength, 255u);
    *next = *current;
    next->unicode[next->length++] = '1';
    return kStatusOK;
  };
  for (const char* name : {"folder/alias.x1", "folder/alias.x11"}) {
    EXPECT_EQ(MakeAlias("alias.x", addOne), kStatusOK);
    EXPECT_TRUE(std::filesystem::exists(At(name)));
  }
  const NodeUniqueNameCallback giveUp = [](auto, auto, auto, auto) { return kStatusCancelled; };
  EXPECT_EQ(MakeAlias("alias.x", giveUp), kStatusCancelled);

  EXPECT_EQ(_NodeCreateBookmarkFile(nullptr, URL().get(), "a"_qk, nullptr), kStatusNoValue);
  EXPECT_EQ(_NodeCreateBookmarkFile(URL().get(), nullptr, "a"_qk, nullptr), kStatusNoValue);
  EXPECT_EQ(_NodeCreateBookmarkFile(URL().get(), URL().get(), nullptr, nullptr), kStatusNoValue);
}

TEST_F(NodeActionsTest, NotesHowFoldersWereListedOnceAsked) {
  File("folder/a");
  const TRef<QkStringRef> path = Text(At("folder")).Held();
  _NodeSetPopulationPrefs(/*noNetworkStores=*/false, /*canUseReadDir=*/true,
                          /*timeIterations=*/true);
  EXPECT_EQ(_NodeCopyPerfDataForPath(path.get()), nullptr);
  Children(Node("folder"));
  const TAutoRef figures(_NodeCopyPerfDataForPath(path.get()));
  ASSERT_TRUE(figures);
  EXPECT_TRUE(QkEqual(figures->objectForKey("numberOfItems"_qk), ZvNumber::with(int64_t{1}).get()));
  EXPECT_EQ(_NodeCopyPerfDataForPath(nullptr), nullptr);
}

TEST_F(NodeActionsTest, SettingsAndConstantsNeedNoNode) {
  const TNodePtr file = FileNode("file");
  EXPECT_GT(ValueOf<QkAbsoluteTime>(file, prLastUsedDate), 0);
  _NodeUseModDateAsDefaultOpenDate(false);
  EXPECT_LE(ValueOf<QkAbsoluteTime>(file, prLastUsedDate), 0);

  uint64_t hint = 0;
  EXPECT_EQ(NodeGetNameSyntaxHint(nullptr, &hint), kStatusOK);
  EXPECT_EQ(hint, 0x1000000FFu);
  EXPECT_EQ(NodeGetNameSyntaxHint(nullptr, nullptr), kStatusNoValue);

  EXPECT_TRUE(VK_DateIsBusyFolderDate(kBusyFolderDate));
  EXPECT_TRUE(VK_DateIsBusyFolderDate(kZeroCreationDate));
  EXPECT_FALSE(VK_DateIsBusyFolderDate(0));
}

}  // namespace
