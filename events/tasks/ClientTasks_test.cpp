#include "events/tasks/CreateChildAtIndex.h"
#include "events/tasks/TaskTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/metadata/MetadataKeys.h"

namespace {

class ClientTasksTest : public TaskTest {
 protected:
  TNodePtr Observed(const TNodePtr& node) {
    fClient.Observe(node, kNotifySelf);
    return node;
  }
  TNodePtr LinkNode(const std::string& name, const std::string& target) const {
    MakeLink(name, target);
    return Node()->FindChild(Text(name), /*resync=*/false, /*doNotProbe=*/false);
  }
  static TPropertyValue Boxed(const TNodePtr& child, uint32_t index) {
    return TPropertyValue(
        TReferenceCounted::Make(RefCountedType::CreateChildAtIndex,
                                TCreateChildAtIndex::Make(child, index, nullptr).get()));
  }
};

TEST_F(ClientTasksTest, AStoredValueIsWrittenAndItsFailureIsTheStatus) {
  const TNodePtr file = FileNode("a");
  File("taken");
  const auto rename = [&](const TString& name) {
    return Perform(file, kTaskStoreProperty, TPropertyValue(name), prName)->Status();
  };
  EXPECT_EQ(rename("taken"), kStatusExists);
  EXPECT_EQ(rename("b"), kStatusOK);
  EXPECT_TRUE(Has("b"));
}

TEST_F(ClientTasksTest, ANodeIsFoundByPathURLOrBookmark) {
  const TNodePtr file = FileNode("a");
  for (const TPropertyValue& value : {TPropertyValue(Text(At("a"))), TPropertyValue(URL("a").get()),
                                      TPropertyValue(Record("a")->CopyBookmarkData().get())}) {
    const TNodeTask::Ptr task = Perform(Node(), kTaskFetchNode, value);
    EXPECT_EQ(task->Status(), kStatusOK);
    EXPECT_EQ(task->GetNode(), file);
  }
  EXPECT_FALSE(Perform(Node(), kTaskFetchNode)->GetNode());

  const TNodeTask::Ptr failed = Perform(Node(), kTaskFetchNode, TPropertyValue(Text(At("none"))));
  EXPECT_LT(failed->Status(), kStatusOK);
  EXPECT_EQ(failed->GetNode(), Node());
}

TEST_F(ClientTasksTest, ALookUpOfAChildGivesTheChildOrNoNode) {
  File("a");
  const TNodePtr found = Perform(Node(), kTaskFindChild, TPropertyValue(TString("a")))->GetNode();
  EXPECT_EQ(found, Node("a"));
  EXPECT_FALSE(Perform(Node(), kTaskFindChild, TPropertyValue(TString("none")))->GetNode());
}

TEST_F(ClientTasksTest, AResolvedAliasGivesItsTarget) {
  const TNodePtr target = FileNode("target");
  const TNodePtr link = Observed(LinkNode("link", "target"));
  const TNodeTask::Ptr task = Post(link, kTaskResolveAlias);
  ASSERT_TRUE(fClient.WaitFor(kEventAliasResolved, link));
  EXPECT_EQ(task->Status(), kStatusOK);
  EXPECT_EQ(task->GetNode(), target);
}

TEST_F(ClientTasksTest, AnAliasFileGetsTheTargetThatTheTaskNames) {
  const TString name = "alias";
  TFSInfo::Ptr made;
  ASSERT_EQ(Node()->GetFSInfo()->SetAlias(FileNode("old")->GetFSInfo().get(), &name, nullptr, made),
            kStatusOK);
  const TNodePtr alias = Node()->FindChild(name, /*resync=*/false, /*doNotProbe=*/false);
  const TNodePtr target = FileNode("new");
  EXPECT_EQ(Perform(alias, kTaskSetAliasTarget)->Status(), kStatusNoItem);
  EXPECT_EQ(Perform(alias, kTaskSetAliasTarget, Boxed(target, 0))->Status(), kStatusOK);
  TNodePtr found;
  EXPECT_EQ(alias->FollowAlias(found, nullptr, kResolveAgain), kStatusOK);
  EXPECT_EQ(found, target);
}

TEST_F(ClientTasksTest, AnAliasThatLeadsNowhereSaysSo) {
  const TNodePtr link = Observed(LinkNode("link", "none"));
  const TNodeTask::Ptr task = Post(link, kTaskResolveAlias);
  const TNodeEventPtr event = fClient.WaitFor(kEventAliasFailed, link);
  ASSERT_TRUE(event);
  EXPECT_EQ(event->GetStatus(), kStatusNoTarget);
  EXPECT_EQ(task->Status(), kStatusNoTarget);
  EXPECT_EQ(task->GetNode(), link);
}

TEST_F(ClientTasksTest, BookmarkDataIsAnsweredAlsoWhenThereIsNone) {
  const TNodePtr file = Observed(FileNode("a"));
  const TNodeTask::Ptr task = Post(file, kTaskFetchBookmarkData);
  TNodeEventPtr event = fClient.WaitFor(kEventBookmarkData, file);
  ASSERT_TRUE(event);
  EXPECT_EQ(event->fTask, task);
  EXPECT_EQ(task->Status(), kStatusOK);
  EXPECT_TRUE(event->GetBookmarkData());

  const TNodePtr container = Observed(TGlobalNodes::AllTagsContainerNode());
  Post(container, kTaskFetchBookmarkData);
  event = fClient.WaitFor(kEventBookmarkData, container);
  ASSERT_TRUE(event);
  EXPECT_LT(event->fTask->Status(), kStatusOK);
  EXPECT_FALSE(event->GetBookmarkData());
}

TEST_F(ClientTasksTest, ALocationComesAsAnEventAndAFailureOnlyAsTheStatus) {
  ASSERT_EQ(FileRecord("a.webloc")->AddURLData(ZvURL::withString("https://a.test/"_qk).get()),
            kStatusOK);
  const TNodePtr location = Observed(Node("a.webloc"));
  Post(location, kTaskFetchLocationData);
  const TNodeEventPtr event = fClient.WaitFor(kEventLocationData, location);
  ASSERT_TRUE(event);
  EXPECT_EQ(event->fPropertyValue.As<QkURLRef>().value->description(), "https://a.test/");

  EXPECT_LT(Perform(Observed(FileNode("b")), kTaskFetchClippingData)->Status(), kStatusOK);
  for (const SeenEvent& seen : fClient.Take()) EXPECT_NE(seen.kind, kEventClippingData);
}

TEST_F(ClientTasksTest, MetadataComesByNameOrAsTheDisplayValues) {
  const TNodePtr file = Observed(FileNode("a.txt"));
  Post(file, kTaskFetchAttribute, TPropertyValue(ZvArray::with({kPwItemDisplayName}).get()));
  const TNodeEventPtr event = fClient.WaitFor(kEventMetadataAttributes, file);
  ASSERT_TRUE(event);
  EXPECT_EQ(event->fPropertyValue.As<QkDictionaryRef>()
                .value->objectForKey(kPwItemDisplayName)
                ->description(),
            "a.txt");
  Post(file, kTaskFetchAttribute);
  EXPECT_TRUE(fClient.WaitFor(kEventMetadataDisplayValues, file));
}

TEST_F(ClientTasksTest, PermissionsAreFetchedAndSet) {
  File("a");
  SetMode("a", 0640);
  const TNodePtr file = Observed(Node("a"));
  Post(file, kTaskFetchPermissionInfo);
  const TNodeEventPtr event = fClient.WaitFor(kEventPropertyChanged, file, prSecurityRef);
  ASSERT_TRUE(event);
  EXPECT_EQ(*event->CopyPermissions()->mode & 0777, 0640u);

  EXPECT_EQ(Perform(file, kTaskSetPermissionInfo, TPropertyValue(Mode(0600).get()))->Status(),
            kStatusOK);
  EXPECT_EQ(ModeOf("a"), 0600u);
}

TEST_F(ClientTasksTest, AFavouriteIsInsertedAndMovedAndTheTaskSaysSo) {
  const TNodePtr places = TGlobalNodes::PlacesNode();
  Settle();
  const auto indexOf = [&](const std::string& name) {
    Sync(places);
    const Names names = Children(places);
    return std::ranges::find(names, name) - names.begin();
  };
  for (const char* name : {"b", "a"}) {
    EXPECT_EQ(Perform(places, kTaskSetVirtualChildAtIndex, Boxed(FolderNode(name), 0))->Status(),
              kStatusOK);
  }
  ASSERT_LT(indexOf("a"), indexOf("b"));

  const TNodePtr entry = places->FindChildButDontSynchronize("a");
  ASSERT_TRUE(entry);
  EXPECT_EQ(Perform(entry, kTaskSetVirtualIndex, TPropertyValue(uint32_t{2}))->Status(), kStatusOK);
  EXPECT_GT(indexOf("a"), indexOf("b"));
}

}  // namespace
