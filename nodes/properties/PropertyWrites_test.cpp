/*
 * Checks where written values end up, in the file, the record, the folder's store or the list of
 * tags, and which events a write causes. Listen comes before a write whose events are compared,
 * since it discards earlier ones, and Settle before a look at what a queued write did. Tests about
 * listed tags go through Sidebar, which settles and synchronises the node of the list, and Tag,
 * which finds one tag below it. The last group renames tags, on the list or borne by items alone.
 */
#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/properties/PropertyTest.h"
#include "platform/lists/ListItemKeys.h"
#include "platform/lists/SharedFileList.h"
#include "platform/sources/CloudAccounts.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

class PropertyWritesTest : public PropertyTest {
 protected:
  static constexpr int16_t kColour = 4;

  static TRef<QkArrayRef> Tags(const Names& names) {
    const auto colour = ZvData::with(std::span(reinterpret_cast<const uint8_t*>(&kColour), 2));
    std::vector<TRef<ZvObject*>> tags;
    for (const TString name : names)
      tags.push_back(as_zv(TagEncoding::CreateTagDictionary(name.Held(), colour.get())));
    return ZvArray::with(std::move(tags));
  }
  static TNodePtr Sidebar() {
    TNode::GetProjectsFileList();
    const TNodePtr tags = TGlobalNodes::ProjectsNode();
    Settle();
    Sync(tags);
    return tags;
  }
  static TNodePtr Tag(const TString& name) { return Sidebar()->FindChildButDontSynchronize(name); }
};

TEST_F(PropertyWritesTest, AWriteReachesTheDiskTheNodeAndItsObservers) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  EXPECT_EQ(Put<int16_t>(node, prPermissions, 0640), kStatusOK);
  EXPECT_EQ(ModeOf("a"), 0640u);
  EXPECT_EQ(ValueOf<int16_t>(node, prPermissions) & 0777, 0640);
  EXPECT_THAT(Announced(), Contains(prPermissions));
}

TEST_F(PropertyWritesTest, AFailedWriteAnnouncesNothingAndIsNotStoredInstead) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  // Had one of the failed writes refreshed the node, the new size would be announced, so silence
  // shows that none did.
  File("a", "a change that a refresh would find");
  EXPECT_EQ(Put<int64_t>(node, prLogicalSize, 1), kStatusReadOnlyProperty);
  EXPECT_EQ(Put<TString>(node, prKind, "letter"_qk), kStatusReadOnlyProperty);
  EXPECT_EQ(Put<TString>(node, prPermissions, "all"), kStatusWrongType);
  EXPECT_EQ(Put(node, prName, true), kStatusWrongType);
  EXPECT_THAT(Announced(), IsEmpty());
  // A status other than kStatusNoProperty does not send the value on to the store, which therefore
  // stays empty.
  EXPECT_EQ(Saved(), "");
}

TEST_F(PropertyWritesTest, AQueuedWriteTellsItsStatusThroughTheRequest) {
  const TNodePtr node = FileNode("a");
  File("taken");
  for (auto [name, status] : {std::pair(TString("taken"), kStatusExists), {"b", kStatusOK}}) {
    EXPECT_EQ(node->SetProperty(prName, &name, fRequest->AsHandle(), /*notify=*/true, kNoOptions),
              kStatusOK);
    Settle();
    EXPECT_EQ(fRequest->GetTask()->Status(), status);
  }
  EXPECT_TRUE(Has("b"));
}

TEST_F(PropertyWritesTest, AMapSetsAllButTheName) {
  const TNodePtr node = FileNode("a");
  node->CopyProperties(std::make_shared<PropertyMap>(PropertyMap{
                           {prName, TPropertyValue(TString("b"))},
                           {prWayfenComment, TPropertyValue(TString("text"))},
                           {prPermissions, TPropertyValue(int16_t{0600})},
                       }),
                       /*notify=*/false);
  EXPECT_EQ(ModeOf("a"), 0600u);
  // The permissions went to the file and the comment to the store, under the name "a", as the new
  // name in the map was passed over.
  EXPECT_EQ(Saved(), "a:cmmt");
}

