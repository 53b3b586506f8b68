/*
 * Sends a node each kind of event in turn and compares the calls that its observer notes.
 */
#include "nodes/GraphTest.h"
#include "nodes/objects/NotingObserver.h"

namespace {

using ObserverCallsTest = GraphTest;

TEST_F(ObserverCallsTest, EachKindOfEventHasItsCallOrNone) {
  const TNodePtr item = FileNode("a");
  const TRef<WvVKNode*> observed = WvNodeFromTNode(Node());
  NotingObserver observer;
  // Calls are noted in the order of the kinds; those without a call leave no entry.
  for (uint32_t kind = kEventDeleted; kind <= kEventOperationStepEnded; ++kind)
    Tell(observed, NodeEventKind{kind}, item, observer);
  EXPECT_EQ(observer.calls,
            (Names{"deleted a", "renamed a", "added a", "gone a", "child renamed a", "listed a"}));
}

}  // namespace
