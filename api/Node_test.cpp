#include "tamsket/Node.h"

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

class NodeTest : public ClientTest {
 protected:
  TRef<QkStringRef> Path(const std::string& name) const { return Text(At(name)).Held(); }

  static TRef<NodeRef> ByPath(const TRef<QkStringRef>& path) {
    return TAutoRef(NodeCopyFromPathName(path.get(), /*request=*/nullptr, kNoOptions));
  }
  static std::pair<VKStatus, TRef<NodeRef>> Special(uint32_t selector) {
    NodeRef node = nullptr;
    const VKStatus status = NodeCopySpecialFolder(selector, &node, /*reserved=*/nullptr);
    return {status, TAutoRef(node)};
  }
  static std::pair<VKStatus, TRef<NodeRef>> Folder(const TRef<NodeRef>& on, uint32_t type) {
    NodeRef folder = reinterpret_cast<NodeRef>(1);
    const VKStatus status = NodeFindFolder(on.get(), type, /*create=*/1, &folder);
    return {status, TAutoRef(folder)};
  }
};

using Found = std::pair<VKStatus, TRef<NodeRef>>;

TEST_F(NodeTest, AHandleIsValidWhileItsItemIsInTheGraph) {
  const TRef<NodeRef> node = FileHandle("file");
  EXPECT_EQ(TAutoRef(NodeCopyNodeRef(node.get())), node);
  EXPECT_EQ(NodeValidate(node.get()), kStatusOK);
  EXPECT_EQ(NodeValidate(RemovedHandle().get()), kStatusNoItem);
  EXPECT_EQ(NodeValidate(reinterpret_cast<NodeRef>("no node"_qk)), kStatusNoItem);
  EXPECT_EQ(NodeValidate(nullptr), kStatusNoItem);
  EXPECT_EQ(NodeCopyNodeRef(nullptr), nullptr);
  NodeDisposeNodeRef(nullptr);
}

TEST_F(NodeTest, IsFoundByPathURLAndBookmark) {
  const TRef<NodeRef> file = FileHandle("file");
  const TRef<QkURLRef> url = URL("file");
  const TRef<QkDataRef> bookmark = Record("file")->CopyBookmarkData();
  const auto find = [&](NodeRequestRef request) {
    return std::vector<TRef<NodeRef>>{
        TAutoRef(NodeCopyFromPathName(Path("file").get(), request, kNoOptions)),
        TAutoRef(NodeCopyFromURL(url.get(), request, kNoOptions)),
        TAutoRef(NodeCopyFromBookmarkData(bookmark.get(), request, kNoOptions))};
  };
  EXPECT_EQ(find(nullptr), (std::vector{file, file, file}));

  std::filesystem::remove(At("file"));
  EXPECT_EQ(find(nullptr), std::vector<TRef<NodeRef>>(3));
}

TEST_F(NodeTest, WithARequestATaskFindsIt) {
  const TRef<NodeRef> file = FileHandle("file");
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  const auto expectInTask = [&](NodeRef answer) {
    EXPECT_EQ(answer, nullptr);
    Settle();
    EXPECT_EQ(request->GetTask()->Status(), kStatusOK);
    EXPECT_EQ(HandleOf(request->GetTask()->GetNode()), file);
  };
  expectInTask(NodeCopyFromPathName(Path("file").get(), request->AsHandle(), kNoOptions));
  expectInTask(NodeCopyFromURL(URL("file").get(), request->AsHandle(), kNoOptions));
  const TRef<QkDataRef> bookmark = Record("file")->CopyBookmarkData();
  expectInTask(NodeCopyFromBookmarkData(bookmark.get(), request->AsHandle(), kNoOptions));

  NodeCopyFromURL(nullptr, request->AsHandle(), kNoOptions);
  Settle();
  EXPECT_FALSE(request->GetTask()->GetNode());
}

TEST_F(NodeTest, APathThatDoesNotBeginAtTheTopFindsNothing) {
  File("folder/file");
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  for (const std::string& path : {std::string(), At("folder").substr(1), std::string("folder")}) {
    const TRef<QkStringRef> text = Text(path).Held();
    EXPECT_FALSE(ByPath(text)) << path;
    NodeCopyFromPathName(text.get(), request->AsHandle(), kNoOptions);
    Settle();
    EXPECT_EQ(request->GetTask()->Status(), kStatusNoPath) << path;
  }
}

