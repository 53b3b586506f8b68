#include "events/NodeEvent.h"
#include "nodes/GraphTest.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeObserver.h"

namespace {

// Has only one of the two optional methods.
struct Observer : WvNodeObserverProtocol {
  void childNodesAdded(const WvNode::List& children) override { Note("added", children); }
  void childNodesDeleted(const WvNode::List& children) override { Note("gone", children); }
  void nodeDeleted(WvNode* node) override { Note("deleted", {node}); }
  void childNodePropertyChanged(WvNode* child, VKPropertyCode property) override {
    Note(property == prName ? "child renamed" : "other", {child});
  }
  void nodePropertyChanged(WvNode* node, VKPropertyCode property) override {
    Note(property == prName ? "renamed" : "other", {node});
  }
  void nodeOpenSyncCompleted(WvNode* folder) override { Note("listed", {folder}); }

  void Note(const std::string& call, const WvNode::List& nodes) {
    for (const auto& node : nodes) calls.push_back(call + " " + node->asTNode()->Name().Str());
  }
  std::vector<std::string> calls;
};

using ObserverCallsTest = GraphTest;

TEST_F(ObserverCallsTest, EachKindOfEventHasItsCallOrNone) {
  const TNodePtr item = FileNode("a");
  const TRef<WvVKNode*> observed = WvNodeFromTNode(Node());
  Observer observer;
  for (uint32_t kind = kEventDeleted; kind <= kEventOperationStepEnded; ++kind)
    observed->dispatchEvent({NodeEventKind{kind}, item, prName}, observer);
  EXPECT_EQ(observer.calls,
            (Names{"deleted a", "renamed a", "added a", "gone a", "child renamed a", "listed a"}));
}

}  // namespace
