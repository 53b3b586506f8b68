#include "nodes/GraphTest.h"

namespace {

using NodeTest = GraphTest;

TEST_F(NodeTest, DoesNotKeepItsParentAlive) {
  TNodePtr parent = TNode::CreateNode({}, FolderRecord("a"));
  const TNodePtr child = TNode::CreateNode(parent, FileRecord("a/b"));
  EXPECT_EQ(child->GetParent(), parent);
  parent = {};
  EXPECT_FALSE(child->GetParent());
}

TEST_F(NodeTest, GetsAChildrenListWithItsFirstFolderRecord) {
  const TNodePtr node = TNode::CreateNode({}, FileRecord("a"));
  EXPECT_FALSE(node->GetChildrenList());
  node->SetFSInfo(FolderRecord("b"), /*keepProviderItem=*/false);
  EXPECT_TRUE(node->GetChildrenList());
}

TEST_F(NodeTest, StaysRemovedUnderANewRecord) {
  const TNodePtr node = TNode::CreateNode({}, FileRecord("a"));
  node->MarkRemoved();
  node->SetFSInfo(Record("a"), /*keepProviderItem=*/false);
  EXPECT_EQ(node->Validate(), kStatusNoItem);
}

TEST_F(NodeTest, PassesAFoldersSizeOnToItsNewRecord) {
  const TNodePtr node = TNode::CreateNode({}, FolderRecord("a"));
  node->GetFSInfo()->SetFolderSizeRecord(TFolderSizeRecord{.fLogicalSize = 7});
  node->GetFSInfo()->Set(RecordFlag::kSizesWanted | RecordFlag::kSizesKnown);
  node->SetFSInfo(Record("a"), /*keepProviderItem=*/false);
  EXPECT_EQ(node->GetFSInfo()->FolderStats(), TFolderSizeRecord{.fLogicalSize = 7});
}

TEST_F(NodeTest, FollowsItsRecordToAnotherVolume) {
  const TNodePtr node = TNode::CreateNode(Node(), FolderRecord("a"));
  const TFSInfo::Ptr other = Record("/dev/shm");
  if (other->GetVRefNum() == node->GetVRefNum()) GTEST_SKIP() << "there is only one volume";
  node->SetFSInfo(other, /*keepProviderItem=*/false);
  EXPECT_EQ(node->GetVRefNum(), other->GetVRefNum());
}

TEST_F(NodeTest, GivesTheClientsDataBackOnceWhenItEnds) {
  TContext::sReleaseCustomNodeCallback = [](NodeRef handle, void* data) {
    const TNodePtr held = TNode::NodeFromNodeRef(handle);
    static_cast<Names*>(data)->push_back(held->Name().Str());
  };
  Names ended;
  TNode::CreateNode({}, FileRecord("a"))->SetCustomNode(&ended);
  EXPECT_EQ(ended, Names{"a"});
}

}  // namespace