TEST_F(NodeTest, ASelectorNamesAWellKnownNode) {
  EXPECT_EQ(Special(kSpecialNodeRoot), Found(kStatusOK, HandleOf(TGlobalNodes::RootNode())));
  EXPECT_EQ(Special(kSpecialNodeBoot), Found(kStatusOK, ByPath("/"_qk)));
  EXPECT_EQ(Special(kSpecialNodeHome), Found(kStatusOK, HandleOf(TGlobalNodes::HomeNode())));
  EXPECT_EQ(Special(kSpecialNodeApplications), Found(kStatusOK, nullptr));
  EXPECT_EQ(Special(kSpecialNodeSavedSearches), Found(kStatusBadParameter, nullptr));
  EXPECT_EQ(Special(VK_CODE('n', 'o', 'n', 'e')), Found(kStatusNoSuchThing, nullptr));

  NodeRef untouched = reinterpret_cast<NodeRef>(1);
  EXPECT_EQ(NodeCopySpecialFolder(kSpecialNodeReserved, &untouched, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeCopySpecialFolder(kSpecialNodeRoot, &untouched, "x"), kStatusNoValue);
  EXPECT_EQ(untouched, reinterpret_cast<NodeRef>(1));
}

TEST_F(NodeTest, AFolderTypeNamesAFolderOfTheUserOrOfAVolume) {
  const TRef<NodeRef> home = HandleOf(TGlobalNodes::HomeNode());
  EXPECT_EQ(Folder(nullptr, kHomeFolderType), Found(kStatusOK, home));
  const auto [status, trash] = Folder(home, kTrashFolderType);
  EXPECT_EQ(status, kStatusOK);
  EXPECT_EQ(trash, ByPath(Text(fHome.Path(".Trash")).Held()));
  EXPECT_EQ(Folder(RemovedHandle(), kTrashFolderType), Found(kStatusNoItem, nullptr));
  EXPECT_EQ(Folder(Special(kSpecialNodeRoot).second, kTrashFolderType),
            Found(kStatusNoItem, nullptr));
}

TEST_F(NodeTest, NothingIsFoundWhileTheLibraryIsClosed) {
  const TRef<NodeRef> file = FileHandle("file");
  NodeContextClose();
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  EXPECT_FALSE(ByPath(Path("file")));
  EXPECT_FALSE(NodeCopyFromURL(URL("file").get(), request->AsHandle(), kNoOptions));
  EXPECT_FALSE(request->GetTask());
  EXPECT_EQ(Special(kSpecialNodeHome), Found(kStatusNoItem, nullptr));
  EXPECT_EQ(Folder(nullptr, kHomeFolderType), Found(kStatusNoItem, nullptr));
  EXPECT_EQ(Folder(file, kTrashFolderType), Found(kStatusNoItem, nullptr));
}

TEST_F(NodeTest, AnswersManyQuestionsAtOnceOrOne) {
  std::filesystem::create_symlink("Tool.app", At("link"));
  File("note.textClipping");
  File("page.webloc");
  const TRef<NodeRef> file = FileHandle(".file");
  const TRef<NodeRef> tool = FolderHandle("Tool.app");
  const TRef<NodeRef> link = Handle("link");
  const TRef<NodeRef> computer = Special(kSpecialNodeRoot).second;
  NodeAttributes attributes = kNodeIsPackage | kNodeIsApplication | kNodeIsAlias;
  EXPECT_EQ(NodeIs(tool.get(), &attributes), kStatusOK);
  EXPECT_EQ(attributes, kNodeIsPackage | kNodeIsApplication);

  const struct {
    bool (*asks)(NodeRef);
    TRef<NodeRef> yes;
    TRef<NodeRef> no;
  } questions[] = {
      {NodeIsVirtual, computer, file},
      {NodeIsVolume, ByPath("/"_qk), tool},
      {NodeIsContainer, tool, file},
      {NodeIsContainer, link, file},
      {NodeIsPackage, tool, Handle()},
      {NodeIsVisible, tool, file},
      {NodeIsAlias, link, tool},
      {NodeIsSymLink, link, tool},
      {NodeIsApplication, tool, file},
      {NodeIsClipping, Handle("note.textClipping"), file},
      {NodeUserIsOwner, file, computer},
      {NodeIsFullyFormed, file, nullptr},
      {NodeIsComputer, computer, Handle()},
  };
  for (size_t i = 0; i < std::size(questions); ++i) {
    EXPECT_TRUE(questions[i].asks(questions[i].yes.get())) << i;
    EXPECT_FALSE(questions[i].asks(questions[i].no.get())) << i;
  }
}

TEST_F(NodeTest, OnlyAFileManagerSeesAVolumeAsAPackage) {
  const TRef<NodeRef> volume = FolderHandle("Tool.app");
  NodeOf(volume)->GetFSInfo()->Set(RecordFlag::kVolumeRoot);
  EXPECT_FALSE(NodeIsPackage(volume.get()));
  _NodeContextOpenExtended();
  EXPECT_TRUE(NodeIsPackage(volume.get()));
}

// The volume that this system starts from holds the users' files as well.
TEST_F(NodeTest, LiesOnNoReadOnlySystemVolume) {
  const TRef<NodeRef> boot = ByPath("/"_qk);
  EXPECT_TRUE(NodeOf(boot)->GetFSInfo()->IsOnSystemVolume());
  EXPECT_FALSE(NodeIsOnReadOnlySystemVolume(boot.get()));
}

TEST_F(NodeTest, SharesItsVolumeWithItsFolderAndNotWithAVirtualNode) {
  const TRef<NodeRef> file = FileHandle("file");
  const TRef<NodeRef> removed = RemovedHandle();
  EXPECT_TRUE(NodesOnSameVolume(file.get(), Handle().get()));
  EXPECT_TRUE(NodesOnSameVolume(removed.get(), removed.get()));
  EXPECT_FALSE(NodesOnSameVolume(file.get(), removed.get()));
  EXPECT_FALSE(NodesOnSameVolume(file.get(), Special(kSpecialNodeFavorites).second.get()));
  EXPECT_FALSE(NodesOnSameVolume(file.get(), nullptr));
  EXPECT_FALSE(NodesOnSameVolume(nullptr, nullptr));
}

TEST_F(NodeTest, KeepsAPointerOfTheClientsAndGivesItBackAtItsEnd) {
  static void* released = nullptr;
  _NodeSetCustomNodesCallBacks([](NodeRef, void* data) { released = data; });
  int first = 0;
  int second = 0;
  TRef<NodeRef> node = RemovedHandle();
  _NodeSetCustomNode(node.get(), &first);
  _NodeSetCustomNode(node.get(), &second);
  EXPECT_EQ(_NodeGetCustomNode(node.get()), &second);
  EXPECT_EQ(released, nullptr);
  node = nullptr;
  Settle();
  EXPECT_EQ(released, &second);

  _NodeSetCustomNode(nullptr, &first);
  EXPECT_EQ(_NodeGetCustomNode(nullptr), nullptr);
}

TEST_F(NodeTest, NeedsItsArguments) {
  const TRef<NodeRef> node = Handle();
  NodeAttributes attributes = kNodeIsVisible;
  EXPECT_EQ(NodeIs(nullptr, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeIs(nullptr, &attributes), kStatusNoItem);
  EXPECT_EQ(NodeCopySpecialFolder(kSpecialNodeRoot, nullptr, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeFindFolder(node.get(), kTrashFolderType, 0, nullptr), kStatusNoValue);
  const void* const number = ZvNumber::with(int32_t{1}).detach();
  EXPECT_EQ(NodeCopyFromPathName(static_cast<QkStringRef>(number), nullptr, kNoOptions), nullptr);
  EXPECT_EQ(NodeCopyFromURL(nullptr, nullptr, kNoOptions), nullptr);
  EXPECT_EQ(NodeCopyFromBookmarkData(nullptr, nullptr, kNoOptions), nullptr);
  QkRelease(number);
}

}  // namespace