TEST_F(PropertyWritesTest, NewTagsJoinTheListWithTheirColourAndStayThere) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  EXPECT_EQ(Put(node, prWayfenTagAndAttrs, Tags({"Work"})), kStatusOK);
  EXPECT_THAT(Announced(), Contains(prWayfenTagAndAttrs));
  // Writes of this code carry a pair, the tags first and the label second, and the new tags are
  // taken from the first.
  const TRef<QkArrayRef> pair = ZvArray::with({as_zv(Tags({"Play"})), ZvNumber::with(kColour)});
  EXPECT_EQ(Put(node, prWayfenTagAttrsLabel, pair), kStatusOK);

  for (const char* name : {"Work", "Play"}) {
    ASSERT_TRUE(Tag(name)) << name;
    EXPECT_EQ(ValueOf<int16_t>(Tag(name), prLabel), kColour);
  }
}

TEST_F(PropertyWritesTest, ATagThatTheItemHadDoesNotJoinTheList) {
  // Set on the record directly, so the list has not heard of "old". "OLD" differs from it in case
  // alone and counts as known, which leaves "new" to join.
  FileRecord("a")->SetTagsAndAttributes(Tags({"old"}).get(), /*alreadyEncoded=*/false, 0);
  Put(Node("a"), prWayfenTagAndAttrs, Tags({"OLD", "new"}));
  EXPECT_THAT(Children(Sidebar()), testing::AllOf(Contains("new"), Not(Contains("OLD"))));
}

TEST_F(PropertyWritesTest, ACloudLibraryHasTheTagsOfItsFolder) {
  const TNodePtr folder = FolderNode("Documents");
  const auto container = QXContainer::with({.identifier = "app", .documentsPath = At("Documents")});
  const TNodePtr library = TNode::CreateNode({}, std::make_shared<TFSInfo>(container.get()));
  library->SetAliasTarget(folder, /*notify=*/false);
  Listen(library);
  // Goes to the folder, where the tags are kept, so both nodes read the same ones afterwards. The
  // library's observers are told by the library's own context.
  EXPECT_EQ(Put(library, prWayfenTagAndAttrs, Tags({"Work"})), kStatusOK);
  EXPECT_THAT(Announced(), Contains(prWayfenTagAndAttrs));
  for (const TNodePtr& node : {folder, library}) {
    const auto tags = ValueOf<TRef<QkArrayRef>>(node, prWayfenTagAndAttrs);
    EXPECT_THAT(TagEncoding::TagsFromAttributes(tags.get()), ElementsAre("Work"));
  }
  library->ClearAliasTarget(/*notify=*/false);
}

TEST_F(PropertyWritesTest, AFavouriteLearnsThatItsVolumeHidIt) {
  const TNodePtr places = TGlobalNodes::PlacesNode();
  TNode::GetPlacesFileList();
  // The first round hides the item on behalf of its volume, the second on behalf of the user. Only
  // the second is to last, and the item's property below tells them apart.
  for (const NodeRequestOptions options : {kForVolumeChange, kNoOptions}) {
    TNodePtr proxy;
    const TNodePtr folder = FolderNode(options == kNoOptions ? "by user" : "by volume");
    ASSERT_EQ(places->CreateNewVirtualChildProxy(folder, 0, proxy, nullptr), kStatusOK);
    Listen(proxy);
    EXPECT_EQ(Put(proxy, prHideInWayfenSidebar, true, options), kStatusOK);
    EXPECT_THAT(Announced(), Contains(prHideInWayfenSidebar));
    const TRef<ZvObject*> staysHidden = XjSharedFileListItemCopyProperty(
        proxy->CopyXjSharedFileListItemRef().get(), kXjSharedFileListItemDontShowOnReappearance);
    EXPECT_EQ(QkEqual(staysHidden.get(), kQkBooleanTrue), options == kNoOptions);
  }
}

