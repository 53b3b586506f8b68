#include "nodes/sidebar/SidebarLists.h"

#include "nodes/sidebar/SidebarTest.h"
#include "nodes/sidebar/SidebarUpdateDisabler.h"

namespace {

using SidebarListsTest = SidebarTest;

TEST_F(SidebarListsTest, AListIsOpenedAgainAfterAClose) {
  Show(GlobalNode::kPlaces);
  Insert(FolderNode("a"));
  fClient.reset();
  Close();
  EXPECT_FALSE(fContainer->GetFSInfo()->CopyXjSharedFileListRef());

  Open();
  Show(GlobalNode::kPlaces);
  Folder("b");
  XjSharedFileListInsertItemURL(fList.get(), nullptr, nullptr, URL("b").get(), nullptr);
  EXPECT_TRUE(ComesToShow("a b"));
}

TEST_F(SidebarListsTest, AContainerThatWasMadeAfterTheLastCloseGetsItsListAtTheNextOpen) {
  Close();
  TGlobalNodes::PlacesNode();
  Settle();
  Open();
  Show(GlobalNode::kPlaces);
}

TEST_F(SidebarListsTest, AContainerFollowsItsListOnlyAfterItsLastDisabler) {
  Show(GlobalNode::kProjects);
  std::optional<TSidebarUpdateDisabler> outer(fContainer);
  {
    const TSidebarUpdateDisabler inner(fContainer);
    TNode::AddNewTags(fList.get(), {"new"}, nullptr);
  }
  // The notices of all lists come in order, so that of the tags has come before this one.
  const TNodePtr places = TGlobalNodes::PlacesNode();
  fClient->Observe(places);
  XjSharedFileListInsertItemURL(TNode::GetPlacesFileList().get(), nullptr, nullptr, URL().get(),
                                nullptr);
  ASSERT_TRUE(fClient->WaitUntil([&] { return !places->CopyChildren().empty(); }));
  Settle();
  EXPECT_EQ(Shown(), "");

  outer.reset();
  EXPECT_TRUE(ComesToShow("new"));
}

}  // namespace
