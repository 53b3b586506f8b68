/*
 * Checks that replicas share the node of the handle they were made from, that they leave the list
 * with their last reference, and that the array gets all of them or none. The fixture wraps the
 * three calls and takes over each handle they return, so a test drops a replica by clearing its
 * reference. The last test does the same from eight threads while events are delivered.
 */
#include <thread>

#include "api/ClientTest.h"
#include "tamsket/Node.h"
#include "tests/NodeClient.h"
#include "tests/Processes.h"

namespace {

using Handles = std::vector<TRef<NodeRef>>;

class ReplicasTest : public ClientTest {
 protected:
  static TRef<NodeRef> Replica(const TRef<NodeRef>& node, uintptr_t key) {
    // Not null, so that a call which forgot to clear its output would not pass for one that gave
    // null.
    NodeRef replica = reinterpret_cast<NodeRef>(1);
    NodeCreateNewReplicaNode(node.get(), reinterpret_cast<void*>(key), &replica);
    return TAutoRef(replica);
  }
  static TRef<NodeRef> Original(const TRef<NodeRef>& node) {
    NodeRef original = reinterpret_cast<NodeRef>(1);
    NodeResolveReplicaNode(node.get(), &original);
    return TAutoRef(original);
  }
  static Handles Replicas(const TRef<NodeRef>& node) {
    NodeRef room[16];
    // The tests use at most six keys on one node, so 16 places are enough.
    uint32_t count = std::size(room);
    EXPECT_EQ(NodeCopyReplicaNodes(node.get(), &count, room), kStatusOK);
    Handles replicas;
    for (uint32_t i = 0; i < count; ++i) replicas.push_back(TAutoRef(room[i]));
    return replicas;
  }
};

TEST_F(ReplicasTest, AReplicaIsAnotherHandleOfItsNode) {
  const TRef<NodeRef> file = FileHandle("file");
  const TRef<NodeRef> replica = Replica(file, 1);
  EXPECT_NE(replica, file);
  EXPECT_EQ(Replica(file, 1), replica);
  EXPECT_EQ(NodeOf(replica), NodeOf(file));
  EXPECT_EQ(Original(replica), file);
  EXPECT_EQ(Original(file), file);

  int data = 0;
  _NodeSetCustomNode(replica.get(), &data);
  EXPECT_EQ(_NodeGetCustomNode(file.get()), &data);
}

TEST_F(ReplicasTest, AReplicaOfAReplicaIsOneOfTheirNode) {
  const TRef<NodeRef> file = FileHandle("file");
  TRef<NodeRef> first = Replica(file, 1);
  TRef<NodeRef> second = Replica(first, 2);
  EXPECT_EQ(Replicas(file), (Handles{first, second}));
  EXPECT_EQ(Replicas(first), (Handles{first, second}));
  EXPECT_EQ(Original(second), file);
  // Nothing else holds this replica, as the lists compared above are gone. The second stays listed
  // although it was made from the first.
  first = nullptr;
  EXPECT_EQ(Replicas(file), Handles{second});
  second = nullptr;
  EXPECT_EQ(Replicas(file), Handles());
}

TEST_F(ReplicasTest, TheArrayHasToHoldAllReplicasOrGetsNone) {
  const TRef<NodeRef> file = FileHandle("file");
  const Handles both = {Replica(file, 1), Replica(file, 2)};
  NodeRef room[2] = {};
  for (uint32_t count : {0, 1}) {
    // With room for one the answer is the same as with none: the number needed and an untouched
    // array, not the one replica that would fit.
    EXPECT_EQ(NodeCopyReplicaNodes(file.get(), &count, room), kStatusBufferTooSmall);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(room[0], nullptr);
  }
  uint32_t count = 2;
  // The count is large enough here, so it is the missing array that is refused. Without a node
  // there is nothing to write, and the same null array is fine.
  EXPECT_EQ(NodeCopyReplicaNodes(file.get(), &count, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeCopyReplicaNodes(file.get(), nullptr, room), kStatusNoValue);
  EXPECT_EQ(NodeCopyReplicaNodes(nullptr, &count, nullptr), kStatusOK);
  EXPECT_EQ(count, 0u);
  EXPECT_FALSE(Replica(nullptr, 1));
  EXPECT_FALSE(Original(nullptr));
  NodeCreateNewReplicaNode(file.get(), nullptr, nullptr);
  NodeResolveReplicaNode(file.get(), nullptr);
}

// An event about a child is also told of the child's replicas, and so holds them.
TEST_F(ReplicasTest, EightThreadsMakeListAndReleaseThemDuringDeliveries) {
  NodeClient client;
  client.Observe(Node());
  const TRef<NodeRef> file = FileHandle("file");
  const TNodePtr node = NodeOf(file);
  std::atomic<int> running = 8;
  std::vector<std::jthread> threads;
  for (uintptr_t thread = 0; thread < 8; ++thread) {
    threads.emplace_back([&, thread] {
      for (int i = 0; i < Runs(1000); ++i) {
        const StAutoreleaseScope scope;
        // Threads 0, 3 and 6 all use key 0 here and key 3 below, so they find, add and release the
        // same replicas at the same time.
        const TRef<NodeRef> replica = Replica(file, thread % 3);
        const TRef<NodeRef> ofReplica = Replica(replica, 3 + thread % 3);
        for (const TRef<NodeRef>& each : Replicas(ofReplica)) EXPECT_EQ(Original(each), file);
        if (thread < 2) node->SendNotification(kEventPropertyChanged, node, prName);
      }
      --running;
    });
  }
  size_t events = 0;
  while (running > 0) events += client.Take().size();
  threads.clear();
  // Lets go of the replicas that the last events still hold, or the list below might not be empty.
  client.Take();
  EXPECT_GT(events, 0u);
  EXPECT_EQ(Replicas(file), Handles());
}

}  // namespace
