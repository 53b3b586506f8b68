/*
 * Checks that a replica answers with its node's data while being an object of its own, that a key
 * gives the same replica while that one lives, and that lookups racing with releases give usable
 * replicas. The fixture makes one file node. The tests go through two helpers, one that finds or
 * adds a replica by key and one that copies the list of the live ones.
 */
#include "nodes/objects/ReplicaRegistry.h"

#include <thread>

#include "nodes/GraphTest.h"
#include "nodes/objects/ObjectNodes.h"
#include "tests/NodeClient.h"

namespace {

class ReplicaTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    fNode = WvNodeFromTNode(FileNode("a"));
  }
  TRef<WvNode*> Replica(uintptr_t key, const WvNode* of = nullptr) const {
    return TReplicaRegistry::FindOrAdd(of ? *of : *fNode, reinterpret_cast<void*>(key));
  }
  WvNode::List Replicas() const { return TReplicaRegistry::CopyReplicas(*fNode->asTNode()); }

  TRef<WvNode*> fNode;
};

TEST_F(ReplicaTest, AnswersForItsNodeUnderAnIdentityOfItsOwn) {
  const TRef<WvNode*> replica = Replica(1);
  EXPECT_NE(replica, fNode);
  EXPECT_EQ(replica->original(), fNode);
  EXPECT_EQ(TString(replica->fileName()), "a");
}

TEST_F(ReplicaTest, IsOneForEachKeyWhileItLives) {
  TRef<WvNode*> first = Replica(1);
  // Asking through a replica registers with the node behind it, so both appear in the list of
  // fNode.
  const TRef<WvNode*> second = Replica(2, first.get());
  EXPECT_EQ(Replica(1), first);
  EXPECT_EQ(Replicas(), (WvNode::List{first, second}));
  // This was the last reference: being listed does not keep a replica alive.
  first = nullptr;
  EXPECT_EQ(Replicas(), WvNode::List{second});
}

TEST_F(ReplicaTest, IsNeverHandedOutWhileItEnds) {
  const TNodePtr node = fNode->asTNode();
  NodeClient client;
  client.Observe(node->GetParent());
  std::vector<std::jthread> threads;
  // Keys come in pairs so that two threads make and release the same replica; key + 1 overlaps the
  // next pair.
  for (const uintptr_t key : {1, 1, 2, 2, 3, 3}) {
    threads.emplace_back([=, this] {
      for (int i = 0; i < 2000; ++i) {
        const TRef<WvNode*> replica = Replica(key);
        Replica(key + 1, replica.get());
        for (const TRef<WvNode*>& each : Replicas()) EXPECT_EQ(each->original(), fNode);
      }
    });
  }
  for (int i = 0; i < 2; ++i) {
    threads.emplace_back([&] {
      for (int j = 0; j < 500; ++j) node->SendNotification(kEventPropertyChanged, node, prName);
    });
  }
  // Destroying the threads joins them, so no replica is in use by a loop after this.
  threads.clear();
  client.TakeWhole();  // the events hold the replicas that they are about
  EXPECT_TRUE(Replicas().empty());
}

}  // namespace
