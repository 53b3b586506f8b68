/*
 * Checks what the tag functions write to the shared list and what the projects container then
 * shows. TagListTest shows the container first and fills the list without colours, so that its
 * cases control every item. FileBrowserTagsTest runs under the file browser's identifier and
 * prepares stored lists of its own, to see when opening one rebuilds it. Listed can be compared
 * right after a call, while ComesToShow waits for the container to follow.
 */
#include "nodes/sidebar/TagList.h"

#include <thread>

#include "fsaccess/items/TagEncoding.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/sidebar/SidebarTest.h"
#include "nodes/sidebar/SidebarUpdateDisabler.h"
#include "platform/files/Files.h"
#include "platform/system/Bundle.h"
#include "tests/HeldQueue.h"

namespace {

// In the order in which a rebuild writes the colour tags.
constexpr char kColours[] = "Red Orange Yellow Green Blue Purple Gray";
constexpr int16_t kGreen = 2, kBlue = 4;

// The label is stored as the two raw bytes of the int16_t, not as a number object.
TRef<ZvObject*> Tag(const TString& name, int16_t label = 0, bool pinned = false) {
  return ZvDictionary::with(
      {{kWayfenTagNameKey, name.Held()},
       {kWayfenTagColorKey, DataOf({reinterpret_cast<const char*>(&label), sizeof label})},
       {kWayfenTagIsPinnedKey, QkBooleanWith(pinned)}});
}

class TagListTest : public SidebarTest {
 protected:
  void SetUp() override {
    SidebarTest::SetUp();
    Show(GlobalNode::kProjects);
  }
  // One letter a tag; a capital one is pinned.
  void Fill(std::string_view letters) const {
    std::vector<TRef<ZvObject*>> tags;
    for (const char& letter : letters) tags.push_back(Tag({&letter, 1}, 0, std::isupper(letter)));
    TNode::ResetTagList(fList.get(), ZvArray::with(tags).get(), /*withColourTags=*/false);
  }
  std::shared_ptr<TFileListItem> ItemOf(const std::string& name) const {
    return Entry(name)->GetFSInfo()->GetFileListItem();
  }
};

TEST_F(TagListTest, NewTagsComeFirstButPinnedOnesKeepTheirIndices) {
  // In the case aBcDe the new tags first give x y z a B c D e. B then returns to index 1 and D to
  // index 3, which makes x B y D z a c e.
  const struct {
    const char* before;
    std::vector<TString> names;
    const char* after;
  } kCases[] = {
      {"", {"x", "y"}, "x y"}, {"Abc", {"x"}, "A x b c"},
      {"aB", {"x"}, "x B a"},  {"aBcDe", {"x", "y", "z"}, "x B y D z a c e"},
      {"AB", {"x"}, "A B x"},  {"a", {"x", "X", "A"}, "x a"},
  };
  for (const auto& [before, names, after] : kCases) {
    Fill(before);
    EXPECT_TRUE(TNode::AddNewTags(fList.get(), names, nullptr));
    EXPECT_EQ(Listed(), after);
    // The same names again find themselves present, so nothing is inserted.
    EXPECT_FALSE(TNode::AddNewTags(fList.get(), names, nullptr));
  }
}

TEST_F(TagListTest, ThreadsAddATagOnce) {
  {
    // The threads join at the end of this block, so the list is read after the last of them is
    // done.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
      threads.emplace_back([&] { TNode::AddNewTags(fList.get(), {"x"}, nullptr); });
  }
  EXPECT_EQ(Listed(), "x");
}

TEST_F(TagListTest, ATagHasTheColourOfItsEntryOrOfItsName) {
  // The first tag takes its colour from its entry, Green from its own name, and "plain" has
  // neither. The string among the entries is passed over.
  TNode::AddNewTags(fList.get(), {"To do/100%", "Green", "plain"},
                    ZvArray::with({"no dictionary"_qk, Tag("To do/100%", kBlue)}).get());
  // ItemOf goes through the container's children, so these must have arrived first.
  ASSERT_TRUE(ComesToShow("To do/100% Green plain"));
  EXPECT_EQ(ItemOf("To do/100%")->TagLabel(), kBlue);
  EXPECT_EQ(ItemOf("Green")->TagLabel(), kGreen);
  EXPECT_FALSE(ItemOf("plain")->CopyProperty(kXjSharedTagFileListItemLabel));
  EXPECT_EQ(TString(TFileListItem::BookmarkURL(ItemOf("To do/100%")->Item())->absoluteString()),
            "x-corvell-wayfentag:To%20do/100%25");
  EXPECT_EQ(TNode::CopyNodeWithTagName("GREEN").get(), TNode::AsNodeRef(Entry("Green").get()));
  EXPECT_FALSE(TNode::CopyNodeWithTagName("none"));
}

TEST_F(TagListTest, AResetPutsTheColoursBeforeTheEntries) {
  Fill("old");
  // RED is dropped in favour of the colour tag and "work" in favour of "Work", so one name follows
  // the colours.
  TNode::ResetTagList(fList.get(), ZvArray::with({Tag("RED"), Tag("Work"), Tag("work")}).get(),
                      /*withColourTags=*/true);
  EXPECT_TRUE(ComesToShow(kColours + std::string(" Work")));
}

TEST_F(TagListTest, RemovingATagOnlyHidesAndUnpinsIt) {
  Fill("A");
  ASSERT_TRUE(ComesToShow("A"));
  const TNodePtr tag = Entry("A");
  ASSERT_TRUE(tag->IsVisible());
  // The item stays in the shared list; only its visibility and its pin change.
  EXPECT_EQ(tag->RemoveVirtualNode(), kStatusOK);
  Sync(fContainer);
  EXPECT_FALSE(tag->IsVisible() || tag->GetFSInfo()->IsTagPinnedInSidebar());
  EXPECT_EQ(Listed(), "A");
}

class FileBrowserTagsTest : public SidebarTest {
 protected:
  void SetUp() override {
    QkBundle::setMainIdentifier("com.corvell.wayfen");
    SidebarTest::SetUp();
  }
  void OpenWithVersion(int64_t version) {
    fList = XjSharedFileListCreate(kXjSharedFileListWayfenProjectsItems);
    // Tells the outcomes apart: a rebuild removes this tag, and a list left alone keeps it.
    TNode::CreateTagNode(fList.get(), "mine", 0, nullptr, /*visible=*/true, /*pinned=*/false);
    XjSharedFileListSetProperty(fList.get(), kXjSharedFileListVersion,
                                ZvNumber::with(version).get());
    // Set before the getter runs, as that call uses the default tags and then forgets them.
    SetDefaultTags(ZvArray::with({Tag("Home")}).get());
    TNode::GetProjectsFileList();
  }
};

TEST_F(FileBrowserTagsTest, AnOldListIsRebuiltWithTheDefaults) {
  OpenWithVersion(3);
  EXPECT_EQ(Listed(), kColours + std::string(" Home"));
  // Home does not come back, because the default tags are gone by now.
  TNode::ResetTagList(fList.get(), nullptr, /*withColourTags=*/true);
  EXPECT_EQ(Listed(), kColours);
}

TEST_F(FileBrowserTagsTest, ACurrentListStays) {
  // Equal to the version that a rebuild stores, so neither the colours nor Home are added.
  OpenWithVersion(4);
  EXPECT_EQ(Listed(), "mine");
}

TEST_F(FileBrowserTagsTest, TheLastCloseDoesNotWaitForARebuild) {
  fHome.MakeFolder(".config/tamsket");
  OpenFile otherWriter;
  ASSERT_EQ(Files::Open(fHome.Write(".config/tamsket/ProjectsItems.plist.lock"), {}, otherWriter),
            kNoError);
  // Stands in for another process that is writing the list. The rebuild cannot finish while this
  // lock is held.
  ASSERT_EQ(Files::TryLock(otherWriter.descriptor(), Files::Lock::Exclusive), kNoError);
  {
    // Or the container's own task would rebuild too.
    const HeldQueue held(
        TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::Tag)->GetSynchingRuvoQueue());
    // Fetched before the close, as the checks after it still need the same container.
    const TNodePtr tags = TGlobalNodes::ProjectsNode();
    const std::jthread getter(TNode::GetProjectsFileList);
    while (!TSidebarUpdateDisabler::IsSuspended(tags)) std::this_thread::yield();
    Close();
    // The disabler lives as long as the rebuild, so this shows that Close returned while the
    // rebuild was still waiting.
    EXPECT_TRUE(TSidebarUpdateDisabler::IsSuspended(tags));
    // Needed before the block ends: the getter is joined there, and it waits for this lock.
    otherWriter.close();
  }
  Open();
  Show(GlobalNode::kProjects);
  EXPECT_TRUE(ComesToShow(kColours));
}

TEST_F(FileBrowserTagsTest, AListThatCannotBeReadIsNotTakenForAnOldOne) {
  const std::string file = ".config/tamsket/ProjectsItems.plist";
  fHome.MakeFolder(".config/tamsket");
  fHome.Write(file, "damaged");
  // A list that cannot be read gives null and its file is left untouched, where a rebuild would
  // have overwritten it.
  EXPECT_FALSE(TNode::GetProjectsFileList());
  EXPECT_EQ(fHome.Read(file), "damaged");

  // Without the file the list is new and has no version, so the same call now fills it.
  std::filesystem::remove(fHome.Path(file));
  fList = TNode::GetProjectsFileList();
  EXPECT_EQ(Listed(), kColours);
}

}  // namespace
