/*
 * Runs the folder's date query and the end of a search against a fake query that only counts
 * calls. The fake is handed to nodes through their records, where CancelQuery and
 * QueryFinishCallback find it. The cases cover dates that are forgotten once nobody keeps them
 * current, a cancellation that is announced once, and a finished query that populates its node
 * unless it was cancelled.
 */
#include "nodes/properties/PropertyTest.h"
#include "nodes/properties/RunningQuery.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class FakeQuery final : public IRunningQuery {
 public:
  int32_t GenerationCount() const override { return 0; }
  bool IsCancelled() const override { return isCancelled; }
  // The old value comes back, so only the first caller sees false.
  bool TestAndSetIsCancelled() override { return isCancelled.exchange(true); }
  void StopQuery(const TNodePtr&) override { ++stops; }
  TRef<DispatchQueue*> Queue() const override { return queue; }
  TNodePtrs CopyFilteredResults() const override { return {}; }
  void ClearFilteredResults() override { ++clearings; }

  // QueryFinishCallback returns early without a queue, so the fake has a real one.
  const TRef<DispatchQueue*> queue = DispatchQueue::make("query");
  std::atomic<bool> isCancelled = false;
  int stops = 0;
  int clearings = 0;
};

class AttributeQueriesTest : public PropertyTest {
 protected:
  TNodePtr QueryNode(FSInfoVirtualType kind) const {
    return TNode::CreateNode({}, std::make_shared<TFSInfo>(kind, "search", nullptr, fQuery));
  }

  const std::shared_ptr<FakeQuery> fQuery = std::make_shared<FakeQuery>();
};

TEST_F(AttributeQueriesTest, ChildrenForgetTheirDatesWhenNobodyKeepsThemCurrent) {
  const TNodePtr child = FileNode("f/a");
  const TNodePtr folder = Node("f");
  folder->SetSyncGlimmarkAttributes(true);
  child->PwItem();
  child->SetLastUsedDate(ZvDate::with(1000).get(), /*notify=*/false);
  Settle();
  EXPECT_EQ(child->GetFSInfo()->GetCachedLastUsedDate(), 1000);
  folder->SetSyncGlimmarkAttributes(false);
  Settle();
  EXPECT_NE(child->GetFSInfo()->GetCachedLastUsedDate(), 1000);
}

TEST_F(AttributeQueriesTest, CancellingEndsTheWaitForHitsOnce) {
  const TNodePtr search = QueryNode(FSInfoVirtualType::QueryAlias);
  const TNodePtr hits = QueryNode(FSInfoVirtualType::QueryHits);
  search->SetAliasTarget(hits, /*notify=*/false);
  fClient.Observe(hits);
  Settle();
  // CancelQuery announces a completed synchronisation only if this flag was still clear.
  hits->Set(NodeFlag::kPopulated, false);
  // Drops the events of the setup, so that the next Take has those of the cancellation alone.
  fClient.Take();

  EXPECT_EQ(search->CancelQuery(/*replaced=*/true), kStatusOK);
  EXPECT_THAT(fClient.Take(), ElementsAre(SeenEvent{kEventSyncCompleted, hits},
                                          SeenEvent{kEventQueryReplaced, hits}));
  EXPECT_EQ(fQuery->stops, 1);
  // The first call cleared the alias target, so this one succeeds but has no hits to send events
  // for.
  EXPECT_EQ(search->CancelQuery(/*replaced=*/false), kStatusOK);
  EXPECT_THAT(fClient.Take(), IsEmpty());
  EXPECT_EQ(Node()->CancelQuery(/*replaced=*/false), kStatusNoValue);
}

TEST_F(AttributeQueriesTest, AQueryThatHasGatheredPopulatesItsNodeUnlessItWasCancelled) {
  for (const bool isCancelled : {false, true}) {
    fQuery->isCancelled = isCancelled;
    const TNodePtr hits = QueryNode(FSInfoVirtualType::QueryHits);
    TNode::QueryFinishCallback(TWeakNodePtr(hits));
    // The callback works on this queue. An empty block that is waited for there returns after it.
    fQuery->queue->sync([] {});
    EXPECT_EQ(hits->IsPopulated(), !isCancelled);
  }
  // The results are cleared in both rounds, cancelled or not.
  EXPECT_EQ(fQuery->clearings, 2);
}

}  // namespace
