#include <thread>

#include "nodes/GraphTest.h"
#include "tests/MountedVolume.h"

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

// The end of a search's record ends nodes, and they take info locks.
TEST_F(NodeTest, DropsItsOldRecordsOutsideItsLock) {
  const TNodePtr node = TNode::CreateNode({}, FileRecord("a"));
  int ended = 0;
  const auto askingAtItsEnd = [&]<class T>(const std::shared_ptr<T>& kept) {
    return std::shared_ptr<T>(kept.get(), [&, kept](T*) { ended += !node->IsRemoved(); });
  };
  const TNode::Volume volume = node->GetVolumeInfo();
  node->SetVolumeInfo(askingAtItsEnd(volume));
  node->SetVolumeInfo(volume);
  node->SetFSInfo(askingAtItsEnd(Record("a")), /*keepProviderItem=*/false);
  node->SetFSInfo(Record("a"), /*keepProviderItem=*/false);
  EXPECT_EQ(ended, 2);
}

TEST_F(NodeTest, AnswersWhileItsRecordIsReplaced) {
  const TNodePtr node = TNode::CreateNode({}, FileRecord("a"));
  std::atomic<bool> isDone = false;
  const std::jthread replacer([&] {
    for (int i = 0; i < 500; ++i) node->SetFSInfo(Record("a"), /*keepProviderItem=*/false);
    isDone = true;
  });
  while (!isDone) ASSERT_TRUE(node->Validate() == kStatusOK && !node->IsVirtual());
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

using NodeAsRoot = GraphTest;

TEST_F(NodeAsRoot, FollowsItsRecordToAnotherVolume) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP();
  const TNodePtr node = TNode::CreateNode(Node(), FolderRecord("a"));
  const TFSInfo::Ptr other = FolderRecord(volume.Path("a"));
  ASSERT_NE(node->GetVRefNum(), other->GetVRefNum());
  node->SetFSInfo(other, /*keepProviderItem=*/false);
  EXPECT_EQ(node->GetVRefNum(), other->GetVRefNum());
}

}  // namespace
