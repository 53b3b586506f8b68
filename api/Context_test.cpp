#include "tamsket/Context.h"

#include "api/ClientTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "tamsket/objects/Node.h"
#include "tests/LogRecorder.h"

namespace {

class ContextTest : public ClientTest {
  void SetUp() override {}
};

TEST_F(ContextTest, TheLastCloseOfAllClosesTheLibrary) {
  EXPECT_EQ(NodeContextClose(), kStatusOK);  // without an open
  NodeContextOpen();
  NodeContextOpen();
  NodeContextClose();
  EXPECT_TRUE(TNode::IsContextOpen());
  NodeContextClose();
  EXPECT_FALSE(TNode::IsContextOpen());
  NodeContextOpen();
  EXPECT_TRUE(Handle());
}

TEST_F(ContextTest, AFileManagerSwitchesItsWaysOn) {
  WvNode::start();  // which is _NodeContextOpenExtended
  EXPECT_TRUE(TNode::IsContextOpen() && TContext::gHandleFolderManager &&
              TContext::sOpenVKStoreOnEnumeration && TContext::sManageSidebar);
  EXPECT_EQ(WvNode::end(), kStatusOK);
  EXPECT_FALSE(TNode::IsContextOpen());
}

TEST_F(ContextTest, TakesOnlyTheOptionsThatItKnows) {
  EXPECT_EQ(_NodeContextSetOptions(kContextDefaults), kStatusOK);
  EXPECT_FALSE(TFSVolumeInfo::gAllowRootStoreCreation);
  EXPECT_EQ(_NodeContextSetOptions(2), kStatusNoValue);
  EXPECT_EQ(_NodeContextSetOptions(kContextAllowsStoresOfRoot), kStatusOK);
  EXPECT_TRUE(TFSVolumeInfo::gAllowRootStoreCreation);
}

TEST_F(ContextTest, TellsOfUnwrittenStoresAndFreesClientData) {
  static int dirty, freed;
  _NodeSetInstantOffCallback([](bool isDirty) { dirty += isDirty ? 1 : -1; });
  _NodeSetCustomNodesCallBacks([](NodeRef, void* data) { freed += data == &freed; });
  NodeContextOpen();
  TNodePtr node = TNode::CreateNode({}, std::make_shared<TFSInfo>(FSInfoVirtualType::Document));
  node->SetCustomNode(&freed);
  node = nullptr;
  EXPECT_EQ(freed, 1);

  ASSERT_EQ(Put(FileNode("a"), prWayfenComment, TString("text")), kStatusOK);
  EXPECT_EQ(dirty, 1);
  NodeContextFlush();
  EXPECT_EQ(dirty, 0);
}

}  // namespace