TEST_F(PropertyWritesTest, TheDateOfLastUseIsAnnouncedWhenItIsAnother) {
  const TNodePtr node = FileNode("a");
  node->PwItem();
  Listen(node);
  const TRef<ZvDate*> date = ZvDate::with(1000);
  // 1000 is new and announced, the second 1000 changes nothing, and null keeps the cached 1000.
  // That makes one event.
  for (ZvDate* const given : {date.get(), date.get(), static_cast<ZvDate*>(nullptr)})
    node->SetLastUsedDate(given, /*notify=*/true);
  EXPECT_THAT(Announced(), ElementsAre(prLastUsedDate));
  EXPECT_EQ(node->GetFSInfo()->GetCachedLastUsedDate(), 1000);
}

// -- Renaming tags

TEST_F(PropertyWritesTest, ATagOfTheSidebarIsRenamedThoughNobodyObservesAllTags) {
  Put(FileNode("a"), prWayfenTagAndAttrs, Tags({"Work", "Play"}));
  const TNodePtr tag = Tag("Work");
  Names expected = Children(Sidebar());
  std::ranges::replace(expected, "Work", "Job");

  EXPECT_EQ(Rename(tag, "Play"), kStatusExists);
  EXPECT_EQ(Rename(tag, ""), kStatusBadName);
  // Its own name is no conflict with itself, unlike "Play" above, which another tag has.
  EXPECT_EQ(Rename(tag, "Work"), kStatusOK);
  EXPECT_EQ(Rename(tag, "Job"), kStatusOK);
  EXPECT_EQ(Tag("Job"), tag);
  EXPECT_EQ(ValueOf<int16_t>(tag, prLabel), kColour);
  EXPECT_THAT(Children(Sidebar()), testing::UnorderedElementsAreArray(expected));
}

TEST_F(PropertyWritesTest, ATagKeepsItsNameWhenTheListCannotBeWritten) {
  Put(FileNode("a"), prWayfenTagAndAttrs, Tags({"Work"}));
  const TNodePtr tag = Tag("Work");
  // Without write permission on the folder the list cannot be saved, so the new name has to be
  // given up. The mode is restored below, or later writes there would fail too.
  SetMode(fHome.Path(".config/tamsket"), 0500);
  EXPECT_EQ(Rename(tag, "Job"), kStatusIOError);
  EXPECT_EQ(tag->Name(), "Work");
  SetMode(fHome.Path(".config/tamsket"), 0700);
}

TEST_F(PropertyWritesTest, RenamingTheContainerOfTagsChangesNoTag) {
  const TString name = Sidebar()->Name();
  // A tag with the very name of the container would be the one to change if the rename went by
  // name alone.
  Put(FileNode("a"), prWayfenTagAndAttrs, Tags({name.Str()}));
  const Names before = Children(Sidebar());
  EXPECT_EQ(Sidebar()->SetTagName("other"), kStatusOK);
  EXPECT_EQ(Children(Sidebar()), before);
}

TEST_F(PropertyWritesTest, ATagThatOnlyItemsBearIsRenamedInPlace) {
  const TNodePtr all = TGlobalNodes::AllTagsContainerNode();
  Settle();
  TNodePtrs tags;
  for (const char* name : {"a", "b", "c", "d"})
    tags.push_back(all->FindOrCreateChild(std::make_shared<TFSInfo>(name, /*count=*/1, kColour)));
  Listen(tags[0]);
  EXPECT_EQ(tags[0]->SetTagName("c"), kStatusExists);
  // "a" becomes the last of the four by name. If children are kept in order, one that was not
  // moved could no longer be found, so all are looked up again below.
  EXPECT_EQ(tags[0]->SetTagName("z"), kStatusOK);
  EXPECT_THAT(Announced(), ElementsAre(prName));
  for (const TNodePtr& tag : tags) EXPECT_EQ(all->FindChildButDontSynchronize(tag->Name()), tag);
}

}  // namespace
