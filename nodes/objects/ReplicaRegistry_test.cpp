#include "nodes/objects/ReplicaRegistry.h"

#include <thread>

#include "nodes/GraphTest.h"
#include "nodes/objects/ObjectNodes.h"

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
  const TRef<WvNode*> second = Replica(2, first.get());
  EXPECT_EQ(Replica(1), first);
  EXPECT_EQ(Replicas(), (WvNode::List{first, second}));
  first = nullptr;
  EXPECT_EQ(Replicas(), WvNode::List{second});
}

TEST_F(ReplicaTest, IsNeverHandedOutWhileItEnds) {
  std::vector<std::jthread> threads;
  for (uintptr_t key : {1, 1, 2, 2}) {
    threads.emplace_back([=, this] {
      for (int i = 0; i < 2000; ++i) {
        Replica(key);
        for (const TRef<WvNode*>& replica : Replicas()) EXPECT_EQ(replica->original(), fNode);
      }
    });
  }
  threads.clear();
  EXPECT_TRUE(Replicas().empty());
}

}  // namespace
